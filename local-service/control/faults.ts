import type { ServiceResponse } from '../http/route'
import { matches, type RequestPattern } from './request-log'

export interface Failure extends RequestPattern {
  status: number
  code?: string
  message?: string
}

export interface Drop extends RequestPattern {
  /** Whether the connection drops before or after the request is handled. Defaults to "before". */
  when?: 'before' | 'after'
}

type Fault =
  | { kind: 'fail'; pattern: Failure }
  | { kind: 'drop'; pattern: Drop }
  | { kind: 'hold'; pattern: RequestPattern; released: Promise<void> }

/** Faults injected by tests; each applies to one request. */
export interface Faults {
  failNext(failure: Failure): void
  dropNext(drop: Drop): void
  /**
   * Handles the next matching request but holds its response until the returned function is called.
   */
  holdNext(pattern: RequestPattern): () => void
  take(call: { method: string; path: string }): Fault | undefined
}

export function createFaults(): Faults {
  const pending: Fault[] = []
  return {
    failNext: (pattern) => void pending.push({ kind: 'fail', pattern }),
    dropNext: (pattern) => void pending.push({ kind: 'drop', pattern }),
    holdNext(pattern) {
      const { promise, resolve } = deferred()
      pending.push({ kind: 'hold', pattern, released: promise })
      return resolve
    },
    take(call) {
      const index = pending.findIndex((fault) => matches(fault.pattern, call))
      return index < 0 ? undefined : pending.splice(index, 1)[0]
    },
  }
}

export function injectedFailureResponse(failure: Failure): ServiceResponse {
  return {
    status: failure.status,
    error: {
      code: failure.code ?? 'SERVICE_ERROR',
      message: failure.message ?? '服务暂时不可用，请稍后重试。',
    },
  }
}

function deferred(): { promise: Promise<void>; resolve: () => void } {
  let resolve = () => {}
  const promise = new Promise<void>((done) => {
    resolve = done
  })
  return { promise, resolve }
}
