import type { UpdateRecoveryState } from '../../../contract/updates'
import { isJsonObject } from '../files/json-file-store'
import { safeResumePath } from './safe-resume-path'

const MAX_RECOVERY_STATE_BYTES = 1024 * 1024

/** What is kept when the page has nothing to add. */
export function bareRecoveryState(resumePath: unknown): UpdateRecoveryState {
  return { path: safeResumePath(resumePath), createdAt: new Date().toISOString() }
}

/** A copy of the page's record that fits the store and leads to a page that may be reopened. */
export function safeRecoveryState(value: unknown, resumePath: unknown): UpdateRecoveryState {
  const text = isJsonObject(value) ? jsonText(value) : undefined
  if (text === undefined || Buffer.byteLength(text) > MAX_RECOVERY_STATE_BYTES) {
    return bareRecoveryState(resumePath)
  }
  const copy: UpdateRecoveryState = JSON.parse(text)
  return { ...copy, path: safeResumePath(copy.path ?? resumePath) }
}

function jsonText(value: unknown): string | undefined {
  try {
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}
