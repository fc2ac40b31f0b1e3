import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ServiceResponse } from './route'
import { isSuccess } from './send-response'

/** Runs `work` once per idempotency key and replays its response for retries. */
export type RunOnce = (
  key: string,
  work: () => Promise<ServiceResponse>,
) => Promise<ServiceResponse>

/** Stores one file per key: responses can be large and are rarely read back. */
export function createIdempotencyCache(folder: string): RunOnce {
  const inFlight = new Map<string, Promise<ServiceResponse>>()
  mkdirSync(folder, { recursive: true })

  return (key, work) => {
    const file = join(folder, `${createHash('sha256').update(key).digest('hex')}.json`)
    const cached = inFlight.get(file) ?? readCachedResponse(file)
    if (cached) return Promise.resolve(cached)
    const response = work()
      .then((result) => {
        if (isSuccess(result)) writeFileSync(file, JSON.stringify(result))
        return result
      })
      .finally(() => inFlight.delete(file))
    inFlight.set(file, response)
    return response
  }
}

function readCachedResponse(file: string): ServiceResponse | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as ServiceResponse
  } catch {
    return undefined
  }
}
