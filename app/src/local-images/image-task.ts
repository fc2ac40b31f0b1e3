import { AsyncLocalStorage } from 'node:async_hooks'
import { DefiniteFailure } from '../image-models/definite-failure'
import type { ExecutionRequest } from './scheduler-options'
import { errorText } from './settle-item'

/** The marks on a saved image by which its item is found again. */
export interface ImageTaskMetadata {
  taskItemId: string
  taskOwner: string
  taskApiOrigin: string
  taskExpectedResultCount: number
}

interface ImageTask {
  metadata: ImageTaskMetadata
  providerStarted: boolean
}

// Items run side by side; whatever runs on behalf of one finds that one's task here.
const currentTask = new AsyncLocalStorage<ImageTask>()

/** Runs one item; a failure before its first model request is certain to have made nothing. */
export async function runImageTask<Result>(
  { taskItemId, taskOwner, taskApiOrigin }: ExecutionRequest,
  run: () => Promise<Result>,
): Promise<Result> {
  const metadata = { taskItemId, taskOwner, taskApiOrigin, taskExpectedResultCount: 1 }
  const task = { metadata, providerStarted: false }
  try {
    return await currentTask.run(task, run)
  } catch (error) {
    if (task.providerStarted) throw error
    throw new DefiniteFailure(errorText(error), { cause: error })
  }
}

export function markImageRequestStarted(): void {
  taskInHand().providerStarted = true
}

/** So many images must be on disk before the item counts as done. */
export function expectImageArtifacts(count: number): void {
  taskInHand().metadata.taskExpectedResultCount = count
}

export function imageTaskMetadata(): ImageTaskMetadata {
  return { ...taskInHand().metadata }
}

function taskInHand(): ImageTask {
  const task = currentTask.getStore()
  if (!task) throw new Error('Images are only made on behalf of a queued item.')
  return task
}
