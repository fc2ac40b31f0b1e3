import type { Color as LibraryColor, Paragraph, Path } from 'canvaskit-wasm'
import { keysOf } from '../../document/records/plain-data'
import type { Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import type { CharacterStyle } from '../../document/records/text-style'
import { fontManager } from '../../fonts/font-manager'
import { deleteAll } from '../library/deletion'

/** What has been worked out so far about one text content. */
interface ShapedText {
  missingCharacters?: string[]
  /** The latest measurement and the layout width that it was taken at. */
  measurement?: { layoutWidth: number; size: Size }
  /** Null when the glyphs cannot be outlined. */
  outline?: Path | null
  /** Paragraphs by color, oldest first: the library bakes the color into a paragraph. */
  readonly paragraphs: Map<string, Paragraph>
}

/** A record, so that the compiler asks for each new style field. */
const STYLE_FIELDS: Readonly<Record<Exclude<keyof CharacterStyle, 'fills'>, true>> = {
  fontFamily: true,
  fontWeight: true,
  italic: true,
  fontSize: true,
  letterSpacing: true,
  lineHeight: true,
  textDecoration: true,
  textDecorationStyle: true,
  textDecorationThickness: true,
  textDecorationSkipInk: true,
  textUnderlineOffset: true,
  textDecorationFills: true,
  fontVariations: true,
  fontFeatures: true,
  textLanguage: true,
}

/** Every node field that a paragraph or an outline depends on. */
const CONTENT_FIELDS = [
  ...keysOf(STYLE_FIELDS),
  'text',
  'styleRuns',
  'width',
  'height',
  'leadingTrim',
  'textAlignHorizontal',
  'textAlignVertical',
  'textDirection',
  'textAutoResize',
  'layoutGrow',
  'layoutAlignSelf',
  'maxWidth',
  'figmaDerivedLayout',
  'textTruncation',
  'maxLines',
  'textCase',
] as const satisfies readonly (keyof SceneNode)[]

const MAX_TEXTS = 2048
const MAX_COLORS_PER_TEXT = 4

/**
 * Keeps shaping results by content, not by node id: callers measure changed copies of a node. It
 * owns the paragraphs and paths, which stay valid only until the next call.
 */
export class ShapingCache {
  /** The shaped texts, least recently used first. */
  private readonly texts = new Map<string, ShapedText>()
  /** Avoids serializing an unchanged node every frame. A node's lists are only replaced whole. */
  private readonly contentKeys = new WeakMap<SceneNode, { values: unknown[]; key: string }>()
  private fontVersion = -1

  get(node: SceneNode): ShapedText {
    const fontVersion = currentFontVersion()
    if (fontVersion !== this.fontVersion) this.clear()
    this.fontVersion = fontVersion

    const key = this.contentKey(node)
    const text = this.texts.get(key) ?? { paragraphs: new Map() }
    this.texts.delete(key)
    this.texts.set(key, text)
    evictOldest(this.texts, MAX_TEXTS, deleteShapedText)
    return text
  }

  paragraph(node: SceneNode, color: LibraryColor, build: () => Paragraph): Paragraph {
    const { paragraphs } = this.get(node)
    const key = color.join()
    const paragraph = paragraphs.get(key) ?? build()
    paragraphs.set(key, paragraph)
    evictOldest(paragraphs, MAX_COLORS_PER_TEXT, (oldest) => oldest.delete())
    return paragraph
  }

  clear(): void {
    this.texts.forEach(deleteShapedText)
    this.texts.clear()
  }

  private contentKey(node: SceneNode): string {
    const known = this.contentKeys.get(node)
    if (known && CONTENT_FIELDS.every((field, index) => node[field] === known.values[index]))
      return known.key
    const values = CONTENT_FIELDS.map((field) => node[field])
    const key = JSON.stringify(values)
    this.contentKeys.set(node, { values, key })
    return key
  }
}

/** Includes the fallback lists, which can grow without a change in the font generation. */
function currentFontVersion(): number {
  return (
    fontManager.generation() +
    fontManager.getCJKFallbackFamilies().length +
    fontManager.getArabicFallbackFamilies().length
  )
}

function evictOldest<Value>(
  entries: Map<string, Value>,
  limit: number,
  dispose: (value: Value) => void,
): void {
  if (entries.size <= limit) return
  const [key, value] = entries.entries().next().value!
  entries.delete(key)
  dispose(value)
}

function deleteShapedText(text: ShapedText): void {
  deleteAll([text.outline, ...text.paragraphs.values()])
}
