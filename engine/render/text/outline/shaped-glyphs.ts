import type { GlyphRun, Typeface } from 'canvaskit-wasm'
import type { Point } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import type { CharacterStyle } from '../../../document/records/text-style'
import type { FaceData } from '../../../fonts/face'
import { probeFontFile } from '../../../fonts/font-file-probe'
import { fontManager } from '../../../fonts/font-manager'
import { fontKeyOf, resolveCharacterStyle } from '../../../fonts/node-fonts'
import { glyphOutline, parseFace } from '../../../fonts/parsed-face'
import { deleteAfter } from '../../library/deletion'
import {
  AS_DRAWN,
  buildParagraph,
  type ParagraphContext,
  paragraphOrigin,
} from '../paragraph/build-paragraph'
import { paragraphFont } from '../paragraph/paragraph-fonts'
import {
  characterAt,
  createOffsetConverter,
  glyphRunsOf,
  withShapedLines,
} from '../paragraph/shaped-lines'
import { pieceAt, textPieces } from '../paragraph/text-pieces'
import type { PlacedGlyph } from './placed-glyph'

/** The shear by which the library slants an upright face when italic is requested. */
const SYNTHETIC_ITALIC_SKEW = -0.25

/**
 * The outlines of the glyphs that the node's paragraph draws, with its faces, kerning, ligatures and
 * line breaks. Null when one of the faces cannot be parsed.
 */
export function shapedGlyphs(context: ParagraphContext, node: SceneNode): PlacedGlyph[] | null {
  const pieces = textPieces(node)
  const text = pieces.map((piece) => piece.text).join('')
  const toUtf16 = createOffsetConverter(text)
  return deleteAfter(buildParagraph(context, node, undefined, AS_DRAWN), (paragraph) =>
    withShapedLines(paragraph, (lines) => {
      const origin = paragraphOrigin(node, paragraph)
      const runs = glyphRunsOf(lines).map((run) => {
        const offset = toUtf16(run.offsets[0] ?? 0)
        const style = resolveCharacterStyle(node, pieceAt(pieces, offset)?.style)
        const face = findFace(context, run.typeface, style, characterAt(text, offset))
        return face && outlineRun(run, face, style, origin)
      })
      return runs.every((run) => run !== null) ? runs.flat() : null
    }),
  )
}

/**
 * Finds the font file behind a run's typeface. Comparing identity fails, since the library clones a
 * typeface to apply variations. So this takes the first listed face, as the shaper did, that has
 * the same name and maps the run's character to the same glyph.
 */
function findFace(
  { fontProvider }: ParagraphContext,
  typeface: Typeface,
  style: CharacterStyle,
  character: string,
): FaceData | null {
  const signatureOf = (face: Typeface) =>
    `${face.getFamilyName()}|${character && face.getGlyphIDs(character).join()}`
  const signature = signatureOf(typeface)
  const alias = paragraphFont(style).families.find((family) => {
    const candidate = fontProvider?.matchFamilyStyle(family, {})
    return candidate && deleteAfter(candidate, signatureOf) === signature
  })
  const [, styleName] = fontKeyOf(style)
  return (alias && fontManager.loadedDataForFamily(alias, styleName)[0]) || null
}

function outlineRun(
  run: GlyphRun,
  data: FaceData,
  style: CharacterStyle,
  origin: Point,
): PlacedGlyph[] | null {
  const face = parseFace(data)
  if (!face) return null
  const skew = style.italic && !probeFontFile(data).italic ? SYNTHETIC_ITALIC_SKEW : 0
  const variation = Object.fromEntries(
    paragraphFont(style).variations.map(({ axis, value }) => [axis, value]),
  )
  const glyphs = Array.from(run.glyphs, (glyphId, index) => {
    const [x = 0, y = 0] = run.positions.subarray(2 * index)
    const commands = glyphOutline(face, glyphId, run.size, variation)
    return commands && { commands, x: origin.x + x, y: origin.y + y, skew }
  })
  return glyphs.every((glyph) => glyph !== null) ? glyphs : null
}
