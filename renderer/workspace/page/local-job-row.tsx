/*
 * Connects the card of a local image job to the store and adds the job's id to the action chosen
 * on it.
 */
import type { LocalImageJob } from '../../../contract/local-images'
import { isUnderWay } from '../controller/select-activity'
import { isRetired } from '../controller/select-project'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import { LocalJobCard } from '../delivery/local-job-card'

export function LocalJobRow({ job }: { job: LocalImageJob }) {
  // The check names no job, so an action on one job makes the cards of the others pending too.
  const pending = useWorkspace(
    (state) => isRetired(state) || isUnderWay(state, 'runLocalJobAction'),
  )
  const { runLocalJobAction } = useWorkspaceOperations()
  return (
    <LocalJobCard
      job={job}
      pending={pending}
      onAction={(action) => runLocalJobAction({ action, id: job.id })}
    />
  )
}
