/*
 * Adds a text layer with placeholder words to the current document and selects it, unless editing
 * is locked.
 */
import { editingLocked } from '../gates'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { newTextFont } from '../structure/prepare-new-node'
import { newLayerParentId } from '../structure/source-edit-group'

export function addQuickText(island: Island): void {
  if (editingLocked(island)) return
  const { editor } = island
  const { width, height } = island.store.getState().currentDocument.canvas
  finishTextEdit(island)
  // Position and size follow the canvas, with minimums for the size: 200 × 100 gives a box of 160
  // × 48, because 35% and 8% would be only 70 and 8.
  const id = editor.createShape(
    'TEXT',
    0.1 * width,
    0.1 * height,
    Math.max(160, 0.35 * width),
    Math.max(48, 0.08 * height),
    newLayerParentId(island),
    '新文字',
  )
  // The editor's own `updateNode` would shrink the box to its text.
  editor.graph.updateNode(id, {
    ...newTextFont(island),
    text: '双击编辑文字',
    fontWeight: 500,
    textAutoResize: 'HEIGHT',
  })
  editor.select([id])
  editor.requestRender()
}
