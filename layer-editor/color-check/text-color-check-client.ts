/*
 * Turns the message exchange with a worker into promises. `request` numbers each command and
 * stores its resolver with a timer, and `settle` finds that entry through the id in the reply.
 * Worker errors, timeouts and `stop` end the same way: the worker is terminated, open requests
 * resolve as interrupted, and the client cannot be used again.
 */
import {
  type ColorCheckCommand,
  type ColorCheckInput,
  type ColorCheckReply,
  type ColorCheckRequest,
  type ColorCheckResult,
  uncertainColorCheck,
} from './color-check-protocol'

/**
 * Counted per request, but when one runs out the whole client stops, not just that request.
 */
export const REQUEST_TIMEOUT_MS = 15_000

/** What the client uses of a `Worker`. */
export interface TextColorCheckWorker {
  postMessage(request: ColorCheckRequest, transfer: Transferable[]): void
  terminate(): void
  onmessage: ((event: MessageEvent<ColorCheckReply>) => void) | null
  onerror: ((event: ErrorEvent) => void) | null
  onmessageerror: ((event: MessageEvent) => void) | null
}

interface PendingRequest {
  resolve(result: ColorCheckResult): void
  timer: ReturnType<typeof setTimeout>
}

export function startColorCheckWorker(): TextColorCheckWorker {
  return new Worker(new URL('./textColorVerification.worker.ts', import.meta.url), {
    type: 'module',
  })
}

/** Owns the worker of one run. Requests never reject: any failure stops the client. */
export class TextColorCheckClient {
  private readonly pending = new Map<number, PendingRequest>()
  private lastId = 0
  private stopped = false

  constructor(private readonly worker: TextColorCheckWorker) {
    worker.onmessage = ({ data }) => this.settle(data.id, data.result)
    worker.onerror = () => this.stop()
    worker.onmessageerror = () => this.stop()
  }

  /** Transfers the bitmap to the worker. */
  initialize(source: ImageBitmap): Promise<ColorCheckResult> {
    return this.request({ type: 'initialize', source }, [source])
  }

  check(input: ColorCheckInput): Promise<ColorCheckResult> {
    return this.request({ type: 'check', input }, [])
  }

  /** Ends the worker. Pending and later requests resolve as interrupted. */
  stop(): void {
    this.stopped = true
    this.worker.terminate()
    // `settle` deletes from the map during the iteration, which a Map allows without skipping
    // entries.
    for (const id of this.pending.keys()) this.settle(id, interrupted())
  }

  private request(command: ColorCheckCommand, transfer: Transferable[]): Promise<ColorCheckResult> {
    if (this.stopped) return Promise.resolve(interrupted())
    const id = ++this.lastId
    return new Promise((resolve) => {
      // Registered before posting, so that if `postMessage` throws, `stop` finds the entry and
      // resolves it.
      this.pending.set(id, { resolve, timer: setTimeout(() => this.stop(), REQUEST_TIMEOUT_MS) })
      try {
        this.worker.postMessage({ id, ...command }, transfer)
      } catch {
        this.stop()
      }
    })
  }

  private settle(id: number, result: ColorCheckResult): void {
    const request = this.pending.get(id)
    // An id that is unknown or already settled is ignored, so a promise is settled once and its
    // timer cleared once.
    if (!request) return
    this.pending.delete(id)
    clearTimeout(request.timer)
    request.resolve(result)
  }
}

function interrupted(): ColorCheckResult {
  return uncertainColorCheck('check_interrupted')
}
