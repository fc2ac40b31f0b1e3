/*
 * Lists the font faces and resolves each to a file in an installed font package. This happens
 * once, while the module loads, so a missing package or file stops the import and not a later
 * request.
 */
import { createRequire } from 'node:module'

export type FontFamily = 'Noto Sans SC' | 'Noto Serif SC' | 'Inter'

export interface FontFace {
  family: FontFamily
  weight: number
  italic: boolean
  file: string
}

/**
 * ES modules have no `require` of their own. It must be defined above `FONT_FACES`, whose entries
 * resolve files at load time.
 */
const require = createRequire(import.meta.url)

/**
 * A weight used below needs a name here, or its file path would contain "undefined" and fail to
 * resolve.
 */
const WEIGHT_NAMES: Record<number, string> = {
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'SemiBold',
  700: 'Bold',
  900: 'Black',
}

function upright(family: FontFamily, packageName: string, weights: number[]): FontFace[] {
  return weights.map((weight) => face(family, packageName, weight, false))
}

/**
 * For Inter, 400 and italic, the style is "400Regular_Italic" and the file name
 * "Inter_400Regular_Italic.ttf". Spaces leave the family name, so Noto Sans SC files start with
 * "NotoSansSC_".
 */
function face(family: FontFamily, packageName: string, weight: number, italic: boolean): FontFace {
  const style = `${weight}${WEIGHT_NAMES[weight]}${italic ? '_Italic' : ''}`
  const name = `${family.replaceAll(' ', '')}_${style}.ttf`
  return {
    family,
    weight,
    italic,
    file: require.resolve(`@expo-google-fonts/${packageName}/${style}/${name}`),
  }
}

/** The faces used to render images, which are also offered to the layer editor. */
export const FONT_FACES: readonly FontFace[] = [
  ...upright('Noto Sans SC', 'noto-sans-sc', [300, 400, 500, 700, 900]),
  ...upright('Noto Serif SC', 'noto-serif-sc', [400, 500, 600, 700, 900]),
  ...upright('Inter', 'inter', [400, 500, 600, 700]),
  face('Inter', 'inter', 400, true),
  face('Inter', 'inter', 700, true),
]

/**
 * Takes the first match, so Inter 400 gives the upright face, which is listed before the italic
 * one. No nearby weight is substituted: Inter 900 throws.
 */
export function fontFace(family: FontFamily, weight: number): FontFace {
  const found = FONT_FACES.find((face) => face.family === family && face.weight === weight)
  if (!found) throw new Error(`There is no face of ${family} in weight ${weight}.`)
  return found
}
