import { setTimeout as delay } from 'node:timers/promises'

// Plain JavaScript with only Node built-ins: scripts/install-packages.mjs imports it too.

/**
 * On Windows a file can't be renamed, and often not opened either, for as long as a virus scanner or
 * an indexer holds it.
 */
const RETRY_DELAYS_MS = [10, 20, 40, 80, 160, 320]

/**
 * @template Result
 * @param {() => Result} access
 * @returns {Result}
 */
export function retryWhileInUseSync(access) {
  for (const delayMs of RETRY_DELAYS_MS) {
    try {
      return access()
    } catch (error) {
      if (!isFileInUse(error)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, delayMs)
    }
  }
  return access()
}

/**
 * @template Result
 * @param {() => Promise<Result>} access
 * @returns {Promise<Result>}
 */
export async function retryWhileInUse(access) {
  for (const delayMs of RETRY_DELAYS_MS) {
    try {
      return await access()
    } catch (error) {
      if (!isFileInUse(error)) throw error
      await delay(delayMs)
    }
  }
  return access()
}

/** @param {unknown} error */
function isFileInUse(error) {
  const { code } = /** @type {NodeJS.ErrnoException} */ (error)
  return code === 'EPERM' || code === 'EBUSY'
}
