import { AsyncLocalStorage } from 'node:async_hooks'
import { DefiniteFailure } from '../../image-models/definite-failure'
import { userErrorMessage } from '../../user-error-message'
import type { ExecutionRequest } from '../queue/scheduler-options'

/** Stored with a saved image to link it to its queue item. */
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

// Items run concurrently; this gives each one's async call chain its own task.
const imageTaskContext = new AsyncLocalStorage<ImageTask>()

/** Runs one item. Any failure before its first model request becomes a DefiniteFailure. */
export async function runImageTask<Result>(
  { taskItemId, taskOwner, taskApiOrigin }: ExecutionRequest,
  run: () => Promise<Result>,
): Promise<Result> {
  const metadata = { taskItemId, taskOwner, taskApiOrigin, taskExpectedResultCount: 1 }
  const task = { metadata, providerStarted: false }
  try {
    return await imageTaskContext.run(task, run)
  } catch (error) {
    if (task.providerStarted) throw error
    throw new DefiniteFailure(userErrorMessage(error), { cause: error })
  }
}

export function markImageRequestStarted(): void {
  currentTask().providerStarted = true
}

/** Sets how many images must be saved for the item to count as succeeded. */
export function expectImageArtifacts(count: number): void {
  currentTask().metadata.taskExpectedResultCount = count
}

export function imageTaskMetadata(): ImageTaskMetadata {
  return { ...currentTask().metadata }
}

function currentTask(): ImageTask {
  const task = imageTaskContext.getStore()
  if (!task) throw new Error('Expected to run inside runImageTask().')
  return task
}
