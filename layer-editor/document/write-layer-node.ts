import type { LayerNode, LayerStyleRun, LayerTextFont } from '../../contract/layer-document'
import type { Color } from '../../engine/document/records/color'
import type { NodeId } from '../../engine/document/records/node-id'
import type { FillPaint } from '../../engine/document/records/paint'
import { definedEntries, pickKeys } from '../../engine/document/records/plain-data'
import type { SceneNode, SceneNodeType } from '../../engine/document/records/scene-node'
import type { RunStyle } from '../../engine/document/records/text-style'
import { vectorNetworkToPathData } from '../../engine/render/paths/write-path-data'
import { writeEnum } from './enum-values'
import { findImageFill } from './image-fill'
import { formatLayerColor, formatLayerFill, paintColor } from './layer-color'
import { layerFamilyId } from './layer-family-id'
import { DEFAULT_LINE_HEIGHT, SHARED_FIELDS } from './read-layer-node'

type LayerFields = Partial<LayerNode>
type AssetIdByHash = ReadonlyMap<string, string>

const MIN_LAYER_SIZE = 0.01
const FONT_FIELDS = ['fontFamily', 'fontSize', 'fontWeight', 'italic'] as const

const LAYER_TYPES: Partial<Record<SceneNodeType, LayerNode['type']>> = {
  FRAME: 'frame',
  GROUP: 'group',
  TEXT: 'text',
  ELLIPSE: 'ellipse',
  VECTOR: 'path',
  RECTANGLE: 'rectangle',
}

/** The node's record, or null for a type that documents can't hold. Unknown metadata is kept. */
export function writeLayerNode(
  node: SceneNode,
  metadata: LayerNode | undefined,
  frameId: NodeId,
  assetIdByHash: AssetIdByHash,
): LayerNode | null {
  const type = layerType(node, metadata, assetIdByHash)
  if (!type) return null
  const record: LayerNode = {
    ...structuredClone(metadata),
    id: node.id,
    type,
    name: node.name,
    ...pickKeys(node, SHARED_FIELDS),
    width: Math.max(MIN_LAYER_SIZE, node.width),
    height: Math.max(MIN_LAYER_SIZE, node.height),
  }
  if (node.parentId && node.parentId !== frameId) record.parent_id = node.parentId
  else delete record.parent_id
  return Object.assign(record, writeContent(node, type, metadata, assetIdByHash))
}

function layerType(
  node: SceneNode,
  metadata: LayerNode | undefined,
  assetIdByHash: AssetIdByHash,
): LayerNode['type'] | undefined {
  if (metadata?.type === 'image' || metadata?.type === 'group') return metadata.type
  // A duplicated image has no metadata.
  if (node.type === 'RECTANGLE' && assetIdOf(node, assetIdByHash)) return 'image'
  return LAYER_TYPES[node.type]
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
      return writeShape(node)
    case 'path': {
      const paths = node.vectorNetwork ? vectorNetworkToPathData(node.vectorNetwork) : []
      return { ...writeShape(node), geometry: paths.join(' ') }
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
  const fill = findImageFill(node)
  return definedEntries<LayerFields>({
    // No control edits these on an image: only a duplicate needs them from the graph.
    ...(metadata ? {} : writeStrokeAndShadow(node)),
    asset_id: assetIdOf(node, assetIdByHash) ?? metadata?.asset_id,
    image_scale_mode: fill
      ? writeEnum(fill.imageScaleMode ?? 'FILL')
      : (metadata?.image_scale_mode ?? 'fill'),
  })
}

function writeShape(node: SceneNode): LayerFields {
  return { fill: formatLayerColor(solidColor(node.fills), true), ...writeStrokeAndShadow(node) }
}

function writeText(node: SceneNode, metadata: LayerNode | undefined): LayerFields {
  const previousFont = metadata?.font
  return {
    text: node.text,
    font: {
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
    ...writeStrokeAndShadow(node),
    style_runs: writeLayerStyleRuns(node, metadata),
  }
}

/** The line height as a multiple of the font size. */
export function lineHeightFactor({ lineHeight, fontSize }: SceneNode): number {
  if (!lineHeight) return DEFAULT_LINE_HEIGHT
  // Without rounding, 1.2 × 31 / 31 would be saved as 1.1999999999999997.
  return Number((lineHeight / Math.max(1, fontSize)).toPrecision(12))
}

export function writeLayerStyleRuns(
  node: SceneNode,
  metadata: LayerNode | undefined,
): LayerStyleRun[] {
  return node.styleRuns.map(({ start, length, style }, index) => {
    const run: LayerStyleRun = { start, end: start + length }
    if (FONT_FIELDS.some((field) => style[field] !== undefined)) {
      run.font = writeFont(node, style, metadata?.style_runs?.[index]?.font)
    }
    const color = solidColor(style.fills ?? [])
    if (color) run.fill = formatLayerFill(color)
    if (style.textDecoration) run.text_decoration = writeEnum(style.textDecoration)
    return run
  })
}

function writeFont(
  node: SceneNode,
  style: RunStyle,
  previous: LayerTextFont | null | undefined,
): LayerTextFont {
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
  const fill = fills.find(({ type, visible }) => type === 'SOLID' && visible)
  return fill && paintColor(fill)
}

export function findVisibleStroke(node: SceneNode) {
  return node.strokes.find(({ visible }) => visible)
}

export function findVisibleShadow(node: SceneNode) {
  return node.effects.find(({ type, visible }) => type === 'DROP_SHADOW' && visible)
}

function writeStrokeAndShadow(node: SceneNode): LayerFields {
  const stroke = findVisibleStroke(node)
  const shadow = findVisibleShadow(node)
  return {
    stroke: stroke
      ? {
          enabled: true,
          color: formatLayerColor(stroke.color, false),
          width: stroke.weight,
          opacity: paintColor(stroke).a,
        }
      : null,
    shadow: shadow
      ? {
          enabled: true,
          color: formatLayerColor(shadow.color, true),
          blur: shadow.radius,
          spread: shadow.spread,
          offset_x: shadow.offset.x,
          offset_y: shadow.offset.y,
        }
      : null,
  }
}
