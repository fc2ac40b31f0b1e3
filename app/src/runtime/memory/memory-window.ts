import type { RuntimeWindow, WindowEvents, WindowSettings } from '../desktop-runtime'
import { Listeners } from '../listeners'

/** A window that shows nothing and remembers what was asked of it. */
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
    this.loaded.push(url)
    this.emit('did-navigate', url)
    this.emit('load-finished')
  }

  /** What a click on a link of the page does; false when the host kept the page. */
  navigate(url: string): boolean {
    let isCancelled = false
    this.emit('will-navigate', {
      url,
      cancel: () => {
        isCancelled = true
      },
    })
    return !isCancelled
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
    return this.calls.at(-1) === 'minimize'
  }

  isDestroyed(): boolean {
    return this.#isDestroyed
  }

  close(): void {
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
