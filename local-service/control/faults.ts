import type { ServiceAnswer } from '../http/route'
import { type CallPattern, isMeant } from './request-log'

export interface Failure extends CallPattern {
  status: number
  code?: string
  message?: string
}

export interface Drop extends CallPattern {
  /** Whether the work is done before the connection breaks; "before" when absent. */
  when?: 'before' | 'after'
}

type Fault =
  | { kind: 'fail'; pattern: Failure }
  | { kind: 'drop'; pattern: Drop }
  | { kind: 'hold'; pattern: CallPattern; released: Promise<void> }

/** What tests have ordered to go wrong; each order serves one call. */
export interface Faults {
  failNext(failure: Failure): void
  dropNext(drop: Drop): void
  /** The next such call is worked on, but its answer waits for the returned function. */
  holdNext(pattern: CallPattern): () => void
  take(call: { method: string; path: string }): Fault | undefined
}

export function createFaults(): Faults {
  const waiting: Fault[] = []
  return {
    failNext: (pattern) => void waiting.push({ kind: 'fail', pattern }),
    dropNext: (pattern) => void waiting.push({ kind: 'drop', pattern }),
    holdNext(pattern) {
      const { promise, resolve } = openPromise()
      waiting.push({ kind: 'hold', pattern, released: promise })
      return resolve
    },
    take(call) {
      const index = waiting.findIndex((fault) => isMeant(fault.pattern, call))
      return index < 0 ? undefined : waiting.splice(index, 1)[0]
    },
  }
}

export function answerOfOrderedFailure(failure: Failure): ServiceAnswer {
  return {
    status: failure.status,
    error: {
      code: failure.code ?? 'SERVICE_ERROR',
      message: failure.message ?? '服务暂时不可用，请稍后重试。',
    },
  }
}

function openPromise(): { promise: Promise<void>; resolve: () => void } {
  let resolve = () => {}
  const promise = new Promise<void>((done) => {
    resolve = done
  })
  return { promise, resolve }
}
