import type { DesktopUpdateState } from '../../../contract/updates'

export const NOTHING_OFFERED = {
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
  return { status, currentVersion: version, ...NOTHING_OFFERED, errorMessage: '' }
}
