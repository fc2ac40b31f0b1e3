/*
 * Toggles bold, italic or a decoration over a range of a text's style runs. Each exported function
 * describes its field to one shared routine, which looks for a character without the style and
 * then sets or clears the field over the whole range. The caller gets the resulting runs together
 * with the value switched to; nothing here writes to the node.
 */
import type { CharacterStyle, StyleRun, TextDecoration } from '../records/text-style'
import { applyStyleToRange, removeStyleFromRange, styleAtOffset } from './style-runs'

export const REGULAR_WEIGHT = 400
export const BOLD_WEIGHT = 700

/**
 * `nodeValue` applies wherever a run doesn't set the field. `isOn` is separate from `on` because
 * more than one value can count as on.
 */
interface Toggle<Field extends keyof CharacterStyle> {
  field: Field
  nodeValue: CharacterStyle[Field]
  on: CharacterStyle[Field]
  off: CharacterStyle[Field]
  isOn(value: CharacterStyle[Field]): boolean
}

/** Switches the style off when the whole range has it, and on otherwise. */
function toggleInRuns<Field extends keyof CharacterStyle>(
  runs: readonly StyleRun[],
  start: number,
  end: number,
  textLength: number,
  { field, nodeValue, on, off, isOn }: Toggle<Field>,
): [StyleRun[], CharacterStyle[Field]] {
  const apply = (value: CharacterStyle[Field]) =>
    applyStyleToRange(runs, start, end, { [field]: value }, textLength)
  // One character without the style is enough to switch it on for the whole range. An empty range
  // skips the loop, so it counts as having the style and yields `off`.
  for (let offset = start; offset < end; offset++) {
    const style: Partial<Pick<CharacterStyle, Field>> = styleAtOffset(runs, offset)
    if (!isOn(style[field] ?? nodeValue)) return [apply(on), on]
  }
  // If the node itself has the style, removing the run's field would not switch it off.
  return [
    isOn(nodeValue) ? apply(off) : removeStyleFromRange(runs, start, end, [field], textLength),
    off,
  ]
}

export function toggleBoldInRuns(
  runs: readonly StyleRun[],
  start: number,
  end: number,
  nodeWeight: number,
  textLength: number,
): { runs: StyleRun[]; newWeight: number } {
  const [toggled, newWeight] = toggleInRuns(runs, start, end, textLength, {
    field: 'fontWeight',
    nodeValue: nodeWeight,
    on: BOLD_WEIGHT,
    off: REGULAR_WEIGHT,
    // Heavier weights are bold too. In a node of weight 400, a range at 900 loses its weight
    // field, while a range mixing 400 and 700 becomes 700 throughout.
    isOn: (weight) => weight >= BOLD_WEIGHT,
  })
  return { runs: toggled, newWeight }
}

export function toggleItalicInRuns(
  runs: readonly StyleRun[],
  start: number,
  end: number,
  nodeItalic: boolean,
  textLength: number,
): { runs: StyleRun[]; newItalic: boolean } {
  const [toggled, newItalic] = toggleInRuns(runs, start, end, textLength, {
    field: 'italic',
    nodeValue: nodeItalic,
    on: true,
    off: false,
    isOn: (italic) => italic,
  })
  return { runs: toggled, newItalic }
}

export function toggleDecorationInRuns(
  runs: readonly StyleRun[],
  start: number,
  end: number,
  decoration: TextDecoration,
  nodeDecoration: TextDecoration,
  textLength: number,
): { runs: StyleRun[]; newDeco: TextDecoration } {
  const [toggled, newDeco] = toggleInRuns(runs, start, end, textLength, {
    field: 'textDecoration',
    nodeValue: nodeDecoration,
    on: decoration,
    off: 'NONE',
    // Another decoration counts as off, so toggling replaces it instead of clearing it: the field
    // holds one value at a time.
    isOn: (value) => value === decoration,
  })
  return { runs: toggled, newDeco }
}
