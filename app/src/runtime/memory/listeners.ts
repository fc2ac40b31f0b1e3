// biome-ignore lint/suspicious/noExplicitAny: the events give each listener its own parameters.
type EventTable = { [event: string]: (...details: any[]) => void }

/** Listeners by event; `on` gives the way to take one off again. */
export class Listeners<Events extends EventTable> {
  readonly #listeners = new Map<keyof Events, Set<Events[keyof Events]>>()

  on<Event extends keyof Events>(event: Event, listener: Events[Event]): () => void {
    const listeners = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  emit<Event extends keyof Events>(event: Event, ...details: Parameters<Events[Event]>): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(...details)
  }
}
