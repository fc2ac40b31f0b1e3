/*
 * Connects one local image job to its card. The selectors compare the job with the rest of the
 * workspace to decide whether its actions are blocked, whether it was replaced and whether it is
 * the step the user should take next. The card reports just an action; the row adds the job's id
 * before running it.
 */
import type { LocalImageJob } from '../../../../contract/local-images'
import { isRequestPending } from '../../controller/selectors/activity'
import { isServerJobActive } from '../../controller/selectors/job'
import {
  isImageSpecLocked,
  isReplaced,
  unfinishedGeneration,
} from '../../controller/selectors/local-images'
import { isRetired } from '../../controller/selectors/project'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import { LocalJobCard } from '../../delivery/local-job-card'

interface LocalJobRowProps {
  job: LocalImageJob
  /**
   * Keeps a job from being suggested as the next step unless it is the awaited one.
   */
  isRepeated: boolean
}

export function LocalJobRow({ job, isRepeated }: LocalJobRowProps) {
  // Blocks the actions in a retired project, during a server job and while a related request is on
  // its way, so that two runs do not overlap.
  const pending = useWorkspace(
    (state) =>
      isRetired(state) ||
      isServerJobActive(state) ||
      isRequestPending(state, 'runLocalJobAction', 'generateImages'),
  )
  const replaced = useWorkspace((state) => isReplaced(state, job))
  // Without an unfinished generation this compares undefined with the id and is false. A
  // generation is the next step only if awaited; a job of another kind also qualifies when not
  // repeated.
  const isAwaited = useWorkspace((state) => unfinishedGeneration(state)?.id === job.id)
  // Applies to the workspace as a whole, so it is combined with isAwaited before the card is told
  // to keep the spec.
  const isSpecLocked = useWorkspace(isImageSpecLocked)
  const { runLocalJobAction } = useWorkspaceOperations()
  return (
    <LocalJobCard
      job={job}
      pending={pending}
      isNextStep={isAwaited || (job.kind !== 'generation' && !isRepeated)}
      replaced={replaced}
      keepsSpec={isAwaited && isSpecLocked}
      onAction={(action) => runLocalJobAction({ action, id: job.id })}
    />
  )
}
