import type { DesktopUpdateState } from '../../../contract/updates'

export const NO_UPDATE = {
  required: false,
  targetVersion: null,
  releaseNotes: '',
  fileSize: 0,
  downloadPercent: null,
} as const

/** Before the first check; without an update service this is also the only state. */
export function initialUpdateState(
  version: string,
  status: 'idle' | 'disabled',
): DesktopUpdateState {
  return { status, currentVersion: version, ...NO_UPDATE, errorMessage: '' }
}
