import type { SceneNode } from '../../engine/document/records/scene-node'
import type { Island } from './island'

/** The only selected node: the graph's own record, which changes in place. */
export function selectedNode({ editor }: Island): SceneNode | null {
  const [id, other] = editor.state.selectedIds
  return (id !== undefined && other === undefined && editor.graph.getNode(id)) || null
}

export function selectBackground(island: Island): void {
  island.editor.setTool('SELECT')
  island.editor.select([island.store.getState().adapter.protectedNodeId])
}

/** Commits the text that is being edited on the canvas, if any. */
export function finishTextEdit({ editor }: Island): void {
  if (editor.state.editingTextId) editor.commitTextEdit()
}
