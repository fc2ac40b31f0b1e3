import {
  PROJECT_LIST_KEY,
  type ProjectPages,
  patchProjectInPages,
} from '../../../api/queries/project-list'
import { projectAssetsKey, runtimeKey } from '../../../api/queries/query-keys'
import { newerProject, type Project } from '../../../api/records/project'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import type { Workspace } from '../state/workspace'

// Writes the runtime to its own project's cache entry. The page observes only the open project's
// entry, so a response for another project cannot affect it.

export function acceptRuntime(workspace: Workspace, runtime: WorkflowRuntime): void {
  const { id } = runtime.project
  workspace.queryClient.setQueryData(runtimeKey(id), runtime)
  restartPendingPoll(workspace, id)
  syncProjectList(workspace, runtime.project)
}

export function setOpenProject(workspace: Workspace, project: Project): void {
  workspace.queryClient.setQueryData<WorkflowRuntime>(
    runtimeKey(project.id),
    (cached) => cached && { ...cached, project: newerProject(cached.project, project) },
  )
  restartPendingPoll(workspace, project.id)
  syncProjectList(workspace, project)
}

/**
 * Refetches the runtime. A failed request needs this too: the service may have acted, with only
 * the response lost.
 */
export function refetchRuntime({ queryClient }: Workspace, projectId: string): Promise<void> {
  return queryClient.invalidateQueries({ queryKey: runtimeKey(projectId) })
}

export function markAssetsStale({ queryClient }: Workspace, projectId: string): void {
  void queryClient.invalidateQueries({ queryKey: projectAssetsKey(projectId) })
}

export function syncProjectList({ queryClient }: Workspace, project: Project): void {
  const pages = queryClient.getQueryData<ProjectPages>(PROJECT_LIST_KEY)
  const listed = pages?.pages.flatMap((page) => page.items).find(({ id }) => id === project.id)
  if (listed && isSameListItem(listed, project)) return
  queryClient.setQueryData<ProjectPages>(PROJECT_LIST_KEY, (cached) =>
    patchProjectInPages(cached, project.id, project),
  )
  void queryClient.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
}

/** A poll in flight may return data older than what was just written. */
function restartPendingPoll({ queryClient }: Workspace, projectId: string): void {
  const queryKey = runtimeKey(projectId)
  void queryClient.refetchQueries({ queryKey, exact: true, fetchStatus: 'fetching' })
}

function isSameListItem(listed: Project, project: Project): boolean {
  return (
    listed.name === project.name &&
    listed.status === project.status &&
    listed.updated_at === project.updated_at
  )
}
