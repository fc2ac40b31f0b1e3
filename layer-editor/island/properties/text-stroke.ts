/*
 * Edits the stroke of a text layer. The setters for color and width go through updateTextStroke,
 * which picks one stroke, merges the change into a copy of the list and makes that stroke visible.
 * Turning strokes off hides them all but keeps their values.
 */
import type { NodeStroke } from '../../../engine/document/records/paint'
import { colorFill } from '../../document/layer-color'
import { fromPickerColor, type PickerColor } from '../../text-style/picker-color'
import type { Island } from '../island'
import { type EditOptions, editableText, editLayer, fieldValue } from './edit-layer'

function newStroke(): NodeStroke {
  return {
    color: { r: 1, g: 1, b: 1, a: 1 },
    weight: 1,
    opacity: 1,
    align: 'CENTER',
    visible: true,
  }
}

/** Changes the first visible stroke. If none is visible, it shows the first one or adds one. */
export function updateTextStroke(
  island: Island,
  changes: Partial<NodeStroke>,
  label: string,
  options?: EditOptions,
): void {
  const node = editableText(island, options)
  if (!node) return
  const strokes = [...node.strokes]
  // With no visible stroke, findIndex gives -1 and the maximum turns it into 0. So [hidden,
  // visible] changes index 1, [hidden] shows index 0, and an empty list gets a new stroke at index
  // 0.
  const index = Math.max(
    0,
    strokes.findIndex(({ visible }) => visible),
  )
  strokes[index] = { ...(strokes[index] ?? newStroke()), ...changes, visible: true }
  editLayer(island, node, { strokes }, label, options)
}

export function setStrokeEnabled(island: Island, enabled: boolean): void {
  const node = editableText(island)
  if (!node) return
  // After several strokes were hidden together, this brings back the first one only.
  if (enabled) updateTextStroke(island, {}, '启用描边')
  else
    editLayer(
      island,
      node,
      { strokes: node.strokes.map((stroke) => ({ ...stroke, visible: false })) },
      '关闭描边',
    )
}

export function setStrokeColor(island: Island, picked: PickerColor, options?: EditOptions): void {
  const { color, opacity } = colorFill(fromPickerColor(picked))
  updateTextStroke(island, { color, opacity }, '修改描边颜色', options)
}

export function setStrokeWidth(island: Island, width: number, options?: EditOptions): void {
  updateTextStroke(island, { weight: Math.max(0, fieldValue(width)) }, '修改描边宽度', options)
}
