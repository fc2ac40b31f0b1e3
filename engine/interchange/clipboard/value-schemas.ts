/*
 * Valibot schemas that check and normalize the records inside clipboard nodes: paints, strokes,
 * effects, geometry, text styles and the data kept from a source file. Small number, string and
 * point schemas come first, and the larger records are composed from them, so a change to one
 * reaches each record built on it. A value that fails makes the record around it fail too, which
 * is why most numbers tolerate NaN and engine enums stay open. Keys that a plain object schema
 * doesn't list are dropped from its output.
 */
import * as v from 'valibot'
import { clamp } from '../../document/records/clamp'
import type { BlendMode, EffectType, FillType, StrokeJoin } from '../../document/records/paint'
import type { CharacterStyle } from '../../document/records/text-style'
import { hasAllVertices } from '../../document/records/vector-network'

// The records that node fields are made of, as they arrive from the clipboard.

export const Finite = v.pipe(v.number(), v.finite())
export const NullableString = v.nullable(v.string())
export const StringRecord = v.record(v.string(), v.string())
/**
 * Only the keys are checked. The values pass through as they are, so whoever reads one has to
 * check it first.
 */
export const UnknownRecord = v.record(v.string(), v.unknown())

/** Accepts NaN: files can hold it, and one NaN must not invalidate the whole list around it. */
const Float = v.union([v.number(), v.nan()])
/** The .fig format holds these numbers in 32 bits: a larger one would fail every later copy. */
export const Int32 = v.pipe(
  Float,
  v.transform((value) => clamp(value, -(2 ** 31), 2 ** 31 - 1)),
)
/**
 * Stricter than Float, because these numbers address or count list items: NaN, -1 and 1.5 all
 * fail. There is no upper limit here, as the schema doesn't see the list.
 */
const Index = v.pipe(v.number(), v.integer(), v.minValue(0))
/**
 * A plain array of numbers fails; a subclass such as Node's Buffer passes.
 */
const Bytes = v.custom<Uint8Array>((value) => value instanceof Uint8Array)
const Point = v.object({ x: Float, y: Float })
const Color = v.object({ r: Float, g: Float, b: Float, a: Float })
const Transform = v.object(v.entriesFromList(['m00', 'm01', 'm02', 'm10', 'm11', 'm12'], Float))
const WindingRule = v.picklist(['NONZERO', 'EVENODD'])

/** An import keeps enum values that the engine's types lack, such as the blend mode "LINEAR_BURN". */
export function openEnum<T extends string>() {
  // Only the spelling is checked at run time: "LINEAR_BURN" passes, "linear" and "2X" fail. T is
  // merely asserted, so code that switches over the result needs a branch for names outside T.
  return v.custom<T>((value) => typeof value === 'string' && /^[A-Z][A-Z\d_]*$/.test(value))
}

export const BlendModeSchema = openEnum<BlendMode>()
export const StrokeJoinSchema = openEnum<StrokeJoin>()
/**
 * A closed list, unlike the open enums above: an unknown value fails.
 */
export const HandleMirroringSchema = v.picklist(['NONE', 'ANGLE', 'ANGLE_AND_LENGTH'])

/**
 * One shape serves every fill type. Fields that belong to one type are optional and aren't checked
 * against `type`, so an image fill without `imageHash` still passes. `color` is required even for
 * gradients and images.
 */
const FillPaintSchema = v.object({
  type: openEnum<FillType>(),
  color: Color,
  opacity: Float,
  visible: v.boolean(),
  blendMode: v.optional(BlendModeSchema),
  gradientStops: v.optional(v.array(v.object({ color: Color, position: Float }))),
  imageScaleMode: v.optional(v.picklist(['FILL', 'FIT', 'CROP', 'TILE'])),
  ...v.entriesFromList(['gradientTransform', 'imageTransform'], v.optional(Transform)),
  ...v.entriesFromList(['scale', 'spacing', 'density'], v.optional(Float)),
  ...v.entriesFromList(['patternSpacing', 'noiseSize'], v.optional(Point)),
  ...v.entriesFromList(
    [
      'imageHash',
      'sourceNodeId',
      'patternTileType',
      'verticalAlignment',
      'horizontalAlignment',
      'noiseType',
      'customEffectId',
    ],
    v.optional(v.string()),
  ),
})

export const StrokeSchema = v.object({
  color: Color,
  weight: Float,
  opacity: Float,
  visible: v.boolean(),
  align: v.picklist(['INSIDE', 'CENTER', 'OUTSIDE']),
  cap: v.optional(v.string()),
  join: v.optional(StrokeJoinSchema),
  dashPattern: v.optional(v.array(Float)),
})

export const EffectSchema = v.object({
  type: openEnum<EffectType>(),
  color: Color,
  offset: Point,
  radius: Float,
  spread: Float,
  visible: v.boolean(),
  blendMode: v.optional(BlendModeSchema),
  showShadowBehindNode: v.optional(v.boolean()),
})

/**
 * Loose, so that keys not named here, such as `pattern` or `axis`, survive unchecked. The two
 * counts are clamped: 3000000000 becomes 2147483647.
 */
export const LayoutGridSchema = v.looseObject({
  color: v.optional(Color),
  ...v.entriesFromList(['count', 'numSections'], v.optional(Int32)),
})

export const GeometryPathSchema = v.object({
  windingRule: WindingRule,
  commandsBlob: Bytes,
  fills: v.optional(v.array(FillPaintSchema)),
})

/**
 * The index schemas can't relate one list to another, so the final check looks at the network as a
 * whole. It runs only once the object has the right types.
 */
export const VectorNetworkSchema = v.pipe(
  v.object({
    vertices: v.array(
      v.object({
        ...Point.entries,
        handleMirroring: v.optional(HandleMirroringSchema),
        strokeCap: v.optional(v.string()),
        strokeJoin: v.optional(StrokeJoinSchema),
      }),
    ),
    segments: v.array(
      v.object({ start: Index, end: Index, tangentStart: Point, tangentEnd: Point }),
    ),
    regions: v.array(v.object({ windingRule: WindingRule, loops: v.array(v.array(Index)) })),
  }),
  v.check((network) => hasAllVertices(network)),
)

/**
 * Every field is required here; text runs relax that below. `satisfies` makes the compiler compare
 * the output with CharacterStyle but keeps the exact schema type, whose entries `v.partial` needs.
 */
export const CharacterStyleSchema = v.object({
  fontFamily: v.string(),
  textLanguage: NullableString,
  textDecoration: v.picklist(['NONE', 'UNDERLINE', 'STRIKETHROUGH']),
  textDecorationStyle: v.picklist(['SOLID', 'WAVY', 'DOTTED']),
  fontVariations: v.array(v.object({ axis: v.string(), value: Float })),
  fontFeatures: v.array(v.object({ tag: v.string(), enabled: v.boolean() })),
  fontWeight: Int32,
  ...v.entriesFromList(['fontSize', 'letterSpacing'], Float),
  ...v.entriesFromList(['italic', 'textDecorationSkipInk'], v.boolean()),
  ...v.entriesFromList(
    ['lineHeight', 'textDecorationThickness', 'textUnderlineOffset'],
    v.nullable(Float),
  ),
  ...v.entriesFromList(['fills', 'textDecorationFills'], v.array(FillPaintSchema)),
}) satisfies v.GenericSchema<unknown, CharacterStyle>

/**
 * A run stores only the fields that differ, such as `{ start: 1, length: 2, style: { fontSize: 30
 * } }`. Whether it ends within the text isn't checked, since the text isn't visible here.
 */
export const StyleRunSchema = v.object({
  start: Index,
  length: Index,
  style: v.partial(CharacterStyleSchema),
})

export const DerivedGlyphSchema = v.object({
  ...Point.entries,
  commandsBlob: Bytes,
  fontSize: Float,
})

/**
 * `fig` must be present even when `format` is null. The raw lists accept items of any shape, so
 * their content is still unchecked after parsing.
 */
export const NodeSourceSchema = v.object({
  format: v.nullable(v.literal('fig')),
  id: NullableString,
  orderKey: NullableString,
  editedFields: v.array(v.string()),
  fig: v.object({
    rawSize: v.nullable(Point),
    rawTransform: v.nullable(Transform),
    rawNodeFields: UnknownRecord,
    layout: v.nullable(UnknownRecord),
    ...v.entriesFromList(
      ['symbolOverrides', 'componentPropAssignments', 'derivedSymbolData'],
      v.array(v.unknown()),
    ),
    ...v.entriesFromList(
      ['derivedSymbolDataLayoutVersion', 'uniformScaleFactor'],
      v.nullable(Float),
    ),
  }),
})
