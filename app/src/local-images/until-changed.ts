import type { EventEmitter } from 'node:events'

/** Resolves once a change has brought the state about, or when the time is up. */
export function untilChanged(
  source: EventEmitter<{ changed: unknown[] }>,
  isReached: () => boolean,
  timeoutMs?: number,
): Promise<void> {
  return new Promise((resolve) => {
    const check = () => isReached() && finish()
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
