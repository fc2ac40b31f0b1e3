import type { EditorState } from '../../../engine/document/records/state/editor-state'
import { parseLayerColor } from '../../document/layer-color'

/** The design tokens that the engine draws with. */
export function canvasTheme(element: Element): Partial<EditorState> {
  const style = getComputedStyle(element)
  return { pageColor: parseLayerColor(style.getPropertyValue('--table')) }
}
