/*
 * Turns a stored layer record into the scene fields of a node. The shared fields are copied,
 * stroke and shadow are read the same way for every type, and the content depends on the type.
 * Absent or unusable values get defaults here. The writer calls `readLayerNode` again on the
 * stored record to tell edits from such defaults, so the result must depend on nothing but the
 * record and the image hash.
 */
import type { LayerNode, LayerStyleRun } from '../../contract/layer-document'
import { clamp } from '../../engine/document/records/clamp'
import type { NodeEffect, NodeStroke } from '../../engine/document/records/paint'
import { definedEntries, pickKeys } from '../../engine/document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../engine/document/records/scene-node'
import {
  defaultFontWeight,
  type RunStyle,
  type StyleRun,
  type TextAutoResize,
} from '../../engine/document/records/text-style'
import { replaceSoftBreaks } from '../../engine/document/text/line-breaks'
import { pathDataToVectorNetwork } from '../../engine/render/paths/parse-path-data'
import { DEFAULT_LAYER_FAMILY } from '../fonts/default-family'
import {
  HORIZONTAL_ALIGNMENTS,
  readEnum,
  SCALE_MODES,
  TEXT_DECORATIONS,
  VERTICAL_ALIGNMENTS,
} from './enum-values'
import { imageFill } from './image-fill'
import { colorFill, parseLayerColor } from './layer-color'

/** A multiple of the font size. The document has no automatic line height. */
export const DEFAULT_LINE_HEIGHT = 1.2
/** The fields that a record and its scene node hold alike. */
export const SHARED_FIELDS = [
  'x',
  'y',
  'width',
  'height',
  'rotation',
  'opacity',
  'visible',
  'locked',
] as const

const DEFAULT_FONT_SIZE = 32
const FALLBACK_TEXT_COLOR = '#211922'
const FALLBACK_SHAPE_COLOR = '#00000000'
const FALLBACK_SHADOW_COLOR = '#00000040'

/** The scene fields of a layer. `imageHash` is its asset's hash, if the asset was loaded. */
export function readLayerNode(node: LayerNode, imageHash?: string): NodeChanges {
  return {
    name: node.name || node.id,
    ...pickKeys(node, SHARED_FIELDS),
    strokes: readStrokes(node),
    effects: readEffects(node),
    ...readContent(node, imageHash),
  }
}

function readContent(node: LayerNode, imageHash: string | undefined): NodeChanges {
  switch (node.type) {
    case 'image':
      // An image whose asset was not loaded has no fill. Its `asset_id` still survives a save,
      // because the writer falls back to the record.
      return {
        fills: imageHash
          ? [imageFill(imageHash, readEnum(SCALE_MODES, node.image_scale_mode))]
          : [],
      }
    case 'text':
      return readText(node)
    case 'rectangle':
    case 'ellipse':
      return readShape(node)
    case 'path':
      return {
        ...readShape(node),
        vectorNetwork: pathDataToVectorNetwork(node.geometry ?? '', 'NONZERO'),
      }
    default:
      // Frames and groups get an empty fill list, whatever `fill` their record holds.
      return { fills: [] }
  }
}

/**
 * Null or a malformed string gives the transparent fallback, but an absent `fill` gives opaque
 * black, the parser's own default.
 */
function readShape(node: LayerNode): NodeChanges {
  return { fills: [colorFill(parseLayerColor(node.fill, FALLBACK_SHAPE_COLOR))] }
}

function readText(node: LayerNode): NodeChanges {
  // A size of 0 counts as absent too. The line height below is a multiple of this size: without
  // either value it is 1.2 × 32 = 38.4.
  const fontSize = node.font?.size || DEFAULT_FONT_SIZE
  // The default resize mode comes first in its list because `readEnum` returns the first entry for
  // an absent or unknown value. For ordinary text that repeats `HEIGHT`, which does no harm.
  return {
    text: replaceSoftBreaks(node.text ?? ''),
    fontFamily: node.font?.family || DEFAULT_LAYER_FAMILY,
    fontSize,
    fontWeight: node.font?.weight || defaultFontWeight,
    italic: node.font?.italic === true,
    textAlignHorizontal: readEnum(HORIZONTAL_ALIGNMENTS, node.text_align),
    textAlignVertical: readEnum(VERTICAL_ALIGNMENTS, node.text_align_vertical),
    textDecoration: readEnum(TEXT_DECORATIONS, node.text_decoration),
    textAutoResize: readEnum(
      [defaultAutoResize(node), 'HEIGHT', 'WIDTH_AND_HEIGHT'],
      node.text_auto_resize,
    ),
    growthWhenEdited: node.recognition ? growthOfRecognized(node) : null,
    leadingTrim: node.recognition ? 'CAP_HEIGHT' : 'NONE',
    lineHeight: (node.line_height || DEFAULT_LINE_HEIGHT) * fontSize,
    letterSpacing: node.letter_spacing ?? 0,
    fills: [colorFill(parseLayerColor(node.fill, FALLBACK_TEXT_COLOR))],
    styleRuns: readLayerStyleRuns(node),
  }
}

/** How a text resizes whose record doesn't say. */
export function defaultAutoResize(node: LayerNode | undefined): TextAutoResize {
  return node?.recognition ? 'NONE' : 'HEIGHT'
}

function growthOfRecognized({ writing_mode }: LayerNode): SceneNode['growthWhenEdited'] {
  return writing_mode === 'vertical_columns' ? 'DOWNWARD' : 'SIDEWAYS'
}

export function readLayerStyleRuns(node: LayerNode): StyleRun[] {
  return (node.style_runs ?? []).flatMap((run) => {
    // A negative start is cut to 0, so -3 to 5 becomes start 0, length 5. A run without an end, or
    // with nothing left, is dropped, so indexes in the scene can differ from those in the record.
    const start = Math.max(0, run.start ?? 0)
    const length = (run.end ?? start) - start
    if (length <= 0) return []
    return { start, length, style: readRunStyle(run, node.line_height || DEFAULT_LINE_HEIGHT) }
  })
}

function readRunStyle(
  { font, fill, text_decoration }: LayerStyleRun,
  lineHeight: number,
): RunStyle {
  // Entries that are undefined are left out, so the run takes those values from its node. A line
  // height is set just for a run with its own size: factor 1.2 and size 20 give 24.
  return definedEntries<RunStyle>({
    fontFamily: font?.family ?? undefined,
    fontSize: font?.size ?? undefined,
    fontWeight: font?.weight ?? undefined,
    italic: font?.italic ?? undefined,
    lineHeight: font?.size && font.size > 0 ? lineHeight * font.size : undefined,
    fills:
      typeof fill === 'string'
        ? [colorFill(parseLayerColor(fill, FALLBACK_TEXT_COLOR))]
        : undefined,
    textDecoration: text_decoration ? readEnum(TEXT_DECORATIONS, text_decoration) : undefined,
  })
}

function readStrokes({ stroke }: LayerNode): NodeStroke[] {
  // A stroke without a color counts as no stroke, like a disabled one.
  if (!stroke?.color || stroke.enabled === false) return []
  // The color's alpha and the stroke's opacity are multiplied into one value: alpha 0.8 with
  // opacity 0.5 gives 0.4.
  const { color, opacity } = colorFill(parseLayerColor(stroke.color))
  return [
    {
      color,
      opacity: opacity * clamp(stroke.opacity ?? 1, 0, 1),
      weight: Math.max(0, stroke.width ?? 1),
      visible: true,
      align: 'CENTER',
    },
  ]
}

/**
 * The shadow's fallback color is passed twice: `||` covers an absent color, for which the parser
 * would return opaque black, and the second argument covers a malformed one.
 */
function readEffects({ shadow }: LayerNode): NodeEffect[] {
  if (!shadow || shadow.enabled === false) return []
  return [
    {
      type: 'DROP_SHADOW',
      color: parseLayerColor(shadow.color || FALLBACK_SHADOW_COLOR, FALLBACK_SHADOW_COLOR),
      offset: { x: shadow.offset_x ?? 0, y: shadow.offset_y ?? 0 },
      radius: Math.max(0, shadow.blur ?? 0),
      spread: shadow.spread ?? 0,
      visible: true,
    },
  ]
}
