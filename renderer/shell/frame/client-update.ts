/*
 * Keeps the updater's state for the shell and wraps the calls that start an update or quit. The
 * state is filled from three sides: pushes from the subscription, one query on mount and the
 * answer to a start. Failed starts and quits go to onFailure.
 */
import { useEffect, useState } from 'react'
import type { DesktopUpdateState, UpdateStatus } from '../../../contract/updates'
import { desktopClient } from '../desktop-client/desktop-client'
import { UPDATES_DISABLED } from '../desktop-client/without-host'

const OFFERED: readonly UpdateStatus[] = [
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

/** The updater's state as the host reports it, and the way to start an update. */
export function useClientUpdate(
  resumePath: string,
  onFailure: (error: unknown) => void,
): ClientUpdate {
  const [state, setState] = useState(UPDATES_DISABLED)
  const [starting, setStarting] = useState(false)
  const { status, targetVersion } = state
  // `starting` covers the time until the start call is answered, when the status may not say
  // 'downloading' yet.
  const busy = starting || status === 'downloading' || status === 'installing'

  useEffect(() => {
    // Set by the first push, so that a slower answer to getState cannot overwrite newer state. The
    // cleanup sets it too, which drops an answer that comes after unmounting.
    let outdated = false
    const unsubscribe = desktopClient.updates.subscribe((pushed) => {
      outdated = true
      setState(pushed)
    })
    desktopClient.updates.getState().then(
      (answer) => {
        if (!outdated) setState(answer)
      },
      () => {}, // The next push brings the state.
    )
    return () => {
      outdated = true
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
      onFailure(error)
    } finally {
      setStarting(false)
    }
  }

  // Without a target version nothing is offered, even when the status is 'error'.
  const offered = Boolean(targetVersion) && OFFERED.includes(status)
  const quit = () => void desktopClient.updates.quit().catch(onFailure)
  return { state, offered, busy, start, quit }
}

export function updateButtonLabel(status: UpdateStatus): string {
  if (status === 'installing') return '正在安装'
  if (status === 'downloading') return '正在下载'
  return status === 'error' ? '重试' : '更新'
}
