import type { SceneGraph } from '../../engine/document/graph/scene-graph'
import type { NodeId } from '../../engine/document/records/node-id'
import type { SceneNode } from '../../engine/document/records/scene-node'
import type { Editor } from '../../engine/editor/create-editor'
import { loadNodeFonts } from '../../engine/fonts/load-node-fonts'
import { requireRenderer } from './require-renderer'

const POLL_INTERVAL_MS = 50

/** Loads the fonts of a subtree, hidden text included. Text whose font is pending is not drawn. */
export async function waitForFonts(editor: Editor, graph: SceneGraph, id: NodeId): Promise<void> {
  const { nodes } = await loadNodeFonts(graph, [id])
  // Shaping may find further missing glyphs; asking for the readiness starts their loads.
  const isPending = (node: SceneNode) =>
    node.type === 'TEXT' && requireRenderer(editor).nodeFontReadiness(node) === 'pending'
  while (nodes.some(isPending)) {
    await new Promise((resolve) => setTimeout(resolve, POLL_INTERVAL_MS))
  }
}
