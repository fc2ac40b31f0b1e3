/*
 * Finds the name by which a PSD can refer to the face for a family, weight and slant, and decides
 * whether bold or italic must be imitated. The file's bytes come from the font manager, its names
 * from the parser, and the nearest named instance takes precedence over the file's own name.
 */
import { defaultFontWeight } from '../../../../engine/document/records/text-style'
import { styleNameForWeight } from '../../../../engine/document/text/font-style-name'
import { fontManager } from '../../../../engine/fonts/font-manager'
import { type FontInstance, parseFontNames } from './parse-font-names'

export const MIN_BOLD_WEIGHT = 600

/** The first match wins, so "ExtraBold" comes before "Bold". */
const WEIGHT_KEYWORDS: readonly (readonly [RegExp, number])[] = [
  [/(extra|ultra)[- ]?black/i, 950],
  [/black|heavy/i, 900],
  [/(extra|ultra)[- ]?bold/i, 800],
  [/(semi|demi)[- ]?bold/i, 600],
  [/bold/i, 700],
  [/medium/i, 500],
  [/regular|normal|roman|book/i, 400],
  [/(extra|ultra)[- ]?light/i, 200],
  [/demi[- ]?light/i, 350],
  [/light/i, 300],
  [/thin|hairline/i, 100],
]

interface PsdFontFace {
  /** The PostScript name, by which a PSD refers to a font. */
  name: string
  fauxBold: boolean
  fauxItalic: boolean
}

/** Names the face that draws this style. Null when its file is unavailable or has no name. */
export async function psdFontFaceName(
  family: string,
  weight: number,
  italic: boolean,
): Promise<PsdFontFace | null> {
  const style = styleNameForWeight(weight, italic)
  const bytes = fontManager.loadedData(family, style) ?? (await fontManager.loadFont(family, style))
  const naming = bytes && parseFontNames(bytes)
  if (!naming) return null
  const instance = nearestInstance(naming.instances, weight)
  const name = instance?.postScriptName ?? naming.postScriptName
  if (!name) return null
  // Both names are searched, since the slant or weight may appear in only one of them.
  const label = `${name} ${instance?.subfamilyName ?? naming.subfamilyName ?? ''}`
  const faceWeight =
    instance?.weight ?? naming.weight ?? weightFromKeywords(label) ?? defaultFontWeight
  // Faux bold needs a weight axis: at weight 700, a nearest instance of 500 gets it, but at weight
  // 600, one of 700 doesn't.
  return {
    name,
    fauxBold: naming.variableWeight && weight >= MIN_BOLD_WEIGHT && faceWeight < MIN_BOLD_WEIGHT,
    fauxItalic: italic && !/italic|oblique/i.test(label),
  }
}

/** The heavier instance wins a tie. */
function nearestInstance(
  instances: readonly FontInstance[],
  weight: number,
): FontInstance | undefined {
  // For weight 600, instances of 500 and 700 are equally near, so 700 is sorted first. An empty
  // list gives undefined.
  const distance = (instance: FontInstance) => Math.abs(instance.weight - weight)
  return instances.toSorted((a, b) => distance(a) - distance(b) || b.weight - a.weight)[0]
}

/**
 * Undefined if no keyword matches, which lets the caller go on to the default weight.
 */
export function weightFromKeywords(text: string): number | undefined {
  return WEIGHT_KEYWORDS.find(([pattern]) => pattern.test(text))?.[1]
}
