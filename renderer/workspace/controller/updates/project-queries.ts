/*
 * Pairs cache keys with their fetch functions for a project's assets and local images, so that
 * users of a query share one cache entry.
 */
import { desktopClient } from '../../../api/client/desktop-client'
import { localImagesKey, projectAssetsKey } from '../../../api/queries/query-keys'
import type { ProjectAsset } from '../../../api/records/project-asset'
import { fetchProjectAssets } from '../../../api/workspace-api'
import type { Workspace } from '../state/workspace'

export function projectAssetsQuery(projectId: string) {
  return { queryKey: projectAssetsKey(projectId), queryFn: () => fetchProjectAssets(projectId) }
}

export function localImagesQuery(projectId: string) {
  return {
    queryKey: localImagesKey(projectId),
    queryFn: () => desktopClient.images.listLocal(projectId),
  }
}

/** Bypasses the cache: a request must include assets that were attached a moment ago. */
export function fetchFreshProjectAssets(
  { queryClient }: Workspace,
  projectId: string,
): Promise<ProjectAsset[]> {
  // `staleTime` follows the spread and forces a fetch even if cached data is fresh. The result
  // still lands in the shared cache entry, and a failure rejects.
  return queryClient.fetchQuery({ ...projectAssetsQuery(projectId), staleTime: 0 })
}
