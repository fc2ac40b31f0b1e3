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
import type { Island } from '../island'
import { showNotice } from '../notice'
import { selectedNode } from '../selection'
import { applyTextStyle } from './apply-text-style'
import { fontState } from './font-lists'
import { ensureFaceLoaded, resolveFamilyInfo } from './load-face'
import { textSelectionInfo } from './text-selection-info'

interface FaceChange {
  info: FamilyWeightInfo
  face: ResolvedFace
  change: Partial<TextStyle>
  label: string
}

export async function selectFontFamily(island: Island, family: string): Promise<void> {
  const summary = textSelectionInfo(island)?.summary
  if (!summary) return
  const isCurrent = styleChangeGuard(island)
  const info = await resolveFamilyInfo(island, family, isCurrent)
  if (!info || !isCurrent()) return
  const face = resolveFace(info, summary.fontWeight.value, isItalic(summary))
  const change: Partial<TextStyle> = { fontFamily: family }
  if (!isUniformly(summary.fontWeight, face.weight)) change.fontWeight = face.weight
  if (!isUniformly(summary.italic, face.italic)) change.italic = face.italic
  await loadAndApply(island, { info, face, change, label: '修改字体' }, isCurrent)
}

export async function changeFontWeight(
  island: Island,
  weight: number,
  label = '修改字重',
): Promise<void> {
  const summary = textSelectionInfo(island)?.summary
  const info = fontState(island)?.currentFamilyInfo
  if (!summary || !info) return
  const face = resolveFace(info, weight, isItalic(summary))
  await loadAndApply(island, { info, face, change: { fontWeight: face.weight }, label })
}

export async function toggleBold(island: Island): Promise<void> {
  const weight = textSelectionInfo(island)?.summary.fontWeight
  const options = fontState(island)?.currentWeightOptions
  if (!weight || !options?.canToggleBold) return
  const isBold = !weight.mixed && isBoldWeight(weight.value)
  await changeFontWeight(island, isBold ? options.regularWeight : options.boldWeight, '粗体')
}

export async function toggleItalic(island: Island): Promise<void> {
  const summary = textSelectionInfo(island)?.summary
  const info = fontState(island)?.currentFamilyInfo
  if (!summary || !info?.canToggleItalic) return
  const face = resolveFace(info, summary.fontWeight.value, !isItalic(summary))
  await loadAndApply(island, {
    info,
    face,
    change: { italic: face.italic, fontWeight: face.weight },
    label: '斜体',
  })
}

/** Returns a check that holds until a newer change starts or the selected text changes. */
export function styleChangeGuard(island: Island): () => boolean {
  const token = ++island.styleChangeToken
  const { graph } = island.editor
  const describeSelection = () => {
    const node = selectedNode(island)
    return JSON.stringify([node?.id, node?.text, textSelectionInfo(island, node)])
  }
  const snapshot = describeSelection()
  return () =>
    !island.disposed &&
    island.styleChangeToken === token &&
    island.editor.graph === graph &&
    canEditSelection(island) &&
    describeSelection() === snapshot
}

async function loadAndApply(
  island: Island,
  { info, face, change, label }: FaceChange,
  isCurrent = styleChangeGuard(island),
): Promise<void> {
  const node = selectedNode(island)
  const isLoaded = node && (await ensureFaceLoaded(island, node, info, face, isCurrent))
  if (!isLoaded || !isCurrent()) return
  showNotice(island, '')
  applyTextStyle(island, change, label)
}

function isItalic(summary: TextStyleSummary): boolean {
  return isUniformly(summary.italic, true)
}
