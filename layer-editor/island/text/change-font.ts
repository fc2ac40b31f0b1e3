import { valuesEqual } from '../../../engine/document/records/plain-data'
import {
  type FamilyWeightInfo,
  isBoldWeight,
  type ResolvedFace,
  resolveFace,
} from '../../fonts/family-weights'
import {
  isUniformly,
  type TextStyle,
  type TextStyleSummary,
} from '../../text-style/text-style-summary'
import { canEditSelection } from '../gates'
import type { FontField, Island } from '../island'
import { showNotice } from '../notice'
import { selectedNode } from '../selection'
import { applyTextStyle } from './apply-text-style'
import { fontState } from './font-lists'
import { ensureFaceLoaded, resolveFamilyInfo } from './load-face'
import { textSelectionInfo } from './text-selection-info'

/** A choice in the font controls. Its face may have to load before the text can change. */
interface FontChoice {
  /** A later choice of the same field supersedes this one. */
  field: FontField
  label: string
  /** The family that was chosen; the text's own if absent. */
  info?: FamilyWeightInfo
  faceFor(info: FamilyWeightInfo, summary: TextStyleSummary): ResolvedFace
  changeFor(face: ResolvedFace, summary: TextStyleSummary): Partial<TextStyle>
}

export async function selectFontFamily(island: Island, family: string): Promise<void> {
  if (!textSelectionInfo(island)) return
  const isCurrent = styleChangeGuard(island, 'fontFamily')
  const info = await resolveFamilyInfo(island, family, isCurrent)
  if (!info) return
  const choice: FontChoice = {
    field: 'fontFamily',
    label: '修改字体',
    info,
    faceFor: (_, summary) => resolveFace(info, summary.fontWeight.value, isItalic(summary)),
    changeFor: (face, summary) => ({
      fontFamily: family,
      ...(!isUniformly(summary.fontWeight, face.weight) && { fontWeight: face.weight }),
      ...(!isUniformly(summary.italic, face.italic) && { italic: face.italic }),
    }),
  }
  await applyOnceLoaded(island, choice, isCurrent)
}

export async function changeFontWeight(
  island: Island,
  weight: number,
  label = '修改字重',
): Promise<void> {
  await applyOnceLoaded(island, {
    field: 'fontWeight',
    label,
    faceFor: (info, summary) => resolveFace(info, weight, isItalic(summary)),
    changeFor: (face) => ({ fontWeight: face.weight }),
  })
}

export async function toggleBold(island: Island): Promise<void> {
  const weight = textSelectionInfo(island)?.summary.fontWeight
  const options = fontState(island)?.currentWeightOptions
  if (!weight || !options?.canToggleBold) return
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
  await applyOnceLoaded(island, {
    field: 'italic',
    label: '斜体',
    faceFor: (info, { fontWeight }) => resolveFace(info, fontWeight.value, italic),
    changeFor: (face) => ({ italic: face.italic, fontWeight: face.weight }),
  })
}

/**
 * Returns a check that holds until a newer choice of the same field, or until other characters are
 * selected. Other changes of the text's style don't end it.
 */
export function styleChangeGuard(island: Island, field: FontField): () => boolean {
  const token = Symbol(field)
  island.styleChangeTokens.set(field, token)
  const { localFontEpoch } = island
  const { graph } = island.editor
  const describeTarget = () => {
    const node = selectedNode(island)
    const info = textSelectionInfo(island, node)
    return JSON.stringify([node?.id, info?.wholeText || [node?.text, info?.range]])
  }
  const target = describeTarget()
  return () =>
    !island.disposed &&
    island.styleChangeTokens.get(field) === token &&
    island.localFontEpoch === localFontEpoch &&
    island.editor.graph === graph &&
    canEditSelection(island) &&
    describeTarget() === target
}

async function applyOnceLoaded(
  island: Island,
  { field, label, info: chosenInfo, faceFor, changeFor }: FontChoice,
  isCurrent = styleChangeGuard(island, field),
): Promise<void> {
  let loadedFace: ResolvedFace | null = null
  while (isCurrent()) {
    const node = selectedNode(island)
    const summary = textSelectionInfo(island, node)?.summary
    const info = chosenInfo ?? fontState(island)?.currentFamilyInfo
    if (!node || !summary || !info) return
    const face = faceFor(info, summary)
    if (valuesEqual(face, loadedFace)) {
      showNotice(island, '')
      return applyTextStyle(island, changeFor(face, summary), label)
    }
    if (!(await ensureFaceLoaded(island, node, info, face, isCurrent))) return
    // Another change may have been made meanwhile, and then another face is needed.
    loadedFace = face
  }
}

function isItalic(summary: TextStyleSummary): boolean {
  return isUniformly(summary.italic, true)
}
