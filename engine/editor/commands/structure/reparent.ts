import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'

/** Whether children of this parent are in page coordinates. */
export function isTopLevel(
  { graph, state }: EditorCommandContext,
  parentId: NodeId | null | undefined,
): boolean {
  return !parentId || parentId === graph.rootId || parentId === state.currentPageId
}

export function acceptsSections({ type }: SceneNode): boolean {
  return type === 'CANVAS' || type === 'SECTION'
}

/** Puts the nodes on top of the parent's children, where they are on the page. No undo entry. */
export function reparentNodes(
  { graph }: EditorCommandContext,
  ids: Iterable<NodeId>,
  parentId: NodeId,
): void {
  const parent = graph.getNode(parentId)
  if (!parent) return
  for (const node of existingNodes(graph, ids)) {
    if (node.type !== 'SECTION' || acceptsSections(parent)) graph.reparentNode(node.id, parentId)
  }
}
