import type { StoreApi } from 'zustand/vanilla'

/** An ordinary edit changes the store less often than this. */
const MAX_IMMEDIATE_NOTIFICATIONS = 20

/**
 * A view of the store for the screen, whose selectors grow with the number of layers. An operation
 * on many layers changes the store for each of them; its listeners then run once more at the end,
 * in a microtask, instead of each time. Other changes are notified at once: a controlled text field
 * needs its new value before the input event ends, or its caret jumps.
 */
export function coalesceNotifications<State>(store: StoreApi<State>): StoreApi<State> {
  const listeners = new Set<Parameters<StoreApi<State>['subscribe']>[0]>()
  let changeCount = 0
  let stateAtLastNotification = store.getState()

  function notify(): void {
    const previous = stateAtLastNotification
    stateAtLastNotification = store.getState()
    for (const listener of listeners) listener(stateAtLastNotification, previous)
  }

  function settle(): void {
    const isBehind = changeCount > MAX_IMMEDIATE_NOTIFICATIONS
    changeCount = 0
    if (isBehind) notify()
  }

  store.subscribe(() => {
    changeCount++
    if (changeCount === 1) queueMicrotask(settle)
    if (changeCount <= MAX_IMMEDIATE_NOTIFICATIONS) notify()
  })
  return {
    ...store,
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
