import { randomUUID } from 'node:crypto'
import type { UpdatePreparationReply, UpdateRecoveryState } from '../../../contract/updates'
import type { RuntimeWindow } from '../runtime/desktop-runtime'
import { bareRecoveryState } from './safe-recovery-state'

const PREPARATION_TIMEOUT_MS = 10_000

export interface RecoveryRequests {
  /** Asks the main window's page for what it wants back after the restart. */
  request(resumePath: string): Promise<UpdateRecoveryState>
  /** Ignores an answer that nobody waits for or that another page gives. */
  settle(windowId: number | undefined, reply: UpdatePreparationReply): void
}

interface OpenRequest {
  readonly windowId: number
  answer(recovery: UpdateRecoveryState | null): void
}

export function createRecoveryRequests(
  mainWindow: () => Pick<RuntimeWindow, 'id' | 'push'> | undefined,
): RecoveryRequests {
  const openRequests = new Map<string, OpenRequest>()

  return {
    async request(resumePath) {
      const window = mainWindow()
      if (!window) return bareRecoveryState(resumePath)
      const requestId = randomUUID()
      let timer: NodeJS.Timeout | undefined
      try {
        return await new Promise((resolve, reject) => {
          openRequests.set(requestId, {
            windowId: window.id,
            answer: (recovery) => resolve(recovery ?? bareRecoveryState(resumePath)),
          })
          timer = setTimeout(
            () => reject(new Error('更新前保存当前工作状态超时，请重试。')),
            PREPARATION_TIMEOUT_MS,
          )
          window.push('desktop:prepare-update-install', requestId)
        })
      } finally {
        clearTimeout(timer)
        openRequests.delete(requestId)
      }
    },

    settle(windowId, reply) {
      const request = openRequests.get(reply?.requestId)
      if (request && request.windowId === windowId) request.answer(reply.recovery)
    },
  }
}
