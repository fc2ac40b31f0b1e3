import type {
  LocalGeneration,
  LocalImageKind,
  LocalImageRequest,
} from '../../../contract/local-images'
import type { ImageModelProfileRecord } from '../host-services'

/** What an item asks for, with the marks that its saved images carry. */
export interface ExecutionRequest extends LocalImageRequest {
  taskItemId: string
  taskOwner: string
  taskApiOrigin: string
}

export interface LocalImageSchedulerOptions {
  /** Absent: the queue lives in memory only. */
  filePath?: string
  readProfile(
    profileId: string | undefined,
  ): (ImageModelProfileRecord & { enabled: boolean }) | undefined
  /** Rejects with a definite failure when the model service certainly produced nothing. */
  execute(
    request: ExecutionRequest,
    kind: LocalImageKind,
    profile: ImageModelProfileRecord,
  ): Promise<{ items: LocalGeneration[] }>
  /** The images saved for the item whose files still exist, newest first. */
  recoverResults?(itemId: string): LocalGeneration[]
  capacity?: number
  /** Milliseconds since the epoch. */
  now?(): number
}
