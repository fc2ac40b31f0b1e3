import type { Host } from './create-host'
import { runDetached } from './run-detached'

export interface QuitHold {
  /** The steps of a quit, for a restart into a new version, which ends the process by itself. */
  finishWork(): Promise<void>
  /** The user has opened the application again: a quit that still waits does not follow. */
  callOff(): void
}

interface Drain {
  readonly ended: Promise<void>
  isFinished: boolean
}

/** Holds every quit back until the running image requests have ended; they cost the user money. */
export function holdQuitForImages({ runtime, running }: Host): QuitHold {
  let drain: Drain | undefined

  function drainImages(): Drain {
    const work = async () => running.localImages?.drain()
    const begun: Drain = {
      isFinished: false,
      ended: work()
        .catch((error) => console.error('Waiting for running images failed:', error))
        .then(() => {
          begun.isFinished = true
        }),
    }
    return begun
  }

  function beginDrain(): Drain {
    running.updates?.stopScheduledChecks()
    drain ??= drainImages()
    return drain
  }

  async function finishWork(): Promise<void> {
    const begun = beginDrain()
    await begun.ended
    // Called off meanwhile: the images begun since then have to end as well.
    if (drain !== begun) await finishWork()
  }

  runtime.on('before-quit', (event) => {
    running.updates?.stopScheduledChecks()
    if (!running.localImages || drain?.isFinished) return
    event.cancel()
    const begun = beginDrain()
    runDetached('Quitting', async () => {
      await begun.ended
      if (drain === begun) runtime.quit()
    })
  })

  return {
    finishWork,
    callOff() {
      if (!drain) return
      drain = undefined
      running.localImages?.goOn()
      running.updates?.startScheduledChecks()
    },
  }
}
