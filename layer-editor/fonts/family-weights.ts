/*
 * Turns a manifest family into the weights it offers, and maps a requested weight and slant to a
 * face that exists. The family's sources are first split by slant into two ascending weight lists.
 * Choosing a face and listing the weights for a slant both start from that result and settle the
 * slant by the same rule, so the two agree. The bold toggle is worked out from one slant's weights
 * at a time.
 */
import type { FontManifest, LayerFont } from '../../contract/font-manifest'

const REGULAR_WEIGHT = 400
const BOLD_WEIGHT = 700
const MIN_BOLD_WEIGHT = 600

interface BoldToggle {
  canToggleBold: boolean
  regularWeight: number
  boldWeight: number
}

/** The faces that a family offers. Weights are distinct and ascending. */
export interface FamilyWeightInfo extends BoldToggle {
  family: string
  normalWeights: number[]
  italicWeights: number[]
  canToggleItalic: boolean
}

/** The weights of either the upright or the italic faces of a family. */
export interface WeightOptions extends BoldToggle {
  weights: number[]
}

export interface ResolvedFace {
  weight: number
  italic: boolean
}

export function isItalicStyle(style: string): boolean {
  return /italic|oblique/i.test(style)
}

export function isBoldWeight(weight: number): boolean {
  return weight >= MIN_BOLD_WEIGHT
}

export function uniqueSortedWeights(weights: readonly number[]): number[] {
  return [...new Set(weights)].sort((a, b) => a - b)
}

/** The first of the nearest weights; the target itself when there are none. */
export function nearestWeight(weights: readonly number[], target: number): number {
  // The strict comparison keeps the earlier of two equally near weights, so the lighter one wins
  // in an ascending list: 600 against 500 and 700 gives 500.
  return weights.reduce(
    (best, weight) => (Math.abs(weight - target) < Math.abs(best - target) ? weight : best),
    weights[0] ?? target,
  )
}

export function findFamily(manifest: FontManifest, family: string): LayerFont | undefined {
  return manifest.fonts.find((font) => font.family === family)
}

export function familyWeightInfo(manifest: FontManifest, family: string): FamilyWeightInfo | null {
  const font = findFamily(manifest, family)
  if (!font) return null
  const sourceWeights = (italic: boolean) =>
    font.sources.filter(({ style }) => isItalicStyle(style) === italic).map(({ weight }) => weight)
  // Without sources, the declared weights count as upright. A family that has only italic sources
  // keeps this list empty.
  const normalWeights = uniqueSortedWeights(
    font.sources.length > 0 ? sourceWeights(false) : font.weights,
  )
  const italicWeights = uniqueSortedWeights(sourceWeights(true))
  return {
    family,
    normalWeights,
    italicWeights,
    canToggleItalic: normalWeights.length > 0 && italicWeights.length > 0,
    ...boldToggle(normalWeights),
  }
}

/** The family's face that is closest to the requested one. */
export function resolveFace(info: FamilyWeightInfo, weight: number, italic: boolean): ResolvedFace {
  const isItalic = resolvesToItalic(info, italic)
  return {
    weight: nearestWeight(isItalic ? info.italicWeights : info.normalWeights, weight),
    italic: isItalic,
  }
}

export function weightOptionsFor(info: FamilyWeightInfo, italic: boolean): WeightOptions {
  const weights = resolvesToItalic(info, italic) ? info.italicWeights : info.normalWeights
  return { weights, ...boldToggle(weights) }
}

function resolvesToItalic(info: FamilyWeightInfo, italic: boolean): boolean {
  // A family with only italic faces resolves to italic even when upright is asked for. With no
  // faces at all the result is upright.
  return info.italicWeights.length > 0 && (italic || info.normalWeights.length === 0)
}

function boldToggle(weights: readonly number[]): BoldToggle {
  const regular = weights.filter((weight) => !isBoldWeight(weight))
  const bold = weights.filter(isBoldWeight)
  // With only bold weights, the regular weight is the one nearest to 400: 600 and 900 give 600 for
  // both values. An empty list gives 400 for both.
  const regularWeight = nearestWeight(regular.length > 0 ? regular : bold, REGULAR_WEIGHT)
  return {
    canToggleBold: regular.length > 0 && bold.length > 0,
    regularWeight,
    boldWeight: bold.length > 0 ? nearestWeight(bold, BOLD_WEIGHT) : regularWeight,
  }
}
