import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { clearSelection } from '../navigation/selection'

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
  const accepted = existingNodes(graph, ids).filter(
    ({ type }) => type !== 'SECTION' || acceptsSections(parent),
  )
  for (const { id } of outermostNodes(graph, accepted)) graph.reparentNode(id, parentId)
}

/** Moves the selection to another page, which is not shown. No undo entry. */
export function moveToPage(context: EditorCommandContext, pageId: NodeId): void {
  const { graph, state } = context
  if (graph.getNode(pageId)?.type !== 'CANVAS') return
  const nodes = outermostNodes(graph, existingNodes(graph, state.selectedIds))
  const oldParentIds = new Set(nodes.flatMap(({ parentId }) => parentId ?? []))
  for (const { id } of nodes) graph.reparentNode(id, pageId)
  for (const parentId of oldParentIds) context.runLayoutForNode(parentId)
  clearSelection(context)
}
