/*
 * Mirrors the host's update state in React and offers starting the update and quitting. State
 * arrives from the subscription, from one initial read and from the answer to `start`; failures of
 * the actions go to `onError`.
 */
import { useEffect, useState } from 'react'
import type { DesktopUpdateState, UpdateStatus } from '../../../../contract/updates'
import { DISABLED_UPDATE_STATE } from '../../../api/client/browser-transport'
import { desktopClient } from '../../../api/client/desktop-client'

const OFFERED_STATUSES: readonly UpdateStatus[] = [
  'available',
  'required',
  'downloading',
  'installing',
  'error',
]

export interface ClientUpdate {
  state: DesktopUpdateState
  offered: boolean
  busy: boolean
  start: () => void
  quit: () => void
}

/** Subscribes to the host's update state and exposes the update actions. */
export function useClientUpdate(
  resumePath: string,
  onError: (error: unknown) => void,
): ClientUpdate {
  const [state, setState] = useState(DISABLED_UPDATE_STATE)
  const [starting, setStarting] = useState(false)
  const { status, targetVersion } = state
  // `starting` covers the gap between the click and the host's first status change.
  const busy = starting || status === 'downloading' || status === 'installing'

  // Subscribes before reading, so no change falls in between. If a change arrives before the
  // initial read answers, that read is older and is dropped; the cleanup sets the same flag to
  // drop a late answer after unmounting.
  useEffect(() => {
    let isSuperseded = false
    const unsubscribe = desktopClient.updates.subscribe((changed) => {
      isSuperseded = true
      setState(changed)
    })
    desktopClient.updates.getState().then(
      (initial) => {
        if (!isSuperseded) setState(initial)
      },
      () => {}, // The subscription delivers the state on its next change.
    )
    return () => {
      isSuperseded = true
      unsubscribe()
    }
  }, [])

  async function start() {
    if (busy) return
    setStarting(true)
    try {
      const started = await desktopClient.updates.start(resumePath)
      if (started) setState(started)
    } catch (error) {
      onError(error)
    } finally {
      setStarting(false)
    }
  }

  // Without a target version nothing is offered, even in the status "error".
  const offered = Boolean(targetVersion) && OFFERED_STATUSES.includes(status)
  const quit = () => void desktopClient.updates.quit().catch(onError)
  return { state, offered, busy, start, quit }
}

export function updateButtonLabel(status: UpdateStatus): string {
  if (status === 'installing') return '正在安装'
  if (status === 'downloading') return '正在下载'
  return status === 'error' ? '重试' : '更新'
}
