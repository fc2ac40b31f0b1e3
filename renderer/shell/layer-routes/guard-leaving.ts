import { FORCED_QUIT_EVENT } from '../../../contract/forced-quit'
import { desktopClient } from '../../api/client/desktop-client'

const CONFIRMED = 'leave-confirmed'

interface LeaveHandlers {
  /** Whether leaving now would lose work that can't be saved. */
  needsConfirmation(): boolean
  confirm(): Promise<boolean>
  /** The page is about to unload. Without an event, the user has confirmed a blocked unload. */
  onUnload(event?: BeforeUnloadEvent): void
}

/** Guards closing the window, reloading, and Back and Forward, until `signal` is aborted. */
export function guardLeaving(handlers: LeaveHandlers, signal: AbortSignal): void {
  let mayAsk = true

  function askFirst(event: Event, leave: () => void): void {
    event.preventDefault()
    void handlers.confirm().then((confirmed) => {
      if (!confirmed) desktopClient.window.reportCloseCanceled()
      else if (!signal.aborted) leave()
    })
  }

  function stopAsking(): void {
    mayAsk = false
  }

  function onBeforeUnload(event: BeforeUnloadEvent): void {
    if (mayAsk && handlers.needsConfirmation()) {
      askFirst(event, () => {
        // A reload that the host resumes fires `beforeunload` again.
        stopAsking()
        handlers.onUnload()
      })
    } else {
      handlers.onUnload(event)
    }
  }

  /** Back and Forward between routes fire no `beforeunload`. */
  function onNavigate(event: NavigateEvent): void {
    const { navigationType, cancelable, info, destination } = event
    if (navigationType !== 'traverse' || !cancelable || info === CONFIRMED) return
    if (!handlers.needsConfirmation()) return
    askFirst(event, () => navigation.traverseTo(destination.key, { info: CONFIRMED }))
  }

  window.addEventListener(FORCED_QUIT_EVENT, stopAsking, { signal })
  window.addEventListener('beforeunload', onBeforeUnload, { signal })
  window.navigation?.addEventListener('navigate', onNavigate, { signal })
}
