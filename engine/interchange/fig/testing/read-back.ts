/*
 * Round trip for tests: the exporter's node changes go straight to the importer, without being
 * encoded as bytes.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { SceneNode } from '../../../document/records/scene-node'
import { canvasNodeChange, documentNodeChange } from '../export/document-changes'
import { createFigExportContext } from '../export/export-context'
import { sceneNodeToKiwi } from '../export/export-node'
import { fractionalPosition } from '../export/positions'
import { importFigDocument } from '../file/import-document'
import { populateLazyFigPages } from '../file/populate-lazy-pages'

/**
 * Writes the layers as a file with one page for each list, and reads it back: all pages at once, or
 * one after the other.
 */
export function readBack(
  graph: SceneGraph,
  pages: readonly (readonly SceneNode[])[],
  populate: 'all' | 'first-page',
): SceneGraph {
  // One context serves all pages. Its blobs go to the importer after every layer has been
  // converted.
  const context = createFigExportContext(graph)
  const documentGuid = { sessionID: 0, localID: 0 }
  const changes = pages.flatMap((nodes, index) => {
    // Local ID 0 is the document's, so pages start at 1, though their names start at 0.
    const guid = { sessionID: 0, localID: index + 1 }
    const page = canvasNodeChange(guid, documentGuid, fractionalPosition(index), `page ${index}`)
    const layers = nodes.map((node, order) =>
      sceneNodeToKiwi(context, node, { guid, position: fractionalPosition(order) }),
    )
    return [page, ...layers.flat()]
  })
  const document = [documentNodeChange(documentGuid), ...changes]
  const copy = importFigDocument(document, context.blobs, undefined, { populate })
  // In the 'first-page' mode this fills the remaining pages, one call for each, so the caller gets
  // a complete graph either way.
  for (const { id } of copy.getPages()) populateLazyFigPages(copy, [id])
  return copy
}
