import { renameSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'

// Plain JavaScript with only Node built-ins: scripts/build.mjs imports it too.

/** On Windows a rename fails for as long as a virus scanner or an indexer holds either file. */
const RETRY_DELAYS_MS = [10, 20, 40, 80, 160, 320]

/**
 * @param {string} from
 * @param {string} to
 */
export function renameWithRetrySync(from, to) {
  for (const delayMs of RETRY_DELAYS_MS) {
    try {
      renameSync(from, to)
      return
    } catch (error) {
      if (!isFileInUse(error)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, delayMs)
    }
  }
  renameSync(from, to)
}

/**
 * @param {string} from
 * @param {string} to
 */
export async function renameWithRetry(from, to) {
  for (const delayMs of RETRY_DELAYS_MS) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (!isFileInUse(error)) throw error
      await delay(delayMs)
    }
  }
  await rename(from, to)
}

/** @param {unknown} error */
function isFileInUse(error) {
  const { code } = /** @type {NodeJS.ErrnoException} */ (error)
  return code === 'EPERM' || code === 'EBUSY'
}
