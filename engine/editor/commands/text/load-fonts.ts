import type { NodeId } from '../../../document/records/node-id'
import type { FontKey } from '../../../fonts/face'
import { fontManager } from '../../../fonts/font-manager'
import { loadNodeFonts } from '../../../fonts/load-node-fonts'
import type { EditorCommandContext } from '../../command-context'

/**
 * Loads the fonts of the nodes' text and lays out the page. Returns the faces that were not found.
 */
export async function loadFontsForNodes(
  context: EditorCommandContext,
  nodeIds: readonly NodeId[],
): Promise<FontKey[]> {
  try {
    const failedKeys = await loadFontsWhileHidden(context, nodeIds)
    context.runLayoutForNode(context.state.currentPageId)
    return failedKeys
  } finally {
    context.requestRender()
  }
}

/** Hides the nodes until their fonts have loaded. The caller requests the render. */
export async function loadFontsWhileHidden(
  context: EditorCommandContext,
  nodeIds: readonly NodeId[],
): Promise<FontKey[]> {
  fontManager.blockNodesUntilFontsResolve(nodeIds)
  try {
    const { failedKeys, isComplete, nodes } = await loadNodeFonts(
      context.graph,
      nodeIds,
      context.loadFont,
    )
    // Stored pictures only stand in for missing fonts. Clearing that cache needs no `updateNode`.
    if (isComplete) for (const node of nodes) node.textPicture = null
    return failedKeys
  } finally {
    fontManager.unblockNodes(nodeIds)
    for (const renderer of context.canvases.renderers) renderer.invalidateAllPictures()
  }
}
