/*
 * Moves the document to another color space: each node's paints are passed through the conversion,
 * then the graph takes the new space and a render is requested. Asking for the current space does
 * nothing, even with `convert`.
 */
import {
  type ColorSpaceChangeMode,
  convertNodePaintColorSpace,
} from '../../../document/color/convert-color-space'
import type { DocumentColorSpace } from '../../../document/records/color'
import type { EditorCommandContext } from '../../command-context'

/** Records no undo entry. */
export function setDocumentColorSpace(
  context: EditorCommandContext,
  space: DocumentColorSpace,
  mode: ColorSpaceChangeMode = 'assign',
): void {
  const { graph } = context
  if (graph.documentColorSpace === space) return
  for (const node of graph.getAllNodes()) {
    const changes = convertNodePaintColorSpace(node, space, mode)
    // OKLCH colors are the same in every space.
    if (changes) graph.updateNode(node.id, { ...changes, pluginData: node.pluginData })
  }
  graph.documentColorSpace = space
  context.requestRender()
}
