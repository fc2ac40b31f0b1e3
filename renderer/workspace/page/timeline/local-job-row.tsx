import type { LocalImageJob } from '../../../../contract/local-images'
import { isRequestPending } from '../../controller/selectors/activity'
import { isRetired } from '../../controller/selectors/project'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import { LocalJobCard } from '../../delivery/local-job-card'

export function LocalJobRow({ job }: { job: LocalImageJob }) {
  const pending = useWorkspace(
    (state) => isRetired(state) || isRequestPending(state, 'runLocalJobAction'),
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
