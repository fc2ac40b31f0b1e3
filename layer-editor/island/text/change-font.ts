/*
 * Changes the family, weight or slant of the selected text. The commands hand `applyFontChoice`
 * two callbacks: `faceFor` picks a face of the family, and `changeFor` turns that face into a
 * style change. What gets written is therefore the weight and slant of the face found, which may
 * differ from those asked for.
 */
import { isBoldWeight, resolveFace } from '../../fonts/family-weights'
import {
  isUniformly,
  type MixedValue,
  type TextStyleSummary,
} from '../../text-style/text-style-summary'
import type { Island } from '../island'
import { applyFontChoice } from './apply-font-choice'
import { fontState } from './font-lists'
import { textSelectionInfo } from './text-selection-info'

export async function selectFontFamily(island: Island, family: string): Promise<void> {
  const before = textSelectionInfo(island)?.summary
  // Characters that got a weight or slant of their own while the font loaded keep it.
  const mustSet = <Value>(now: MixedValue<Value>, value: Value, wasMixed = false) =>
    now.mixed ? wasMixed : now.value !== value
  // Text of weight 700 that moves to a family where the face found has 400 also gets `fontWeight:
  // 400`; with a 700 face, the weight is left out. A mix that was there from the start is set to
  // the face's weight.
  await applyFontChoice(island, {
    field: 'fontFamily',
    label: '修改字体',
    family,
    faceFor: (info, summary) => resolveFace(info, summary.fontWeight.value, isItalic(summary)),
    changeFor: (face, summary) => ({
      fontFamily: family,
      ...(mustSet(summary.fontWeight, face.weight, before?.fontWeight.mixed) && {
        fontWeight: face.weight,
      }),
      ...(mustSet(summary.italic, face.italic, before?.italic.mixed) && { italic: face.italic }),
    }),
  })
}

export async function changeFontWeight(
  island: Island,
  weight: number,
  label = '修改字重',
): Promise<void> {
  await applyFontChoice(island, {
    field: 'fontWeight',
    label,
    // For the choice of a face, mixed slants count as upright. They stay mixed, as only the weight
    // is written.
    faceFor: (info, summary) => resolveFace(info, weight, isItalic(summary)),
    changeFor: (face) => ({ fontWeight: face.weight }),
  })
}

export async function toggleBold(island: Island): Promise<void> {
  const weight = textSelectionInfo(island)?.summary.fontWeight
  const options = fontState(island)?.currentWeightOptions
  if (!weight || !options?.canToggleBold) return
  // Mixed weights count as not bold, so the first toggle makes the whole selection bold.
  const isBold = !weight.mixed && isBoldWeight(weight.value)
  await changeFontWeight(island, isBold ? options.regularWeight : options.boldWeight, '粗体')
}

/** Whether the family has italic faces, or the text is slanted without one, as by a shortcut. */
export function canToggleItalic(island: Island): boolean {
  const italic = textSelectionInfo(island)?.summary.italic
  const info = fontState(island)?.currentFamilyInfo
  if (!italic || !info) return false
  const isSlanted = italic.mixed || italic.value
  return info.canToggleItalic || (isSlanted && info.normalWeights.length > 0)
}

export async function toggleItalic(island: Island): Promise<void> {
  const summary = textSelectionInfo(island)?.summary
  if (!summary || !canToggleItalic(island)) return
  const italic = !isItalic(summary)
  await applyFontChoice(island, {
    field: 'italic',
    label: '斜体',
    faceFor: (info, { fontWeight }) => resolveFace(info, fontWeight.value, italic),
    // The face found for the new slant may have another weight, so both are written together.
    changeFor: (face) => ({ italic: face.italic, fontWeight: face.weight }),
  })
}

function isItalic(summary: TextStyleSummary): boolean {
  return isUniformly(summary.italic, true)
}
