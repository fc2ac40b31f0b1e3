/*
 * Names the fonts of a text for the message and pairs them with digests of their font data. The
 * digests are computed ahead of time for the whole document, since hashing is asynchronous, and
 * the metadata is then built synchronously by lookup. Both sides go through the same key of
 * normalized family and style name, so a change to the key must reach both.
 */
import type { SceneGraph } from '../../../../document/graph/scene-graph'
import type { SceneNode } from '../../../../document/records/scene-node'
import type { CharacterStyle, RunStyle } from '../../../../document/records/text-style'
import {
  figmaStyleName,
  normalizeFamilyName,
  styleNameForWeight,
} from '../../../../document/text/font-style-name'
import { fontManager } from '../../../../fonts/font-manager'
import { nodeFontKeys, resolveCharacterStyle } from '../../../../fonts/node-fonts'
import { NOMINAL_LINE_HEIGHT } from '../../../../render/text/paragraph/paragraph-style'
import type { FontMetaData, FontName } from '../../../kiwi/values'
import type { FontDigests } from '../export-context'

const SHA1_BYTES = 20

/**
 * Keyed by the byte array itself, so a face is hashed once across exports, and the weak keys don't
 * keep an unloaded face in memory.
 */
const digestsByFace = new WeakMap<Uint8Array, Uint8Array>()

function fontDigestKey(family: string, style: string): string {
  return `${normalizeFamilyName(family)}|${style}`
}

function digestKeyOf({ fontFamily, fontWeight, italic }: CharacterStyle): string {
  return fontDigestKey(fontFamily, styleNameForWeight(fontWeight, italic))
}

export function toFontName({ fontFamily, fontWeight, italic }: CharacterStyle): FontName {
  const family = normalizeFamilyName(fontFamily)
  return { family, style: figmaStyleName(fontWeight, italic), postscript: '' }
}

/** One entry for each distinct font of the node and the given run styles. */
export function buildFontMetaData(
  node: SceneNode,
  runStyles: readonly RunStyle[],
  digests: FontDigests,
): FontMetaData[] {
  const entries = new Map<string, FontMetaData>()
  // The node comes first, so its own font leads the list. A run may set only some of the font
  // fields, so it is resolved against the node before its key is taken.
  for (const style of [node, ...runStyles.map((run) => resolveCharacterStyle(node, run))]) {
    const key = digestKeyOf(style)
    // Weights that share a style name share an entry, which keeps the weight of the first.
    if (entries.has(key)) continue
    entries.set(key, {
      key: toFontName(style),
      fontLineHeight: NOMINAL_LINE_HEIGHT,
      fontDigest: digests.get(key),
      fontStyle: style.italic ? 'ITALIC' : 'NORMAL',
      fontWeight: style.fontWeight,
    })
  }
  return [...entries.values()]
}

/** The digests of the loaded fonts that the document's texts use. */
export async function computeFontDigests(graph: SceneGraph): Promise<FontDigests> {
  const texts = [...graph.getAllNodes()].filter(({ type }) => type === 'TEXT')
  const digests = new Map<string, Uint8Array>()
  for (const [family, style] of texts.flatMap(nodeFontKeys)) {
    const key = fontDigestKey(family, style)
    // A face that isn't loaded gets no digest, and `buildFontMetaData` then leaves `fontDigest`
    // undefined.
    const face = digests.has(key) ? null : fontManager.loadedData(family, style)
    if (face) digests.set(key, await digestOf(face))
  }
  return digests
}

async function digestOf(face: Uint8Array): Promise<Uint8Array> {
  // `crypto.subtle` exists only in secure contexts.
  if (!crypto.subtle) return new Uint8Array(SHA1_BYTES)
  const digest =
    digestsByFace.get(face) ?? new Uint8Array(await crypto.subtle.digest('SHA-1', face.slice()))
  digestsByFace.set(face, digest)
  return digest
}
