/*
 * Fills instances on pages that the first import left out, using the change maps and blobs stored
 * in the graph's lazy context. The ids already filled are shared state in that context, so asking
 * twice for a page does the work once.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import { buildAssetKeyMap } from '../import/change-maps'
import { resolveFigInstances } from '../instances/resolve-fig-instances'
import { withColorVariables } from './color-variables'
import { getLazyFigImportContext } from './lazy-context'

/** Fills the instances under each root that is not populated yet. False if there was none. */
export function populateLazyFigPages(graph: SceneGraph, ids: readonly NodeId[]): boolean {
  const context = getLazyFigImportContext(graph)
  if (!context) return false
  const { changeMap, guidToNodeId, blobs, populatedRootIds } = context
  const rootIds = ids.filter((id) => id && !populatedRootIds.has(id))
  if (rootIds.length === 0) return false
  // The import removed its color resolver when it ended, so it has to be installed again for
  // paints in overrides.
  withColorVariables(changeMap, buildAssetKeyMap(changeMap), () => {
    graph.preserveSourceMetadataDuring(() =>
      resolveFigInstances(graph, changeMap, guidToNodeId, blobs, rootIds),
    )
  })
  // Marked only after filling succeeded: if that throws, the pages still count as unpopulated.
  for (const id of rootIds) populatedRootIds.add(id)
  return true
}
