import type { NodeId } from '../../../engine/document/records/node-id'
import { findLayerNode } from '../../document/adapter'
import type { Island } from '../island'

/** The visibility that the user chose for a layer, whatever the current view hides. */
export function visibilityOf(island: Island, id: NodeId, fallback = true): boolean {
  const { rememberedVisibility, savedBody, adapter } = island.store.getState()
  return (
    rememberedVisibility.get(id) ??
    findLayerNode(savedBody, id)?.visible ??
    adapter.metadataByNodeId.get(id)?.visible ??
    fallback
  )
}

/** Takes the node's flag in the graph as the user's choice. */
export function rememberVisibility(island: Island, id: NodeId): void {
  const node = island.editor.graph.getNode(id)
  if (!node) return
  island.store.setState(({ rememberedVisibility }) => ({
    rememberedVisibility: new Map(rememberedVisibility).set(id, node.visible),
  }))
}

/** Hides a subtree in the graph, or shows it as the user chose. */
export function setSubtreeVisibility(island: Island, id: NodeId, show: boolean): void {
  const { graph } = island.editor
  const node = graph.getNode(id)
  if (!node) return
  const visible = show && visibilityOf(island, id)
  if (node.visible !== visible) graph.updateNode(id, { visible })
  for (const childId of node.childIds) setSubtreeVisibility(island, childId, show)
}
