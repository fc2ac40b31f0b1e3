/*
 * Records what the host does to a window and lets a test act as the user through `navigate` and
 * `close`. Both sides meet in one listener table: `loadUrl`, `focus` and the simulated actions
 * emit synchronously to whatever the host registered with `on`.
 */
import type { RuntimeWindow, WindowEvents, WindowSettings } from '../desktop-runtime'
import { Listeners } from '../listeners'

/** An in-memory window that records the calls made to it. */
export class MemoryWindow implements RuntimeWindow {
  readonly id: number
  readonly settings: WindowSettings
  readonly loaded: string[] = []
  readonly pushed: { channel: string; payload: unknown }[] = []
  readonly calls: string[] = []
  readonly #listeners = new Listeners<WindowEvents>()
  #isDestroyed = false

  constructor(id: number, settings: WindowSettings) {
    this.id = id
    this.settings = settings
  }

  get url(): string | undefined {
    return this.loaded.at(-1)
  }

  async loadUrl(url: string): Promise<void> {
    // Recorded before the events, so a "did-navigate" listener already sees the new `url`.
    this.loaded.push(url)
    this.emit('did-navigate', url)
    this.emit('load-finished')
  }

  /** Simulates a link click. Returns false if the host canceled the navigation. */
  navigate(url: string): boolean {
    let isCanceled = false
    this.emit('will-navigate', {
      url,
      cancel: () => {
        isCanceled = true
      },
    })
    // Reports the decision only; an allowed navigation neither changes `url` nor emits
    // "did-navigate".
    return !isCanceled
  }

  show(): void {
    this.calls.push('show')
  }

  restore(): void {
    this.calls.push('restore')
  }

  focus(): void {
    this.calls.push('focus')
    this.emit('focus')
  }

  isMinimized(): boolean {
    // Holds while "minimize" is the last entry of `calls`; a later show, restore or focus ends it.
    return this.calls.at(-1) === 'minimize'
  }

  isDestroyed(): boolean {
    return this.#isDestroyed
  }

  close(): void {
    // Set first, so that "closed" listeners see `isDestroyed()` return true.
    this.#isDestroyed = true
    this.emit('closed')
  }

  push(channel: string, payload: unknown): void {
    this.pushed.push({ channel, payload })
  }

  on<Event extends keyof WindowEvents>(event: Event, listener: WindowEvents[Event]): () => void {
    return this.#listeners.on(event, listener)
  }

  emit<Event extends keyof WindowEvents>(
    event: Event,
    ...details: Parameters<WindowEvents[Event]>
  ): void {
    this.#listeners.emit(event, ...details)
  }
}
