import * as v from 'valibot'

// The records that node fields are made of, as they arrive from the clipboard.

export const Finite = v.pipe(v.number(), v.finite())
export const NullableString = v.nullable(v.string())
export const StringRecord = v.record(v.string(), v.string())
export const UnknownRecord = v.record(v.string(), v.unknown())

const Index = v.pipe(v.number(), v.integer(), v.minValue(0))
const Bytes = v.custom<Uint8Array>((value) => value instanceof Uint8Array)
const Point = v.object({ x: Finite, y: Finite })
const Color = v.object({ r: Finite, g: Finite, b: Finite, a: Finite })
const Transform = v.object(v.entriesFromList(['m00', 'm01', 'm02', 'm10', 'm11', 'm12'], Finite))
const WindingRule = v.picklist(['NONZERO', 'EVENODD'])

export const StrokeJoinSchema = v.picklist(['MITER', 'BEVEL', 'ROUND'])
export const HandleMirroringSchema = v.picklist(['NONE', 'ANGLE', 'ANGLE_AND_LENGTH'])

export const BlendModeSchema = v.picklist([
  'PASS_THROUGH',
  'NORMAL',
  'DARKEN',
  'MULTIPLY',
  'COLOR_BURN',
  'LIGHTEN',
  'SCREEN',
  'COLOR_DODGE',
  'OVERLAY',
  'SOFT_LIGHT',
  'HARD_LIGHT',
  'DIFFERENCE',
  'EXCLUSION',
  'HUE',
  'SATURATION',
  'COLOR',
  'LUMINOSITY',
])

const FillPaintSchema = v.object({
  type: v.picklist([
    'SOLID',
    'GRADIENT_LINEAR',
    'GRADIENT_RADIAL',
    'GRADIENT_ANGULAR',
    'GRADIENT_DIAMOND',
    'IMAGE',
    'PATTERN',
    'NOISE',
    'CUSTOM',
  ]),
  color: Color,
  opacity: Finite,
  visible: v.boolean(),
  blendMode: v.optional(BlendModeSchema),
  gradientStops: v.optional(v.array(v.object({ color: Color, position: Finite }))),
  imageScaleMode: v.optional(v.picklist(['FILL', 'FIT', 'CROP', 'TILE'])),
  ...v.entriesFromList(['gradientTransform', 'imageTransform'], v.optional(Transform)),
  ...v.entriesFromList(['scale', 'spacing', 'density'], v.optional(Finite)),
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
  weight: Finite,
  opacity: Finite,
  visible: v.boolean(),
  align: v.picklist(['INSIDE', 'CENTER', 'OUTSIDE']),
  cap: v.optional(v.string()),
  join: v.optional(StrokeJoinSchema),
  dashPattern: v.optional(v.array(Finite)),
})

export const EffectSchema = v.object({
  type: v.picklist([
    'DROP_SHADOW',
    'INNER_SHADOW',
    'LAYER_BLUR',
    'BACKGROUND_BLUR',
    'FOREGROUND_BLUR',
  ]),
  color: Color,
  offset: Point,
  radius: Finite,
  spread: Finite,
  visible: v.boolean(),
  blendMode: v.optional(BlendModeSchema),
  showShadowBehindNode: v.optional(v.boolean()),
})

export const LayoutGridSchema = v.looseObject({ color: v.optional(Color) })

export const GeometryPathSchema = v.object({
  windingRule: WindingRule,
  commandsBlob: Bytes,
  fills: v.optional(v.array(FillPaintSchema)),
})

export const VectorNetworkSchema = v.object({
  vertices: v.array(
    v.object({
      ...Point.entries,
      handleMirroring: v.optional(HandleMirroringSchema),
      strokeCap: v.optional(v.string()),
      strokeJoin: v.optional(StrokeJoinSchema),
    }),
  ),
  segments: v.array(v.object({ start: Index, end: Index, tangentStart: Point, tangentEnd: Point })),
  regions: v.array(v.object({ windingRule: WindingRule, loops: v.array(v.array(Index)) })),
})

export const CharacterStyleSchema = v.object({
  fontFamily: v.string(),
  textLanguage: NullableString,
  textDecoration: v.picklist(['NONE', 'UNDERLINE', 'STRIKETHROUGH']),
  textDecorationStyle: v.picklist(['SOLID', 'WAVY', 'DOTTED']),
  fontVariations: v.array(v.object({ axis: v.string(), value: Finite })),
  fontFeatures: v.array(v.object({ tag: v.string(), enabled: v.boolean() })),
  ...v.entriesFromList(['fontWeight', 'fontSize', 'letterSpacing'], Finite),
  ...v.entriesFromList(['italic', 'textDecorationSkipInk'], v.boolean()),
  ...v.entriesFromList(
    ['lineHeight', 'textDecorationThickness', 'textUnderlineOffset'],
    v.nullable(Finite),
  ),
  ...v.entriesFromList(['fills', 'textDecorationFills'], v.array(FillPaintSchema)),
})

export const StyleRunSchema = v.object({
  start: Index,
  length: Index,
  style: v.partial(CharacterStyleSchema),
})

export const DerivedGlyphSchema = v.object({
  ...Point.entries,
  commandsBlob: Bytes,
  fontSize: Finite,
})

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
      v.nullable(Finite),
    ),
  }),
})
