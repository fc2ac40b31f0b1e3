/*
 * Derives what the font controls show from a style summary, the font manifest and the status of
 * local fonts. The family determines the weights on offer and the weight to display, and the hint
 * depends on both. No state is kept between calls.
 */
import type { FontManifest } from '../../contract/font-manifest'
import {
  type FamilyWeightInfo,
  familyWeightInfo,
  resolveFace,
  type WeightOptions,
  weightOptionsFor,
} from '../fonts/family-weights'
import { isLocalFontId } from '../fonts/local-font-id'
import { isUniformly, type TextStyleSummary } from './text-style-summary'

/** What the font controls show for a text range. */
export interface FontState {
  /** Null when the range mixes families. */
  currentFamilyInfo: FamilyWeightInfo | null
  /**
   * Null whenever `currentFamilyInfo` is, which leaves `weightChoices` empty.
   */
  currentWeightOptions: WeightOptions | null
  weightChoices: number[]
  /** Null when the range mixes weights. */
  displayedWeight: number | null
  /**
   * Empty when there is nothing to tell.
   */
  fontHint: string
}

interface LocalFontStatus {
  localFontsEnabled: boolean
  resolvingLocalFamily: string
}

export function describeFontState(
  summary: TextStyleSummary,
  families: FontManifest,
  localFonts: LocalFontStatus,
): FontState {
  const { fontFamily, italic } = summary
  const info = fontFamily.mixed ? null : familyWeightInfo(families, fontFamily.value)
  // A range that mixes italic and upright text gets the options for upright.
  const currentWeightOptions = info && weightOptionsFor(info, isUniformly(italic, true))
  const weightChoices = currentWeightOptions?.weights ?? []
  const displayedWeight = weightToDisplay(summary, info)
  return {
    currentFamilyInfo: info,
    currentWeightOptions,
    weightChoices,
    displayedWeight,
    fontHint: fontHint(summary, weightChoices, displayedWeight, localFonts),
  }
}

/**
 * The comparisons run from heavy to light, so 450 passes the first two and gets the neutral label.
 */
export function weightOptionLabel(weight: number): string {
  if (weight >= 700) return `粗体 ${weight}`
  if (weight >= 500) return `中等 ${weight}`
  if (weight > 400) return `字重 ${weight}`
  return weight === 400 ? `常规 ${weight}` : `细体 ${weight}`
}

function weightToDisplay(
  { fontWeight, italic }: TextStyleSummary,
  info: FamilyWeightInfo | null,
): number | null {
  if (fontWeight.mixed) return null
  // A local font shows the stored weight even if it lacks that face. Other families show the face
  // that resolves: with 400 and 700 on offer, 500 shows as 400.
  if (!info || isLocalFontId(info.family)) return fontWeight.value
  return resolveFace(info, fontWeight.value, italic.value).weight
}

function fontHint(
  { fontFamily, fontWeight }: TextStyleSummary,
  weightChoices: number[],
  displayedWeight: number | null,
  { localFontsEnabled, resolvingLocalFamily }: LocalFontStatus,
): string {
  // The order sets the priority: a pending lookup hides all other hints, and a disabled local font
  // is reported before a missing one.
  if (resolvingLocalFamily) return '正在读取本地字体的可用字重…'
  if (fontFamily.mixed) return ''
  if (isLocalFontId(fontFamily.value)) {
    if (!localFontsEnabled) return '本地字体未启用，当前使用替代字体预览。'
    if (weightChoices.length === 0) return '此本地字体暂不可用，当前使用替代字体预览。'
    if (!fontWeight.mixed && !weightChoices.includes(fontWeight.value)) {
      return `原字重 ${fontWeight.value} 已保留，可在下方选择已验证的可用字重。`
    }
  }
  // Local fonts that reach this line end here, because their displayed weight equals the stored
  // one unless it is mixed.
  if (fontWeight.mixed || displayedWeight === fontWeight.value) return ''
  return `当前字体按字重 ${displayedWeight} 显示，原字重 ${fontWeight.value} 已保留。`
}
