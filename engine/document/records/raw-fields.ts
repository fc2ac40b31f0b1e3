/*
 * Decides which raw values kept from an import still hold after a node has been edited. The names
 * in `source.editedFields` are looked up in a table that leads from node fields to raw fields, and
 * the resulting set of stale names filters `rawNodeFields`. The raw size and transform are stored
 * apart from that record and have their own field lists. Staleness is worked out on each call and
 * nothing is deleted from the source, so code that reads `source.fig` directly also sees stale
 * values.
 */
import type { FigSourceData, NodeSource } from './node-source'
import { omitKeys } from './plain-data'

interface HasSource {
  source: NodeSource
}

/**
 * `rawSize` and `rawTransform` are not entries of `rawNodeFields`, so the table below can't reach
 * them; `liveFigSource` checks these two lists instead. Each value is dropped whole: an edit of
 * `width` alone also gives up the raw height.
 */
const RAW_SIZE_FIELDS = ['width', 'height']
const RAW_TRANSFORM_FIELDS = ['x', 'y', 'rotation', 'flipX', 'flipY']
/**
 * These go stale together on an edit of the text, its style runs or a style field built with
 * `withTextLayout`, because such an edit can change how the text is laid out.
 */
const TEXT_LAYOUT_RAW_FIELDS = [
  'textData',
  'derivedTextData',
  'textUserLayoutVersion',
  'textExplicitLayoutVersion',
]
const STROKE_GEOMETRY_RAW_FIELDS = ['strokeGeometry', 'vectorData']

/**
 * Puts the field's own raw names first and the shared ones after them:
 * `withTextLayout('fontSize')` gives five names, `fontSize` and the four above.
 */
const withTextLayout = (...fields: string[]) => [...fields, ...TEXT_LAYOUT_RAW_FIELDS]
const withStrokeGeometry = (...fields: string[]) => [...fields, ...STROKE_GEOMETRY_RAW_FIELDS]

/** For each node field, the raw fields that an edit of it makes stale. */
const RAW_FIELD_INVALIDATIONS: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries({
    fillStyleId: ['styleIdForFill'],
    strokeStyleId: ['styleIdForStrokeFill'],
    textStyleId: ['styleIdForText'],
    effectStyleId: ['styleIdForEffect'],
    gridStyleId: ['styleIdForGrid'],
    fills: ['fillPaints', 'backgroundPaints', 'backgroundColor'],
    strokes: ['strokePaints'],
    effects: ['effects'],
    layoutGrids: ['layoutGrids'],
    exportSettings: ['exportSettings'],
    cornerRadius: ['cornerRadius'],
    independentCorners: ['rectangleCornerRadiiIndependent'],
    topLeftRadius: ['rectangleTopLeftCornerRadius', 'rectangleCornerRadiiIndependent'],
    topRightRadius: ['rectangleTopRightCornerRadius', 'rectangleCornerRadiiIndependent'],
    bottomLeftRadius: ['rectangleBottomLeftCornerRadius', 'rectangleCornerRadiiIndependent'],
    bottomRightRadius: ['rectangleBottomRightCornerRadius', 'rectangleCornerRadiiIndependent'],
    cornerSmoothing: ['cornerSmoothing'],
    borderTopWeight: withStrokeGeometry('borderTopWeight'),
    borderRightWeight: withStrokeGeometry('borderRightWeight'),
    borderBottomWeight: withStrokeGeometry('borderBottomWeight'),
    borderLeftWeight: withStrokeGeometry('borderLeftWeight'),
    independentStrokeWeights: withStrokeGeometry(
      'borderStrokeWeightsIndependent',
      'borderTopWeight',
      'borderRightWeight',
      'borderBottomWeight',
      'borderLeftWeight',
    ),
    strokeWeight: withStrokeGeometry('strokeWeight'),
    strokeJoin: withStrokeGeometry('strokeJoin'),
    strokeMiterLimit: withStrokeGeometry('miterLimit'),
    strokeCap: STROKE_GEOMETRY_RAW_FIELDS,
    dashPattern: STROKE_GEOMETRY_RAW_FIELDS,
    text: TEXT_LAYOUT_RAW_FIELDS,
    styleRuns: TEXT_LAYOUT_RAW_FIELDS,
    fontSize: withTextLayout('fontSize'),
    fontFamily: withTextLayout('fontName', 'fontVersion'),
    fontWeight: withTextLayout('semanticWeight'),
    italic: withTextLayout('semanticItalic'),
    lineHeight: withTextLayout('lineHeight'),
    letterSpacing: withTextLayout('letterSpacing', 'textTracking'),
    textAutoResize: withTextLayout('textAutoResize'),
    textDecorationStyle: withTextLayout('textDecorationStyle'),
    textDecorationThickness: withTextLayout('textDecorationThickness'),
    textDecorationFills: withTextLayout('textDecorationFillPaints'),
    textUnderlineOffset: withTextLayout('textUnderlineOffset'),
    leadingTrim: withTextLayout('leadingTrim'),
    maxLines: withTextLayout('maxLines'),
    fontVariations: withTextLayout('fontVariations'),
    fontFeatures: withTextLayout(
      'fontVariantCommonLigatures',
      'fontVariantContextualLigatures',
      'toggledOnOTFeatures',
      'toggledOffOTFeatures',
    ),
    minWidth: ['minSize'],
    minHeight: ['minSize'],
    maxWidth: ['maxSize'],
    maxHeight: ['maxSize'],
    vectorNetwork: ['vectorData', 'fillGeometry', 'strokeGeometry'],
    fillGeometry: ['fillGeometry', 'vectorData'],
    strokeGeometry: ['strokeGeometry', 'vectorData'],
    isMask: ['mask'],
    maskType: ['maskType'],
    maskIsOutline: ['maskIsOutline'],
    componentPropertyDefinitions: ['componentPropDefs'],
    componentPropertyReferences: ['componentPropRefs'],
    componentPropertyAssignments: ['componentPropAssignments'],
    variantPropSpecs: ['variantPropSpecs'],
  }),
)

/**
 * A field without a table entry, such as `name`, adds nothing, and a raw name reached twice counts
 * once: `topLeftRadius` and `topRightRadius` list four names but yield three, since both include
 * `rectangleCornerRadiiIndependent`.
 */
export function invalidatedRawFields(editedFields: readonly string[] = []): Set<string> {
  return new Set(editedFields.flatMap((field) => RAW_FIELD_INVALIDATIONS.get(field) ?? []))
}

/** The kept raw fields that no edit has made stale; the stored record itself when none is. */
export function liveRawNodeFields({ source }: HasSource): Record<string, unknown> {
  const stale = invalidatedRawFields(source.editedFields)
  const { rawNodeFields } = source.fig
  // The values are shared with the stored record in either case, so a caller must not change them
  // in place. Stale names that the record doesn't hold have no effect.
  return stale.size === 0 ? rawNodeFields : omitKeys(rawNodeFields, [...stale])
}

/** The node's imported data without what its edits have made stale. */
export function liveFigSource(node: HasSource): FigSourceData {
  const { fig, editedFields } = node.source
  // One edited field out of a list is enough to drop the raw value that depends on it.
  const anyEdited = (fields: string[]) => fields.some((field) => editedFields.includes(field))
  return {
    ...fig,
    rawNodeFields: liveRawNodeFields(node),
    rawSize: anyEdited(RAW_SIZE_FIELDS) ? null : fig.rawSize,
    rawTransform: anyEdited(RAW_TRANSFORM_FIELDS) ? null : fig.rawTransform,
  }
}

/**
 * A kept raw value, or undefined when it is absent or stale. Cheap enough to call while drawing.
 */
export function readLiveRawField({ source }: HasSource, name: string): unknown {
  // Looking up the value first spares building the set when there is nothing to return, as for a
  // node made in the engine, whose raw record starts empty. A stored `null` counts as present and
  // is returned as `null`.
  const value = source.fig.rawNodeFields[name]
  if (value === undefined) return undefined
  return invalidatedRawFields(source.editedFields).has(name) ? undefined : value
}
