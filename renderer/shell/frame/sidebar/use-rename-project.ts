/*
 * Saves a new project name and carries the server's answer into three caches: the project, its
 * runtime and the project list.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import {
  PROJECT_LIST_KEY,
  type ProjectPages,
  patchProjectInPages,
} from '../../../api/queries/project-list'
import { projectKey, runtimeKey } from '../../../api/queries/query-keys'
import { newerProject } from '../../../api/records/project'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import { patchProjectName } from '../../../api/workspace-api'

/** Renames a project and updates every cached copy of it. */
export function useRenameProject(projectId: string, onError: (error: unknown) => void) {
  const queryClient = useQueryClient()
  return useMutation({
    mutationFn: (name: string) => patchProjectName(projectId, name),
    onSuccess({ project }) {
      const { name, updated_at } = project
      queryClient.setQueryData(projectKey(projectId), project)
      // Returning undefined from the updater leaves the cache untouched, so a runtime that was
      // never loaded isn't created here.
      queryClient.setQueryData<WorkflowRuntime>(
        runtimeKey(projectId),
        (runtime) => runtime && { ...runtime, project: newerProject(runtime.project, project) },
      )
      // Patching the two fields shows the new name at once, before the refetch below answers.
      queryClient.setQueryData<ProjectPages>(PROJECT_LIST_KEY, (pages) =>
        patchProjectInPages(pages, projectId, { name, updated_at }),
      )
      // Not awaited, because a returned promise would keep the mutation pending, and the row in
      // its edit, until the refetch finished.
      void queryClient.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
    },
    onError: onError,
  })
}
