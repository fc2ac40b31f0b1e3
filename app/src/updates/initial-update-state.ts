import type { DesktopUpdateState } from '../../../contract/updates'

export const NO_UPDATE = {
  required: false,
  targetVersion: null,
  releaseNotes: '',
  fileSize: 0,
  downloadPercent: null,
} as const

/** The state before the first check, and the permanent state when updates are disabled. */
export function initialUpdateState(
  version: string,
  status: 'idle' | 'disabled',
): DesktopUpdateState {
  return { status, currentVersion: version, ...NO_UPDATE, errorMessage: '' }
}
