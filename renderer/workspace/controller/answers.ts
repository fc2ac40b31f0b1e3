import {
  PROJECT_LIST_KEY,
  type ProjectPages,
  patchProjectInPages,
} from '../../api/queries/project-list'
import { projectAssetsKey, runtimeKey } from '../../api/queries/query-keys'
import { parseServerTime } from '../../api/records/parse-server-time'
import type { Project } from '../../api/records/project'
import type { WorkflowRuntime } from '../../api/records/workflow-runtime'
import type { Workspace } from './workspace'

// An answer goes to the cache entry of its own project. The page follows the entry of the project
// that it shows, so an answer for another one never disturbs it.

export function acceptRuntime(workspace: Workspace, runtime: WorkflowRuntime): void {
  const { id } = runtime.project
  workspace.queryClient.setQueryData(runtimeKey(id), runtime)
  readAgain(workspace, id)
  syncProjectList(workspace, runtime.project)
}

export function acceptProject(workspace: Workspace, project: Project): void {
  workspace.queryClient.setQueryData<WorkflowRuntime>(
    runtimeKey(project.id),
    (held) => held && { ...held, project: newerProject(held.project, project) },
  )
  readAgain(workspace, project.id)
  syncProjectList(workspace, project)
}

/** Also after a failed request: the service may have done the work and only the answer was lost. */
export function refetchRuntime({ queryClient }: Workspace, projectId: string): Promise<void> {
  return queryClient.invalidateQueries({ queryKey: runtimeKey(projectId) })
}

export function markAssetsStale({ queryClient }: Workspace, projectId: string): void {
  void queryClient.invalidateQueries({ queryKey: projectAssetsKey(projectId) })
}

export function syncProjectList({ queryClient }: Workspace, project: Project): void {
  const pages = queryClient.getQueryData<ProjectPages>(PROJECT_LIST_KEY)
  const listed = pages?.pages.flatMap((page) => page.items).find(({ id }) => id === project.id)
  if (listed && isSameRow(listed, project)) return
  queryClient.setQueryData<ProjectPages>(PROJECT_LIST_KEY, (held) =>
    patchProjectInPages(held, project.id, project),
  )
  void queryClient.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
}

/** A poll under way may bring what was true before the answer, so it begins again. */
function readAgain({ queryClient }: Workspace, projectId: string): void {
  const queryKey = runtimeKey(projectId)
  void queryClient.refetchQueries({ queryKey, exact: true, fetchStatus: 'fetching' })
}

/** Two answers may overtake each other. */
function newerProject(held: Project, arrived: Project): Project {
  return parseServerTime(arrived.updated_at) < parseServerTime(held.updated_at) ? held : arrived
}

function isSameRow(listed: Project, project: Project): boolean {
  return (
    listed.name === project.name &&
    listed.status === project.status &&
    listed.updated_at === project.updated_at
  )
}
