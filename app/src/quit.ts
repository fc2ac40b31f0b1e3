import type { Host } from './create-host'
import { runDetached } from './run-detached'
import type { MainWindow } from './window/main-window'

/**
 * Holds every quit back until the running image requests have ended; they cost the user money.
 * Gives those steps for a restart into a new version, which ends the process by itself.
 */
export function holdQuitForImages({ runtime, running, mainWindow }: Host): () => Promise<void> {
  let drain: Promise<void> | undefined
  let imageDrainFinished = false
  /** The one open when the last quit was asked for. */
  let quittingWindow: MainWindow['live']

  async function drainImages(): Promise<void> {
    try {
      await running.localImages?.drain()
    } catch (error) {
      console.error('Waiting for running images failed:', error)
    }
    imageDrainFinished = true
  }

  async function finishWork(): Promise<void> {
    running.updates?.stopScheduledChecks()
    drain ??= drainImages()
    await drain
  }

  /** The user has opened the application again while it waited. */
  function goOn(): void {
    drain = undefined
    imageDrainFinished = false
    running.localImages?.goOn()
    running.updates?.startScheduledChecks()
  }

  runtime.on('before-quit', (event) => {
    running.updates?.stopScheduledChecks()
    if (!running.localImages || imageDrainFinished) return
    event.cancel()
    quittingWindow = mainWindow.live
    runDetached('Quitting', async () => {
      await finishWork()
      if (mainWindow.live === quittingWindow || !mainWindow.live) runtime.quit()
      else if (imageDrainFinished) goOn()
    })
  })
  return finishWork
}
