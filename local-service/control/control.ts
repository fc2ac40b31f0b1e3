import { DEMO_ACCOUNT_ID } from '../accounts/demo-account'
import { sessionCookies, startSession } from '../accounts/sessions'
import { type Records, saveRecords } from '../records/records'
import type { Drop, Failure, Faults } from './faults'
import type { CallPattern, LoggedRequest, RequestLog } from './request-log'

/** How tests arrange the service and look into it. */
export interface Control {
  /** Cookies, name to value, of the signed-in demo account. */
  createSession(): Record<string, string>
  requests(pattern?: CallPattern): LoggedRequest[]
  clearRequests(): void
  failNext(failure: Failure): void
  dropNext(drop: Drop): void
  holdNext(pattern: CallPattern): () => void
}

export function createControl(records: Records, log: RequestLog, faults: Faults): Control {
  return {
    createSession() {
      const { cookieValue } = startSession(records, DEMO_ACCOUNT_ID)
      saveRecords(records)
      return sessionCookies(cookieValue)
    },
    requests: log.list,
    clearRequests: log.clear,
    failNext: faults.failNext,
    dropNext: faults.dropNext,
    holdNext: faults.holdNext,
  }
}
