/*
 * Turns the override that an instance stores for one layer into changes for that layer's scene
 * node. Fields with equal names are picked as they are, then four converters each contribute one
 * group: paint, shape, layout and text. What the override leaves undefined stays undefined through
 * every converter, so that the merge can tell "not set" from a default value. The node is only
 * read, for what an override refers to without storing it: its strokes with their shape, and its
 * font size.
 */
import type { NodeStroke } from '../../../document/records/paint'
import {
  assignDefined,
  definedEntries,
  isEmpty,
  pickKeys,
} from '../../../document/records/plain-data'
import type { NodeChanges, NodeFields } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import { importArcData, importStrokeCap, importStrokeJoin } from '../import/geometry-fields'
import { importFontStyle, importStyleRuns } from '../import/style-runs'
import { importTextAlignHorizontal, importTextAutoResize } from '../import/text-fields'
import { importBoundVariables } from '../import/variable-bindings'
import {
  importAlignSelf,
  importBlendMode,
  importCounterAlign,
  importLeadingTrim,
  importPositioning,
  importPrimaryAlign,
  importStackMode,
  importStackSizing,
  importStackWrap,
  importTextAlignVertical,
  importTextCase,
  importTextDecoration,
  importTextTruncation,
} from '../values/enums'
import { importEffects, importPaints, importStrokeAlign, importStrokes } from '../values/paints'
import { letterSpacingToPixels, lineHeightToPixels } from '../values/text-metrics'

/**
 * Both sides share the name and the value format of these, so they need no converter. A field that
 * differs in either belongs in one of the functions below.
 */
const SAME_NAME_FIELDS = [
  'visible',
  'opacity',
  'name',
  'locked',
  'cornerRadius',
  'cornerSmoothing',
  'borderTopWeight',
  'borderRightWeight',
  'borderBottomWeight',
  'borderLeftWeight',
  'maxLines',
] as const

/** The fields that an override sets on the node. A field that it lacks sets nothing. */
export function symbolOverrideProps(override: NodeChange, node: NodeFields): NodeChanges {
  const props: NodeChanges = definedEntries(pickKeys(override, SAME_NAME_FIELDS))
  for (const convert of [paintProps, shapeProps, layoutProps, textProps]) {
    assignDefined(props, convert(override, node))
  }
  return props
}

/**
 * Guards the importers, since many of them turn undefined into a default:
 * importStackMode(undefined) is 'NONE', so an override that only renames a frame would also end
 * its auto layout. Only undefined is skipped; false, 0 and an empty list are converted.
 */
function ifPresent<T, R>(value: T | undefined, convert: (value: T) => R): R | undefined {
  return value === undefined ? undefined : convert(value)
}

function paintProps(override: NodeChange, node: NodeFields): NodeChanges {
  const bindings = importBoundVariables(override)
  // An override without bindings must not put an empty object in place of the node's own.
  return {
    boundVariables: isEmpty(bindings) ? undefined : bindings,
    fills: ifPresent(override.fillPaints, importPaints),
    strokes: strokeProps(override, node),
    effects: ifPresent(override.effects, importEffects),
    blendMode: ifPresent(override.blendMode, importBlendMode),
    independentStrokeWeights: override.borderStrokeWeightsIndependent,
  }
}

/** An override stores only what it changes: a recolored stroke keeps its weight and shape. */
function strokeProps(override: NodeChange, node: NodeFields): NodeStroke[] | undefined {
  const { strokePaints } = override
  // Holds only the fields that the override sets, because a key with the value undefined would
  // erase the stroke's own value when spread below. Cap and join are read from the whole override,
  // so their callbacks ignore the value.
  const shape = definedEntries({
    weight: override.strokeWeight,
    align: ifPresent(override.strokeAlign, importStrokeAlign),
    cap: ifPresent(override.strokeCap, () => importStrokeCap(override, null)),
    join: ifPresent(override.strokeJoin, () => importStrokeJoin(override, null)),
    dashPattern: override.dashPattern,
  })
  if (!strokePaints) {
    // Without new paints, the shape applies to each stroke that the node has. The strokes are
    // copied, so the node's own stay unchanged.
    return isEmpty(shape) ? undefined : node.strokes.map((stroke) => ({ ...stroke, ...shape }))
  }
  const { strokeCap, strokeJoin, dashPattern, strokes } = node
  // Later spreads win: the first stroke of the node beats the fallback, the override's shape beats
  // both, and the paint's color comes last. For a node with a stroke of weight 4, a new paint
  // alone keeps 4, and a paint with strokeWeight 2 gives 2. Every new paint takes its shape from
  // the first stroke; a node without strokes leaves the fallback.
  return importStrokes(strokePaints, 1, undefined, strokeCap, strokeJoin, dashPattern).map(
    ({ color, opacity, visible, ...fallback }) => ({
      ...fallback,
      ...strokes[0],
      ...shape,
      ...{ color, opacity, visible },
    }),
  )
}

/**
 * The mask flag has the opposite sense: frameMaskDisabled false gives clipsContent true.
 */
function shapeProps(override: NodeChange): NodeChanges {
  return {
    width: override.size?.x,
    height: override.size?.y,
    topLeftRadius: override.rectangleTopLeftCornerRadius,
    topRightRadius: override.rectangleTopRightCornerRadius,
    bottomRightRadius: override.rectangleBottomRightCornerRadius,
    bottomLeftRadius: override.rectangleBottomLeftCornerRadius,
    independentCorners: override.rectangleCornerRadiiIndependent,
    arcData: ifPresent(override.arcData, importArcData),
    clipsContent: ifPresent(override.frameMaskDisabled, (disabled) => !disabled),
  }
}

/**
 * The vertical padding sets just the top and the horizontal one just the left; bottom and right
 * have fields of their own.
 */
function layoutProps(override: NodeChange): NodeChanges {
  return {
    layoutMode: ifPresent(override.stackMode, importStackMode),
    itemSpacing: override.stackSpacing,
    primaryAxisSizing: ifPresent(override.stackPrimarySizing, importStackSizing),
    counterAxisSizing: ifPresent(override.stackCounterSizing, importStackSizing),
    primaryAxisAlign: ifPresent(override.stackPrimaryAlignItems, importPrimaryAlign),
    counterAxisAlign: ifPresent(override.stackCounterAlignItems, importCounterAlign),
    layoutWrap: ifPresent(override.stackWrap, importStackWrap),
    layoutGrow: override.stackChildPrimaryGrow,
    layoutAlignSelf: ifPresent(override.stackChildAlignSelf, importAlignSelf),
    layoutPositioning: ifPresent(override.stackPositioning, importPositioning),
    paddingTop: override.stackVerticalPadding,
    paddingBottom: override.stackPaddingBottom,
    paddingLeft: override.stackHorizontalPadding,
    paddingRight: override.stackPaddingRight,
  }
}

function textProps(override: NodeChange, node: NodeFields): NodeChanges {
  // The style runs need a font size even if the override has none, so the node's fills in.
  // textMetricProps gets the override without it, which keeps fontSize out of the changes.
  const { fontName, fontSize = node.fontSize } = override
  return {
    text: override.textData?.characters,
    // The original's runs don't fit another text.
    styleRuns: ifPresent(override.textData, () => importStyleRuns({ ...override, fontSize })),
    fontFamily: fontName?.family || undefined,
    ...(fontName?.style && importFontStyle(fontName.style)),
    ...textMetricProps(override, node),
    textAlignHorizontal: ifPresent(override.textAlignHorizontal, importTextAlignHorizontal),
    textAlignVertical: ifPresent(override.textAlignVertical, importTextAlignVertical),
    textCase: ifPresent(override.textCase, importTextCase),
    leadingTrim: ifPresent(override.leadingTrim, importLeadingTrim),
    textAutoResize: ifPresent(override.textAutoResize, importTextAutoResize),
    textTruncation: ifPresent(override.textTruncation, importTextTruncation),
    textDecoration: ifPresent(override.textDecoration, importTextDecoration),
  }
}

/** A relative line height or letter spacing refers to the font size that the text has then. */
export function textMetricProps(
  { fontSize, lineHeight, letterSpacing }: NodeChange,
  node: NodeFields,
): NodeChanges {
  // With 20 in the override and 10 on the node, relative values are computed from 20; without a
  // size in the override, from 10. The result passes on the override's fontSize, not this one.
  const size = fontSize ?? node.fontSize
  return {
    fontSize,
    lineHeight: lineHeight && lineHeightToPixels(lineHeight, size),
    letterSpacing: letterSpacing && letterSpacingToPixels(letterSpacing, size),
  }
}
