import { clamp } from '../../../engine/document/records/clamp'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { NodeChanges, SceneNode } from '../../../engine/document/records/scene-node'
import { canEditNode } from '../gates'
import type { Island } from '../island'
import { selectedNode } from '../selection'

/** Larger values can overflow in the text layout and would be saved as null. */
const MAX_FIELD_VALUE = 1_000_000

export interface EditOptions {
  /** Defaults to the selected layer. A field that commits on blur passes the layer it edited. */
  nodeId?: NodeId
  /** Consecutive edits with the same key, such as a drag in the color picker, are one undo step. */
  coalesceKey?: string
}

/** The layer that an edit is for, if it exists and may be edited now. */
export function editableLayer(island: Island, { nodeId }: EditOptions = {}): SceneNode | null {
  const node = nodeId === undefined ? selectedNode(island) : island.editor.graph.getNode(nodeId)
  return node && canEditNode(island, node.id) ? node : null
}

export function editableText(island: Island, options?: EditOptions): SceneNode | null {
  const node = editableLayer(island, options)
  return node?.type === 'TEXT' ? node : null
}

/** Writes changes as one undo entry and keeps the canvas text editor in step. */
export function editLayer(
  island: Island,
  node: SceneNode,
  changes: NodeChanges,
  label: string,
  { coalesceKey }: EditOptions = {},
): void {
  const { editor } = island
  editor.undo.runBatch(label, () => editor.updateNodeWithUndo(node.id, changes, label), coalesceKey)
  if (editor.state.editingTextId !== node.id) return
  editor.textEditor?.rebuildParagraph(node)
  editor.requestRender()
}

/** A number field's value, within bounds; anything that is not a finite number counts as 0. */
export function fieldValue(value: number): number {
  return Number.isFinite(value) ? clamp(value, -MAX_FIELD_VALUE, MAX_FIELD_VALUE) : 0
}
