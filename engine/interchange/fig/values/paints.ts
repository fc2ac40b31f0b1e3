/*
 * Converts fills, strokes and effects between the file's records and the engine's. A fill is built
 * from a common part plus gradient, image and pattern parts, where the first two are empty for
 * paints of another type. Gradient transforms need the painted node's size in both directions, so
 * callers pass it in. Absent file fields get explicit defaults on import, such as visible and the
 * NORMAL blend mode.
 */
import type {
  FillPaint,
  ImageScaleMode,
  NodeEffect,
  NodeStroke,
  StrokeCap,
  StrokeJoin,
} from '../../../document/records/paint'
import { definedEntries, pickKeys } from '../../../document/records/plain-data'
import type { Size } from '../../../document/records/point'
import { guidRefToString, guidValueToString, parseGuid } from '../../kiwi/guid'
import type { KiwiEffect, KiwiPaint, KiwiVector } from '../../kiwi/values'
import { keepEnum, oneOf } from './enums'
import { exportGradientTransform, importGradientTransform } from './gradient-transform'
import { bytesToHex, hexToBytes } from './hex'
import { importColor, importFigPaintColor, safeColor } from './paint-color'

/** These fields are the same in the file and the engine. Zero or empty values are not copied. */
const PATTERN_AND_NOISE_FIELDS = [
  'scale',
  'spacing',
  'patternSpacing',
  'patternTileType',
  'verticalAlignment',
  'horizontalAlignment',
  'noiseType',
  'noiseSize',
] as const

function patternAndNoiseFields(paint: FillPaint | KiwiPaint) {
  // The filter is by truthiness, so a zero `scale` is left out. `density` bypasses it, which lets
  // a density of 0 through.
  const present = PATTERN_AND_NOISE_FIELDS.filter((field) => paint[field])
  return { ...pickKeys(paint, present), density: paint.density }
}

/**
 * A hash that is already a string is returned as it stands, without a check that it is hex.
 */
export function imageHashToHex(hash: Uint8Array | string): string {
  return typeof hash === 'string' ? hash : bytesToHex(hash)
}

/** `size` is that of the painted node. */
export function importPaints(paints: readonly KiwiPaint[] = [], size?: KiwiVector): FillPaint[] {
  return paints.map((paint) => ({
    type: keepEnum<FillPaint['type']>(paint.type, 'SOLID'),
    ...importFigPaintColor(paint),
    visible: paint.visible ?? true,
    blendMode: keepEnum<NonNullable<FillPaint['blendMode']>>(paint.blendMode, 'NORMAL'),
    ...importGradient(paint, size),
    ...importImage(paint),
    ...importPaintExtras(paint),
  }))
}

function importGradient(
  { type, stops, transform }: KiwiPaint,
  size?: KiwiVector,
): Partial<FillPaint> {
  // Without stops nothing is imported, not even the transform.
  if (!type?.startsWith('GRADIENT') || !stops) return {}
  return definedEntries({
    gradientStops: stops.map(({ color, position }) => ({ color: importColor(color), position })),
    gradientTransform: transform && importGradientTransform(type, transform, size),
  })
}

/**
 * The transform is copied as it is, with no inversion, unlike that of a gradient. The copy keeps
 * the fill from sharing an object with the file's paint.
 */
function importImage({ type, image, imageScaleMode, transform }: KiwiPaint): Partial<FillPaint> {
  if (type !== 'IMAGE') return {}
  return definedEntries({
    imageHash: image?.hash === undefined ? undefined : imageHashToHex(image.hash),
    imageScaleMode: importScaleMode(imageScaleMode),
    imageTransform: transform && { ...transform },
  })
}

function importScaleMode(mode: string | undefined): ImageScaleMode {
  // The file's STRETCH is the engine's CROP, and `fillToKiwiPaint` maps it back. An absent or
  // unknown mode becomes FILL.
  return mode === 'STRETCH' ? 'CROP' : (oneOf(mode, ['FIT', 'CROP', 'TILE']) ?? 'FILL')
}

/**
 * The two ids have different shapes in the file: `sourceNodeId` is a bare guid, while
 * `customEffectId` is a reference that wraps one. Export rebuilds the same shapes.
 */
export function importPaintExtras(paint: KiwiPaint): Partial<FillPaint> {
  return definedEntries({
    sourceNodeId: guidValueToString(paint.sourceNodeId) ?? undefined,
    ...patternAndNoiseFields(paint),
    customEffectId: guidRefToString(paint.customEffectId) ?? undefined,
  })
}

export function fillToKiwiPaint(fill: FillPaint, nodeSize: Size): KiwiPaint {
  const { type, imageTransform, gradientTransform } = fill
  // An image transform takes precedence and is written without conversion. A gradient transform is
  // converted back at `nodeSize`, which should be the size that the fill was fitted to, or the
  // bands come out at another angle.
  const transform =
    imageTransform ??
    (gradientTransform && exportGradientTransform(type, gradientTransform, nodeSize))
  // Empty strings for the image hash and the two ids count as absent. A hash that is not valid hex
  // makes `hexToBytes` throw, which aborts the conversion.
  return definedEntries({
    type,
    color: safeColor(fill.color),
    opacity: fill.opacity,
    visible: fill.visible,
    blendMode: fill.blendMode ?? 'NORMAL',
    stops: fill.gradientStops?.map(({ color, position }) => ({
      color: safeColor(color),
      position,
    })),
    transform: transform && { ...transform },
    image: fill.imageHash ? { hash: hexToBytes(fill.imageHash) } : undefined,
    imageScaleMode: fill.imageScaleMode === 'CROP' ? 'STRETCH' : fill.imageScaleMode,
    sourceNodeId: fill.sourceNodeId ? parseGuid(fill.sourceNodeId) : undefined,
    ...patternAndNoiseFields(fill),
    customEffectId: fill.customEffectId ? { guid: parseGuid(fill.customEffectId) } : undefined,
  })
}

/** The engine's strokes are solid: a gradient or image stroke keeps only its `color`. */
export function importStrokes(
  paints: readonly KiwiPaint[] = [],
  weight = 1,
  align?: string,
  cap: StrokeCap = 'NONE',
  join: StrokeJoin = 'MITER',
  dashPattern: readonly number[] = [],
): NodeStroke[] {
  // Weight, alignment, cap, join and dashes belong to the node in the file but to each stroke
  // here, so they are repeated for every paint. Each stroke gets its own dash array, so changing
  // one leaves the others alone. No paints means no strokes, whatever the weight.
  return paints.map((paint) => ({
    ...importFigPaintColor(paint),
    weight,
    visible: paint.visible ?? true,
    align: importStrokeAlign(align),
    cap,
    join,
    dashPattern: [...dashPattern],
  }))
}

export function importStrokeAlign(align: string | undefined): NodeStroke['align'] {
  // CENTER covers an absent or unknown alignment as well as a centered one.
  return oneOf(align, ['INSIDE', 'OUTSIDE']) ?? 'CENTER'
}

export function importEffects(effects: readonly KiwiEffect[] = []): NodeEffect[] {
  // A missing offset axis counts as 0 by itself, so an offset with just y = 4 becomes (0, 4).
  return effects.map((effect) => ({
    // An absent enum field stands for its first value.
    type: keepEnum<NodeEffect['type']>(effect.type, 'INNER_SHADOW'),
    color: importColor(effect.color),
    offset: { x: effect.offset?.x ?? 0, y: effect.offset?.y ?? 0 },
    radius: effect.radius ?? 0,
    spread: effect.spread ?? 0,
    visible: effect.visible ?? true,
    blendMode: keepEnum<NonNullable<NodeEffect['blendMode']>>(effect.blendMode, 'NORMAL'),
    showShadowBehindNode: effect.showShadowBehindNode ?? true,
  }))
}

export function effectToKiwi(effect: NodeEffect): KiwiEffect {
  // The engine's LAYER_BLUR is called FOREGROUND_BLUR in the file. The other types keep their
  // names.
  return definedEntries({
    ...pickKeys(effect, ['offset', 'radius', 'spread', 'visible', 'showShadowBehindNode']),
    type: effect.type === 'LAYER_BLUR' ? 'FOREGROUND_BLUR' : effect.type,
    color: safeColor(effect.color),
    blendMode: effect.blendMode ?? 'NORMAL',
  })
}
