/*
 * Edits the drop shadow of a text layer through updateTextShadow, which writes a new effects array
 * with editLayer. Turning the shadow off goes past it and only hides, so color, blur and offset
 * are still there when it is turned on again.
 */
import type { NodeEffect } from '../../../engine/document/records/paint'
import { fromPickerColor, type PickerColor } from '../../text-style/picker-color'
import type { Island } from '../island'
import { type EditOptions, editableText, editLayer, fieldValue } from './edit-layer'

function newShadow(): NodeEffect {
  return {
    type: 'DROP_SHADOW',
    color: { r: 0, g: 0, b: 0, a: 0.25 },
    offset: { x: 2, y: 2 },
    radius: 4,
    spread: 0,
    visible: true,
  }
}

function isDropShadow({ type }: NodeEffect): boolean {
  return type === 'DROP_SHADOW'
}

/** Changes the first drop shadow and makes it visible. Adds one if the text has none. */
export function updateTextShadow(
  island: Island,
  changes: Partial<Omit<NodeEffect, 'type'>>,
  label: string,
  options?: EditOptions,
): void {
  const node = editableText(island, options)
  if (!node) return
  // The array is copied in both cases, so the node's own effects stay as they are until editLayer
  // runs.
  const effects = node.effects.some(isDropShadow)
    ? [...node.effects]
    : [...node.effects, newShadow()]
  const index = effects.findIndex(isDropShadow)
  // The merge is shallow: a changed offset or color replaces the whole object.
  effects[index] = { ...effects[index]!, ...changes, visible: true }
  editLayer(island, node, { effects }, label, options)
}

export function setShadowEnabled(island: Island, enabled: boolean): void {
  const node = editableText(island)
  if (!node) return
  if (enabled) {
    // Without changes, this just shows the existing shadow or adds the default one.
    updateTextShadow(island, {}, '启用阴影')
  } else {
    const effects = node.effects.map((effect) =>
      isDropShadow(effect) ? { ...effect, visible: false } : effect,
    )
    editLayer(island, node, { effects }, '关闭阴影')
  }
}

export function setShadowColor(island: Island, color: PickerColor, options?: EditOptions): void {
  updateTextShadow(island, { color: fromPickerColor(color) }, '修改阴影颜色', options)
}

export function setShadowBlur(island: Island, blur: number, options?: EditOptions): void {
  updateTextShadow(island, { radius: Math.max(0, fieldValue(blur)) }, '修改阴影模糊', options)
}

export function setShadowOffset(
  island: Island,
  axis: 'x' | 'y',
  value: number,
  options?: EditOptions,
): void {
  // The other axis has to be filled in here. For a text without a shadow, x = 5 gives { x: 5, y: 2
  // }.
  const { offset } = editableText(island, options)?.effects.find(isDropShadow) ?? newShadow()
  const label = `修改阴影${axis.toUpperCase()}偏移`
  updateTextShadow(island, { offset: { ...offset, [axis]: fieldValue(value) } }, label, options)
}
