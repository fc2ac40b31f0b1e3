export type Unsubscribe = () => void

/** Maps each event name to its arguments. */
type EventMap<Events> = Record<keyof Events, unknown[]>

export interface Emitter<Events extends EventMap<Events>> {
  /** Synchronously calls the listeners that were registered when the emission began. */
  emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): void
  on<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe
}

export function createEmitter<Events extends EventMap<Events>>(): Emitter<Events> {
  // A list is replaced, never changed, so an emission in progress keeps the one it started with.
  const listeners: { [Name in keyof Events]?: ((...args: Events[Name]) => void)[] } = {}
  return {
    emit(name, ...args) {
      const current = listeners[name]
      if (current) for (const listener of current) listener(...args)
    },
    on(name, listener) {
      listeners[name] = [...(listeners[name] ?? []), listener]
      return () => {
        listeners[name] = listeners[name]?.filter((other) => other !== listener)
      }
    },
  }
}
