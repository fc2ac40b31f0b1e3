import { useEffect, useEffectEvent } from 'react'
import type { UpdateRecoveryState } from '../../../contract/updates'
import { desktopClient } from '../desktop-client/desktop-client'

/** The detail of "orvanta:update-prepare": a listener hands over a fuller state by calling `capture`. */
export interface UpdatePrepareDetail {
  capture: (state: UpdateRecoveryState) => void
}

/** Tells the host, before it restarts into an update, where the user was and what was half written. */
export function usePrepareInstall(path: string): void {
  const prepare = useEffectEvent(() => captureRecoveryState(path))
  useEffect(() => desktopClient.updates.subscribePrepareInstall(() => prepare()), [])
}

function captureRecoveryState(path: string): UpdateRecoveryState {
  let recovery: UpdateRecoveryState = { path, createdAt: new Date().toISOString() }
  const detail: UpdatePrepareDetail = {
    capture(state) {
      recovery = state
    },
  }
  document.dispatchEvent(new CustomEvent('orvanta:update-prepare', { detail }))
  return recovery
}
