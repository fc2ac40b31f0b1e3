/*
 * Turns a scene node back into a layer record while leaving untouched fields as they were stored.
 * `writeLayerNode` builds the fields twice, from the node as it is and from the node as its stored
 * record would be read, and replaces just those that differ. Both passes go through `writeFields`,
 * so defaults, clamping and rounding cancel out. Fields are compared whole, so nested values such
 * as the font and the style runs must carry over stored details that the graph doesn't hold.
 */
import type { LayerNode, LayerStyleRun, LayerTextFont } from '../../contract/layer-document'
import type { Color } from '../../engine/document/records/color'
import type { NodeId } from '../../engine/document/records/node-id'
import type { FillPaint } from '../../engine/document/records/paint'
import {
  definedEntries,
  keysOf,
  pickKeys,
  valuesEqual,
} from '../../engine/document/records/plain-data'
import type { SceneNode, SceneNodeType } from '../../engine/document/records/scene-node'
import type { RunStyle } from '../../engine/document/records/text-style'
import { vectorNetworkToPathData } from '../../engine/render/paths/write-path-data'
import type { LayerDocumentAdapter } from './adapter'
import { writeEnum } from './enum-values'
import { findImageFill } from './image-fill'
import { formatLayerColor, formatLayerFill, paintColor } from './layer-color'
import { layerFamilyId } from './layer-family-id'
import {
  DEFAULT_LINE_HEIGHT,
  defaultAutoResize,
  readLayerNode,
  SHARED_FIELDS,
} from './read-layer-node'

type LayerFields = Partial<LayerNode>
type AssetIdByHash = ReadonlyMap<string, string>

/**
 * Smaller sizes are raised to this on writing. A stored width of 0 still stays 0 if unedited,
 * since both passes raise it alike.
 */
const MIN_LAYER_SIZE = 0.01
const FONT_FIELDS = ['fontFamily', 'fontSize', 'fontWeight', 'italic'] as const

type LayerTypes = Partial<Record<SceneNodeType, LayerNode['type']>>

/**
 * `satisfies` checks the values but keeps the exact keys, from which `StorableNodeType` is
 * derived. `image` has no entry because `layerType` recognizes it by metadata or fill.
 */
const LAYER_TYPES = {
  FRAME: 'frame',
  GROUP: 'group',
  TEXT: 'text',
  ELLIPSE: 'ellipse',
  VECTOR: 'path',
  RECTANGLE: 'rectangle',
} satisfies LayerTypes

/** The types of nodes that documents can hold. */
export type StorableNodeType = keyof typeof LAYER_TYPES

/**
 * The node's record, or null for a type that documents can't hold. Only fields whose value has
 * changed since the node was read are replaced: the record may hold values that reading can't.
 */
export function writeLayerNode(
  node: SceneNode,
  metadata: LayerNode | undefined,
  { frameId, imageHashByAssetId }: LayerDocumentAdapter,
  assetIdByHash: AssetIdByHash,
): LayerNode | null {
  const current = writeFields(node, metadata, frameId, assetIdByHash)
  // A node without metadata has nothing to preserve, so its full record is returned.
  if (!metadata || !current) return current
  const imageHash = imageHashByAssetId.get(metadata.asset_id ?? '')
  // The record is read on top of the current node, so a field that reading doesn't set is equal in
  // both passes. `readLayerNode` returns no parent, so it is added here, with the canvas frame
  // standing for an absent one.
  const nodeAsRead: SceneNode = {
    ...node,
    ...readLayerNode(metadata, imageHash),
    parentId: metadata.parent_id || frameId,
  }
  const asRead = writeFields(nodeAsRead, metadata, frameId, assetIdByHash)
  // A record without `line_height` yields 1.2 in both passes and stays without it. If the user
  // sets 1.5, the two differ and the field is written.
  const changedKeys = keysOf(current).filter((key) => !valuesEqual(current[key], asRead?.[key]))
  // The clone keeps later changes to the returned record from reaching the adapter's metadata.
  return { ...structuredClone(metadata), ...pickKeys(current, changedKeys) }
}

function writeFields(
  node: SceneNode,
  metadata: LayerNode | undefined,
  frameId: NodeId,
  assetIdByHash: AssetIdByHash,
): LayerNode | null {
  const type = layerType(node, metadata, assetIdByHash)
  if (!type) return null
  return {
    id: node.id,
    type,
    name: node.name,
    parent_id: node.parentId === frameId ? undefined : node.parentId,
    ...pickKeys(node, SHARED_FIELDS),
    width: Math.max(MIN_LAYER_SIZE, node.width),
    height: Math.max(MIN_LAYER_SIZE, node.height),
    ...writeContent(node, type, metadata, assetIdByHash),
  }
}

function layerType(
  node: SceneNode,
  metadata: LayerNode | undefined,
  assetIdByHash: AssetIdByHash,
): LayerNode['type'] | undefined {
  // The stored type wins over the node's: a rectangle whose image was not loaded has no image fill
  // and would otherwise be saved as `rectangle`.
  if (metadata?.type === 'image' || metadata?.type === 'group') return metadata.type
  // A duplicated image has no metadata.
  if (node.type === 'RECTANGLE' && assetIdOf(node, assetIdByHash)) return 'image'
  // The cast widens the lookup to every node type. One that isn't listed gives undefined, which
  // makes `writeFields` return null.
  return (LAYER_TYPES as LayerTypes)[node.type]
}

function writeContent(
  node: SceneNode,
  type: LayerNode['type'],
  metadata: LayerNode | undefined,
  assetIdByHash: AssetIdByHash,
): LayerFields {
  switch (type) {
    case 'image':
      return writeImage(node, metadata, assetIdByHash)
    case 'text':
      return writeText(node, metadata)
    case 'rectangle':
    case 'ellipse':
      return writeShape(node, metadata)
    case 'path': {
      const paths = node.vectorNetwork ? vectorNetworkToPathData(node.vectorNetwork) : []
      return { ...writeShape(node, metadata), geometry: paths.join(' ') }
    }
    default:
      return {}
  }
}

function assetIdOf(node: SceneNode, assetIdByHash: AssetIdByHash): string | undefined {
  return assetIdByHash.get(findImageFill(node)?.imageHash ?? '')
}

function writeImage(
  node: SceneNode,
  metadata: LayerNode | undefined,
  assetIdByHash: AssetIdByHash,
): LayerFields {
  // Without an image fill, as when the asset was not loaded, the asset and scale mode come from
  // the record, so saving doesn't lose them.
  const fill = findImageFill(node)
  return definedEntries<LayerFields>({
    // No control edits an image's stroke or shadow, so only a duplicate takes them from the graph.
    ...(metadata ? {} : writeStrokeAndShadow(node, metadata)),
    asset_id: assetIdOf(node, assetIdByHash) ?? metadata?.asset_id,
    image_scale_mode: fill
      ? writeEnum(fill.imageScaleMode ?? 'FILL')
      : (metadata?.image_scale_mode ?? 'fill'),
  })
}

function writeShape(node: SceneNode, metadata: LayerNode | undefined): LayerFields {
  // Shapes keep the alpha pair even when opaque, whereas text drops it. Without a visible solid
  // fill, the color is `transparentBlack`.
  return {
    fill: formatLayerColor(solidColor(node.fills), true),
    ...writeStrokeAndShadow(node, metadata),
  }
}

function writeText(node: SceneNode, metadata: LayerNode | undefined): LayerFields {
  const previousFont = metadata?.font
  // The order inside `font` matters: stored details come first, `writeFont` overrides the ones it
  // knows, and `fallback_used` comes last because `writeFont` sets it to false. The stored flag is
  // kept as long as the family is the same.
  return {
    text: node.text,
    font: {
      ...keptFontFields(previousFont, node.fontFamily),
      ...writeFont(node, {}, previousFont),
      fallback_used:
        previousFont?.family === node.fontFamily && previousFont.fallback_used === true,
    },
    fill: formatLayerFill(solidColor(node.fills)),
    line_height: lineHeightFactor(node),
    letter_spacing: node.letterSpacing,
    text_align: writeEnum(node.textAlignHorizontal),
    text_align_vertical: writeEnum(node.textAlignVertical),
    text_decoration: writeEnum(node.textDecoration),
    text_auto_resize: autoResizeOf(node, metadata),
    ...writeStrokeAndShadow(node, metadata),
    style_runs: writeLayerStyleRuns(node, metadata),
  }
}

/** Undefined where the record's absence of the field says the same. */
function autoResizeOf(
  { textAutoResize }: SceneNode,
  metadata: LayerNode | undefined,
): LayerNode['text_auto_resize'] {
  // `HEIGHT` is written for recognized text, whose default is `NONE`, but omitted for other text,
  // whose default it is. `NONE` itself is never written.
  const isStored = textAutoResize === 'HEIGHT' || textAutoResize === 'WIDTH_AND_HEIGHT'
  const isDefault = textAutoResize === defaultAutoResize(metadata)
  return isStored && !isDefault ? writeEnum(textAutoResize) : undefined
}

/** The line height as a multiple of the font size. */
export function lineHeightFactor({ lineHeight, fontSize }: SceneNode): number {
  // A missing or zero line height is saved as the default factor. Otherwise 48 at size 32 gives
  // 1.5.
  if (!lineHeight) return DEFAULT_LINE_HEIGHT
  // Without rounding, 1.2 × 31 / 31 would be saved as 1.1999999999999997.
  return Number((lineHeight / Math.max(1, fontSize)).toPrecision(12))
}

export function writeLayerStyleRuns(
  node: SceneNode,
  metadata: LayerNode | undefined,
): LayerStyleRun[] {
  // The graph holds a start and a length, the document an exclusive end: start 4 with length 3 is
  // saved as 4 to 7.
  return node.styleRuns.map(({ start, length, style }, index) => {
    const previous = findPreviousRun(node, metadata, index)
    // The three known fields are taken out of the copy and set again from the style below, so one
    // that the style no longer has isn't carried over. The remaining fields pass through
    // unchanged.
    const { font, fill, text_decoration, ...unknownFields } = structuredClone(previous ?? {})
    const run: LayerStyleRun = { ...unknownFields, start, end: start + length }
    // One font field in the style is enough to write a whole font. If the matched record has no
    // font, the one at the same index can still supply the family id, which `layerFamilyId` reuses
    // just for an equal family.
    if (FONT_FIELDS.some((field) => style[field] !== undefined)) {
      run.font = {
        ...keptFontFields(font, style.fontFamily ?? node.fontFamily),
        ...writeFont(node, style, font ?? metadata?.style_runs?.[index]?.font),
      }
    } else if (font && (font.family ?? font.size ?? font.weight ?? font.italic ?? null) === null) {
      // This font sets no field that the graph holds, so it can't have been edited.
      run.font = font
    }
    const color = solidColor(style.fills ?? [])
    if (color) run.fill = formatLayerFill(color)
    if (style.textDecoration) run.text_decoration = writeEnum(style.textDecoration)
    return run
  })
}

/** The record that a run was read from: it covers the same text, which typing may have shifted. */
function findPreviousRun(
  node: SceneNode,
  metadata: LayerNode | undefined,
  index: number,
): LayerStyleRun | undefined {
  const { start, length } = node.styleRuns[index]!
  const records = metadata?.style_runs ?? []
  // Clamped as in `readLayerStyleRuns`, so a record with a negative start still compares equal to
  // its run.
  const startOf = (record: LayerStyleRun) => Math.max(0, record.start ?? 0)
  // A record without an end covers no text, so it can't match a run that has some.
  const matches = records.filter(
    (record) =>
      metadata?.text?.slice(startOf(record), record.end ?? 0) ===
      node.text.slice(start, start + length),
  )
  const isUnshifted = (record: LayerStyleRun) => startOf(record) === start
  // Equal text can occur several times, so position decides: first the same index and start, then
  // the same start, then the same index. Typing two characters before a run at 4 moves it to 6,
  // and the last rule still finds its record. If neither start nor index agrees, the run counts as
  // new.
  return (
    matches.find((record) => record === records[index] && isUnshifted(record)) ??
    matches.find(isUnshifted) ??
    matches.find((record) => record === records[index])
  )
}

/** Unknown fields may describe the family, so another family does not inherit them. */
function keptFontFields(previous: LayerTextFont | null | undefined, family: string): LayerTextFont {
  // A stored font that names no family took the node's or the default one when read, so it is
  // treated as matching.
  return previous && (previous.family || family) === family ? structuredClone(previous) : {}
}

function writeFont(
  node: SceneNode,
  style: RunStyle,
  previous: LayerTextFont | null | undefined,
): LayerTextFont {
  // The run's style comes first and the node fills the gaps. `writeText` passes an empty style to
  // get the node's own font.
  const family = style.fontFamily ?? node.fontFamily
  return {
    family_id: layerFamilyId(family, previous),
    family,
    size: style.fontSize ?? node.fontSize,
    weight: style.fontWeight ?? node.fontWeight,
    italic: style.italic ?? node.italic,
    fallback_used: false,
  }
}

function solidColor(fills: readonly FillPaint[]): Color | undefined {
  // The first visible solid fill stands for the whole list, with its opacity folded into alpha.
  const fill = fills.find(({ type, visible }) => type === 'SOLID' && visible)
  return fill && paintColor(fill)
}

/**
 * Just the first visible stroke is saved, since a record holds a single one.
 */
export function findVisibleStroke(node: SceneNode) {
  return node.strokes.find(({ visible }) => visible)
}

export function findVisibleShadow(node: SceneNode) {
  return node.effects.find(({ type, visible }) => type === 'DROP_SHADOW' && visible)
}

/** A disabled stroke or shadow stays as it is; one that the user has removed becomes null. */
function writeStrokeAndShadow(node: SceneNode, metadata: LayerNode | undefined): LayerFields {
  // Spreading the stored stroke or shadow first keeps any extra fields it has, and the graph's
  // values then override the known ones.
  const previous = structuredClone({ stroke: metadata?.stroke, shadow: metadata?.shadow })
  const stroke = findVisibleStroke(node)
  const shadow = findVisibleShadow(node)
  // The stroke's color is written without alpha, and `opacity` carries the product of both. A
  // shadow has no separate opacity, so its color keeps the alpha pair.
  return {
    stroke: stroke
      ? {
          ...previous.stroke,
          enabled: true,
          color: formatLayerColor(stroke.color, false),
          width: stroke.weight,
          opacity: paintColor(stroke).a,
        }
      : previous.stroke?.enabled === false
        ? previous.stroke
        : null,
    shadow: shadow
      ? {
          ...previous.shadow,
          enabled: true,
          color: formatLayerColor(shadow.color, true),
          blur: shadow.radius,
          spread: shadow.spread,
          offset_x: shadow.offset.x,
          offset_y: shadow.offset.y,
        }
      : previous.shadow?.enabled === false
        ? previous.shadow
        : null,
  }
}
