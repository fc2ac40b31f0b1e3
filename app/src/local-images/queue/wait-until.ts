import type { EventEmitter } from 'node:events'

/** Resolves when the condition holds, checking after each "changed" event, or on timeout. */
export function waitUntil(
  source: EventEmitter<{ changed: unknown[] }>,
  condition: () => boolean,
  timeoutMs?: number,
): Promise<void> {
  return new Promise((resolve) => {
    const check = () => condition() && finish()
    const finish = () => {
      clearTimeout(timer)
      source.off('changed', check)
      resolve()
    }
    const timer = timeoutMs === undefined ? undefined : setTimeout(finish, timeoutMs)
    source.on('changed', check)
    check()
  })
}
