/*
 * Collects the font records of a document's text nodes and their style runs, resolves each through
 * the manifest to a face it offers, and requests these faces in parallel. A record holds a family,
 * weight and slant, while `loadFont` takes a style name, so the weight is resolved first and then
 * turned into a name.
 */
import type { FontManifest } from '../../contract/font-manifest'
import type { LayerDocumentBody, LayerTextFont } from '../../contract/layer-document'
import { defaultFontWeight } from '../../engine/document/records/text-style'
import { styleNameForWeight } from '../../engine/document/text/font-style-name'
import { type FontKey, faceKey } from '../../engine/fonts/face'
import { familyWeightInfo, resolveFace } from './family-weights'

/** The font manager's `loadFont`: resolves with the face's bytes, or null. */
export type LoadFont = (
  family: string,
  style: string,
  characters: string,
) => Promise<Uint8Array | null>

export function documentFontRecords(body: LayerDocumentBody): LayerTextFont[] {
  return body.nodes
    .filter((node) => node.type === 'text')
    .flatMap((node) => [node, ...(node.style_runs ?? [])])
    .flatMap(({ font }) => font ?? [])
}

/** Loads every manifest face that the document uses. Never rejects. */
export async function preloadDocumentFonts(
  manifest: FontManifest,
  body: LayerDocumentBody,
  loadFont: LoadFont,
): Promise<void> {
  // Keyed by the resolved face, so that records which end up at the same face load it once.
  const faces = new Map<string, FontKey>()
  for (const font of documentFontRecords(body)) {
    const info = font.family ? familyWeightInfo(manifest, font.family) : null
    // A record without a family, or with one that the manifest lacks, is skipped.
    if (!info) continue
    const face = resolveFace(info, font.weight ?? defaultFontWeight, font.italic === true)
    const style = styleNameForWeight(face.weight, face.italic)
    faces.set(faceKey(info.family, style), [info.family, style])
  }
  await Promise.allSettled(
    [...faces.values()].map(([family, style]) => loadFont(family, style, '')),
  )
}
