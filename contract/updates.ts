export type UpdateStatus =
  | 'disabled'
  | 'idle'
  | 'checking'
  | 'up_to_date'
  | 'available'
  | 'required'
  | 'downloading'
  | 'installing'
  | 'error'

export type UpdateCheckReason = 'manual' | 'startup' | 'interval' | 'focus' | 'feed-changed'

export interface DesktopUpdateState {
  status: UpdateStatus
  currentVersion: string
  required: boolean
  targetVersion: string | null
  releaseNotes: string
  fileSize: number
  downloadPercent: number | null
  errorMessage: string
  checkReason?: UpdateCheckReason
}

export interface UpdateStartRequest {
  /** The page path, with its query, to return to after the update. */
  resumePath: string
}

/** What a page saves across an update restart; the host reads only the path. */
export interface UpdateRecoveryState {
  path: string
  createdAt: string
  [field: string]: unknown
}

export interface UpdatePreparationReply {
  requestId: string
  recovery: UpdateRecoveryState | null
}
