import type { LayerFont } from '../../contract/font-manifest'
import { styleNameForWeight, weightFromStyleName } from '../../engine/document/text/font-style-name'
import type { FaceData } from '../../engine/fonts/face'
import { probeFontFile } from '../../engine/fonts/font-file-probe'
import type { LocalFontData } from '../../engine/fonts/machine-fonts'
import { isValidLocalFamilyName, localFontId } from './local-font-id'

/** A face as `queryLocalFonts` lists it. */
export type MachineFace = Omit<LocalFontData, 'style'>

/** One weight that a font file can render. */
export interface LocalFace {
  /** The file's position in the machine's list. */
  index: number
  url: string
  weight: number
  italic: boolean
  style: string
}

const STANDARD_WEIGHTS = [100, 200, 300, 400, 500, 600, 700, 800, 900]

/** The installed families by name. Their weights are unknown until their files are read. */
export function buildLocalFamilyEntries(faces: readonly MachineFace[]): LayerFont[] {
  const names = new Set(faces.map(({ family }) => family.trim()).filter(isValidLocalFamilyName))
  return [...names]
    .sort((a, b) => a.localeCompare(b))
    .map((name) => ({
      id: localFontId(name),
      family: localFontId(name),
      display_name: name,
      fallback: 'sans-serif',
      license: 'local-user-font',
      weights: [],
      sources: [],
    }))
}

/** The weights that a face's own font can render. */
export function facesInFile(face: MachineFace, index: number, data: FaceData): LocalFace[] {
  const { supported, italic, weightAxis, actualWeight } = probeFontFile(data)
  if (!supported || italic === null) return []
  const ownWeights = actualWeight === null ? [] : [actualWeight]
  const weights = weightAxis
    ? STANDARD_WEIGHTS.filter((weight) => weight >= weightAxis.min && weight <= weightAxis.max)
    : ownWeights
  const url = `local-font-face:${encodeURIComponent(face.postscriptName || face.fullName)}:${index}`
  return weights.map((weight) => {
    return { index, url, weight, italic, style: styleNameForWeight(weight, italic) }
  })
}

/** Keeps, for each style name, the first of the faces that are nearest to the name's weight. */
export function onePerStyle(faces: readonly LocalFace[]): LocalFace[] {
  const deviation = ({ weight, style }: LocalFace) => Math.abs(weight - weightFromStyleName(style))
  const best = new Map<string, LocalFace>()
  for (const face of faces) {
    const rival = best.get(face.style)
    if (!rival || deviation(face) < deviation(rival)) best.set(face.style, face)
  }
  return faces.filter((face) => best.get(face.style) === face)
}
