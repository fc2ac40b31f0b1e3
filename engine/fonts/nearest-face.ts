import { parseFontStyleName } from '../document/text/font-style-name'
import type { FaceData } from './face'
import { clampToAxis, probeFontFile } from './font-file-probe'

/** Larger than any weight difference, so that the right slant always wins. */
const SLANT_MISMATCH_PENALTY = 10_000

/** Picks the face closest to the style in slant, then in weight. The earlier face wins a tie. */
export function nearestFace<Face extends { style: string; data: FaceData }>(
  faces: readonly Face[],
  style: string,
): Face | null {
  const target = parseFontStyleName(style)
  let nearest: Face | null = null
  let lowestScore = Number.POSITIVE_INFINITY
  for (const face of faces) {
    const { weightAxis, actualWeight, italic } = probeFontFile(face.data)
    const named = parseFontStyleName(face.style)
    const weight = weightAxis
      ? clampToAxis(target.weight, weightAxis)
      : (actualWeight ?? named.weight)
    const slantPenalty = (italic ?? named.italic) === target.italic ? 0 : SLANT_MISMATCH_PENALTY
    const score = Math.abs(target.weight - weight) + slantPenalty
    if (score < lowestScore) {
      nearest = face
      lowestScore = score
    }
  }
  return nearest
}
