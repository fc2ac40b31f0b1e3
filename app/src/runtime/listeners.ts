type Listener = (...args: never[]) => void

/** A typed event emitter. A listener that throws is logged and does not affect the others. */
export class Listeners<Events extends { [Event in keyof Events]: Listener }> {
  readonly #byEvent = new Map<keyof Events, Set<Listener>>()

  on<Event extends keyof Events>(event: Event, listener: Events[Event]): () => void {
    const listeners = this.#byEvent.get(event) ?? new Set()
    this.#byEvent.set(event, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  emit<Event extends keyof Events>(event: Event, ...args: Parameters<Events[Event]>): void {
    for (const listener of [...(this.#byEvent.get(event) ?? [])]) {
      try {
        listener(...args)
      } catch (error) {
        console.error(`A listener of "${String(event)}" failed:`, error)
      }
    }
  }
}
