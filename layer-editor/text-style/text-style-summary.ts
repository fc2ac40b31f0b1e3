/*
 * Reduces the character styles in a range to one value per field and a flag that tells whether
 * they differ. Styles come from `stylesInRange`, which looks up the runs at the representative
 * characters; fields that a run leaves out fall back to the node. A caret still gets a style, from
 * the nearest character.
 */
import type { FillPaint } from '../../engine/document/records/paint'
import { valuesEqual } from '../../engine/document/records/plain-data'
import type { SceneNode } from '../../engine/document/records/scene-node'
import type { CharacterStyle, RunStyle } from '../../engine/document/records/text-style'
import { styleAtOffset } from '../../engine/document/text/style-runs'
import { selectedCharacterIndices, type TextRange } from './text-range'

/** The character styles that the properties panel edits. */
export type TextStyle = Pick<
  CharacterStyle,
  'fontFamily' | 'fontSize' | 'fontWeight' | 'italic' | 'fills' | 'textDecoration'
>

export interface MixedValue<Value> {
  /** The first character's value when the characters differ. */
  value: Value
  mixed: boolean
}

export type TextStyleSummary = { [Field in keyof TextStyle]: MixedValue<TextStyle[Field]> }

/**
 * The summary and the style change share this comparison, so they agree on what counts as equal.
 */
export const sameValue = valuesEqual

export function summarizeValues<Value>(
  values: readonly Value[],
  fallback: Value,
): MixedValue<Value> {
  // An empty list yields the fallback, unmixed.
  const value = values[0] ?? fallback
  return { value, mixed: values.some((other) => !sameValue(other, value)) }
}

export function textStyleSummary(node: SceneNode, range: TextRange): TextStyleSummary {
  const styles: Partial<TextStyle>[] = stylesInRange(node, range)
  const nodeStyle: TextStyle = node
  // The node's value is filled in before comparing, so a run that repeats it doesn't count as a
  // difference. Sizes 40, 10, 10 give value 40 and `mixed`.
  const summarize = <Field extends keyof TextStyle>(field: Field) =>
    summarizeValues<TextStyle[Field]>(
      styles.map((style) => style[field] ?? nodeStyle[field]),
      nodeStyle[field],
    )
  return {
    fontFamily: summarize('fontFamily'),
    fontSize: summarize('fontSize'),
    fontWeight: summarize('fontWeight'),
    italic: summarize('italic'),
    fills: summarize('fills'),
    textDecoration: summarize('textDecoration'),
  }
}

/** The distinct solid fills that can be seen in the range, in order of appearance. */
export function rangeSolidFills(node: SceneNode, range: TextRange): FillPaint[] {
  // Only the first of several equal fills stays. A text without characters gives an empty list,
  // not the node's fills.
  return stylesInRange(node, range)
    .flatMap((style) => style.fills ?? node.fills)
    .filter(({ type, visible, opacity }) => type === 'SOLID' && visible && opacity > 0)
    .filter((fill, index, fills) => fills.findIndex((other) => sameValue(other, fill)) === index)
}

/** Whether every character has the value. */
export function isUniformly<Value>(summary: MixedValue<Value>, value: Value): boolean {
  // Strict equality suits primitives such as `italic`; objects would have to be the same
  // reference.
  return !summary.mixed && summary.value === value
}

function stylesInRange({ text, styleRuns }: SceneNode, range: TextRange): RunStyle[] {
  return selectedCharacterIndices(text, range).map((offset) => styleAtOffset(styleRuns, offset))
}
