import type { Host } from './create-host'
import { runDetached } from './run-detached'

export interface QuitGuard {
  /** Drains the image queue without quitting, for an installer that exits the process itself. */
  prepareToQuit(): Promise<void>
  /** Abandons a pending quit and restarts the services that it stopped. */
  cancelQuit(): void
  /**
   * Call when the page has blocked a close. A quit that still waits for images goes on: it has not
   * tried to close the page yet.
   */
  handleCloseCanceled(): void
}

interface Drain {
  readonly finished: Promise<void>
  imageDrainFinished: boolean
}

/** Delays every quit until the running image requests finish, since the user pays for them. */
export function installQuitGuard({ runtime, services }: Host): QuitGuard {
  let drain: Drain | undefined

  function drainImages(): Drain {
    const work = async () => services.localImageService?.drain()
    const started: Drain = {
      imageDrainFinished: false,
      finished: work()
        .catch((error) => console.error('Waiting for running images failed:', error))
        .then(() => {
          started.imageDrainFinished = true
        }),
    }
    return started
  }

  function beginDrain(): Drain {
    services.desktopUpdateService?.stopScheduledChecks()
    drain ??= drainImages()
    return drain
  }

  async function prepareToQuit(): Promise<void> {
    const started = beginDrain()
    await started.finished
    // The quit was canceled meanwhile, so requests started since then must finish too.
    if (drain !== started) await prepareToQuit()
  }

  runtime.on('before-quit', (event) => {
    services.desktopUpdateService?.stopScheduledChecks()
    if (!services.localImageService || drain?.imageDrainFinished) return
    event.cancel()
    const started = beginDrain()
    runDetached('Quitting', async () => {
      await started.finished
      if (drain === started) runtime.quit()
    })
  })

  function cancelQuit(): void {
    if (!drain) return
    drain = undefined
    runtime.cancelQuit()
    services.localImageService?.resumeDispatch()
    services.desktopUpdateService?.startScheduledChecks()
  }

  return {
    prepareToQuit,
    cancelQuit,
    handleCloseCanceled() {
      if (drain?.imageDrainFinished) cancelQuit()
    },
  }
}
