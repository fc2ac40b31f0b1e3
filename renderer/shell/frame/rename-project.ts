/*
 * Renames through the service first and touches the caches only after it has answered, so a failed
 * rename needs no rollback. The returned project then replaces the cached one and the one inside
 * the runtime, and is merged into the list.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import type { Project } from '../../workspace/records/project'
import type { WorkflowRuntime } from '../../workspace/records/workflow-runtime'
import { apiPatch } from '../desktop-client/api-verbs'
import { projectKey, runtimeKey } from '../queries/project-keys'
import { PROJECT_LIST_KEY, type ProjectPages, patchProjectInPages } from './project-list'

/** Renames a project at the service and in everything that the pages hold of it. */
export function useRenameProject(projectId: string, onFailure: (error: unknown) => void) {
  const queries = useQueryClient()
  return useMutation({
    mutationFn: (name: string) =>
      apiPatch<{ project: Project }>(`/api/projects/${encodeURIComponent(projectId)}`, { name }),
    onSuccess({ project }) {
      const { name, updated_at } = project
      queries.setQueryData(projectKey(projectId), project)
      // Returning undefined leaves the cache as it is, so a runtime that was not loaded is not
      // created here.
      queries.setQueryData<WorkflowRuntime>(
        runtimeKey(projectId),
        (runtime) => runtime && { ...runtime, project },
      )
      queries.setQueryData<ProjectPages>(PROJECT_LIST_KEY, (pages) =>
        patchProjectInPages(pages, projectId, { name, updated_at }),
      )
      // The patch shows the new name at once; the refetch brings the service's current list.
      void queries.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
    },
    onError: onFailure,
  })
}
