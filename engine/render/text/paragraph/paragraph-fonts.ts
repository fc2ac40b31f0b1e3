/*
 * Turns a character style into the families, weight and variation axes that the shaper is asked
 * for. The font manager expands the family, the default family and the fallbacks into render
 * families, whose loaded files are then probed for their weights. Equal family lists share one
 * array while a bounded module-level map holds them, so callers must not modify the result.
 */
import {
  type CharacterStyle,
  defaultFontFamily,
  type FontVariation,
} from '../../../document/records/text-style'
import { clampToAxis, probeFontFile } from '../../../fonts/font-file-probe'
import { fontManager } from '../../../fonts/font-manager'
import { fontKeyOf } from '../../../fonts/node-fonts'

/** What the shaper is asked for in one character style. */
interface ParagraphFont {
  families: string[]
  weight: number
  variations: FontVariation[]
}

const WEIGHT_AXIS = 'wght'
const MAX_FAMILY_LISTS = 256

const familyLists = new Map<string, string[]>()

/** The faces to try for each character: the family, the default family, then the fallbacks. */
export function paragraphFamilies(
  family: string,
  style: string,
  arabicFallbacks: readonly string[],
  cjkFallbacks: readonly string[],
): string[] {
  const names = [family, defaultFontFamily, ...arabicFallbacks, ...cjkFallbacks]
  return intern([...new Set(names.flatMap((name) => fontManager.renderFamilies(name, style)))])
}

export function paragraphFont(style: CharacterStyle): ParagraphFont {
  const [family, styleName] = fontKeyOf(style)
  const families = paragraphFamilies(
    family,
    styleName,
    fontManager.getArabicFallbackFamilies(),
    fontManager.getCJKFallbackFamilies(),
  )
  const faces = families
    .flatMap((name) => fontManager.loadedDataForFamily(name, styleName))
    .map(probeFontFile)
  // `filter` makes a new array, so the push below leaves the style's own list alone. A `wght`
  // entry in the style is dropped, because `fontWeight` decides that axis.
  const variations = style.fontVariations.filter(({ axis }) => axis !== WEIGHT_AXIS)
  if (!Number.isFinite(style.fontWeight)) return { families, weight: style.fontWeight, variations }

  const axis = faces.find((face) => face.weightAxis)?.weightAxis
  const axisWeight = axis ? clampToAxis(style.fontWeight, axis) : style.fontWeight
  if (axis) variations.push({ axis: WEIGHT_AXIS, value: axisWeight })
  // A face of unknown weight adds nothing. For a request of 700 with static faces of 400 and 700,
  // the minimum below is 400.
  const faceWeights = faces.flatMap(({ weightAxis, actualWeight }) =>
    weightAxis ? clampToAxis(axisWeight, weightAxis) : (actualWeight ?? []),
  )
  // The library would synthesize bold for any face that is lighter than the request.
  return { families, weight: Math.min(style.fontWeight, ...faceWeights), variations }
}

function intern(families: string[]): string[] {
  const key = families.join('\0')
  const known = familyLists.get(key)
  if (known) return known
  familyLists.set(key, families)
  // A Map iterates in insertion order and a hit doesn't reorder it, so the list added first goes.
  const [oldest] = familyLists.keys()
  if (oldest !== undefined && familyLists.size > MAX_FAMILY_LISTS) familyLists.delete(oldest)
  return families
}
