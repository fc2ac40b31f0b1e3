import type {
  LocalGeneration,
  LocalImageKind,
  LocalImageRequest,
} from '../../../../contract/local-images'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'

/** An item's input plus the task fields stored with its images. */
export interface ExecutionRequest extends LocalImageRequest {
  taskItemId: string
  taskOwner: string
  taskApiOrigin: string
}

export interface LocalImageSchedulerOptions {
  /** Without a path the queue is not persisted. */
  filePath?: string
  readProfile(
    profileId: string | undefined,
  ): (ImageModelProfileRecord & { enabled: boolean }) | undefined
  /** Rejects with a DefiniteFailure if the model definitely produced nothing. */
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
