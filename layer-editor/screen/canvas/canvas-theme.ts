/*
 * Reads colours from an element's computed CSS variables and turns them into engine colours.
 */
import { parseHex } from 'culori/fn'
import { type Color, opaqueBlack } from '../../../engine/document/records/color'
import type { EditorState } from '../../../engine/document/records/state/editor-state'

/** The design tokens that the engine draws with. */
export function canvasTheme(element: Element): Partial<EditorState> {
  const style = getComputedStyle(element)
  function token(name: string): Color {
    // A missing or unparsable token becomes black, and any transparency is dropped.
    const { r, g, b } = parseHex(style.getPropertyValue(name)) ?? opaqueBlack
    return { r, g, b, a: 1 }
  }
  return {
    pageColor: token('--table'),
    selectionTheme: { inner: token('--on-dark'), outer: token('--ink') },
  }
}
