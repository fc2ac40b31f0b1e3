import type { Host } from './create-host'
import { runDetached } from './run-detached'

/**
 * Holds every quit back until the running image requests have ended; they cost the user money.
 * Gives those steps for a restart into a new version, which ends the process by itself.
 */
export function holdQuitForImages({ runtime, running }: Host): () => Promise<void> {
  let drain: Promise<void> | undefined
  let imageDrainFinished = false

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

  runtime.on('before-quit', (event) => {
    running.updates?.stopScheduledChecks()
    if (!running.localImages || imageDrainFinished) return
    event.cancel()
    runDetached('Quitting', async () => {
      await finishWork()
      runtime.quit()
    })
  })
  return finishWork
}
