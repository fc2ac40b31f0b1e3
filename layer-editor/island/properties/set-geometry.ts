import { clamp } from '../../../engine/document/records/clamp'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import type { Island } from '../island'
import { type EditOptions, editableLayer, editLayer, fieldValue } from './edit-layer'
import { resizeLayer } from './resize-layer'

const UNDO_LABELS = {
  x: '修改 X',
  y: '修改 Y',
  width: '修改宽度',
  height: '修改高度',
  rotation: '修改旋转',
  opacity: '修改不透明度',
}

export type GeometryField = keyof typeof UNDO_LABELS

/** The number that the field shows; opacity is in percent. */
export function geometryValue(node: SceneNode, field: GeometryField): number {
  return Math.round(field === 'opacity' ? node.opacity * 100 : node[field])
}

/** Takes the number that was typed into the field. */
export function setGeometry(
  island: Island,
  field: GeometryField,
  value: number,
  options: EditOptions = {},
): void {
  const node = editableLayer(island, options)
  if (!node) return
  let nodeValue = toNodeValue(field, fieldValue(value))
  if (field === 'height') nodeValue = Math.max(nodeValue, minHeight(island, node))
  const label = UNDO_LABELS[field]
  const isResize = field === 'width' || field === 'height'
  // A text isn't scaled with its box: its lines wrap at the new width.
  if (isResize && node.type !== 'TEXT') {
    const { width, height } = node
    resizeLayer(island, node, { width, height, [field]: nodeValue }, label, options)
  } else {
    editLayer(island, node, { [field]: nodeValue }, label, options)
  }
}

/** A text that is not clipped keeps a box that holds its lines. */
function minHeight({ editor }: Island, node: SceneNode): number {
  if (node.type !== 'TEXT' || !node.text || node.textAutoResize === 'NONE') return 0
  // The current height caps the minimum: the measurement may come from a substitute font.
  return Math.min(node.height, editor.renderer?.measureTextNode(node)?.height ?? node.height)
}

function toNodeValue(field: GeometryField, value: number): number {
  if (field === 'opacity') return clamp(value / 100, 0, 1)
  return field === 'width' || field === 'height' ? Math.max(1, value) : value
}
