import { useEffect, useEffectEvent } from 'react'
import type { UpdateRecoveryState } from '../../../../contract/updates'
import { desktopClient } from '../../../api/client/desktop-client'

/**
 * The `detail` of "orvanta:update-prepare"; a listener calls `capture` to supply a fuller state.
 */
export interface UpdatePrepareDetail {
  capture: (state: UpdateRecoveryState) => void
}

/** Gives the host the current path and unsent draft before it restarts to install an update. */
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
