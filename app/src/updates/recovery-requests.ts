/*
 * Fetches the page's state through a pair of messages. A request is stored under a random id in a
 * shared map and the id is pushed to the window; `settle` later finds the entry by that id and
 * resolves the waiting promise. A request ends with an answer, a timeout or a failed push, and
 * then leaves the map.
 */
import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import type { RuntimeWindow } from '../runtime/desktop-runtime'
import { minimalRecoveryState } from './safe-recovery-state'

const PREPARATION_TIMEOUT_MS = 10_000

// The recovery state is sanitized when it is saved.
const ResponseSchema = v.object({ requestId: v.string(), recovery: v.optional(v.unknown()) })

export interface RecoveryRequests {
  /** Asks the main window's page for the state to restore after the restart. */
  requestUpdateRecoveryState(resumePath: string): Promise<unknown>
  /** Ignores responses to unknown requests and responses from another window. */
  settle(windowId: number | undefined, response: unknown): void
}

interface PendingPreparation {
  readonly windowId: number
  resolve(recovery: unknown): void
}

export function createRecoveryRequests(
  mainWindow: () => Pick<RuntimeWindow, 'id' | 'push'> | undefined,
): RecoveryRequests {
  const pendingUpdatePreparations = new Map<string, PendingPreparation>()

  return {
    async requestUpdateRecoveryState(resumePath) {
      const window = mainWindow()
      // No page could answer, so this returns at once instead of waiting for the timeout.
      if (!window) return minimalRecoveryState(resumePath)
      const requestId = randomUUID()
      let timer: NodeJS.Timeout | undefined
      try {
        return await new Promise((resolve, reject) => {
          pendingUpdatePreparations.set(requestId, {
            windowId: window.id,
            // An answer whose `recovery` is missing or null still resolves, with the minimal
            // state.
            resolve: (recovery) => resolve(recovery ?? minimalRecoveryState(resumePath)),
          })
          timer = setTimeout(
            () => reject(new Error('更新前保存当前工作状态超时，请重试。')),
            PREPARATION_TIMEOUT_MS,
          )
          // Pushed last, so that the map entry and the timer exist before an answer can arrive. A
          // throw here rejects the promise.
          window.push('desktop:prepare-update-install', requestId)
        })
      } finally {
        // An answer that comes after the timeout finds no entry and is ignored.
        clearTimeout(timer)
        pendingUpdatePreparations.delete(requestId)
      }
    },

    settle(windowId, response) {
      if (!v.is(ResponseSchema, response)) return
      const request = pendingUpdatePreparations.get(response.requestId)
      if (request && request.windowId === windowId) request.resolve(response.recovery)
    },
  }
}
