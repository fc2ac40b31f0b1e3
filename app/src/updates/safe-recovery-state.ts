import type { UpdateRecoveryState } from '../../../contract/updates'
import { isJsonObject } from '../schemas/json-object'
import { safeResumePath } from './safe-resume-path'

const MAX_RECOVERY_STATE_BYTES = 1024 * 1024

/** The recovery state used when the page provides none. */
export function minimalRecoveryState(resumePath: unknown): UpdateRecoveryState {
  return { path: safeResumePath(resumePath), createdAt: new Date().toISOString() }
}

/** Copies the page's recovery state, enforcing the size limit and a resumable path. */
export function safeRecoveryState(value: unknown, resumePath: unknown): UpdateRecoveryState {
  const text = isJsonObject(value) ? jsonText(value) : undefined
  if (text === undefined || Buffer.byteLength(text) > MAX_RECOVERY_STATE_BYTES) {
    return minimalRecoveryState(resumePath)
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
