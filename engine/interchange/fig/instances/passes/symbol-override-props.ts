/*
 * Turns an override, a change that stores just the fields it sets, into scene-node fields.
 * `symbolOverrideProps` first takes the fields that need no conversion and then merges in the
 * results of four converters, for paints, shape, layout and text. The converters depend on nothing
 * but the override and leave a field undefined where it stores no value. `textMetricProps` is also
 * exported, since it works on any change that has text metrics.
 */
import {
  assignDefined,
  definedEntries,
  isEmpty,
  pickKeys,
} from '../../../../document/records/plain-data'
import type { NodeChanges } from '../../../../document/records/scene-node'
import type { NodeChange } from '../../../kiwi/node-change'
import { importArcData } from '../../import/geometry-fields'
import { importFontStyle, importStyleRuns } from '../../import/style-runs'
import { importTextAlignHorizontal, importTextAutoResize } from '../../import/text-fields'
import { importBoundVariables } from '../../import/variable-bindings'
import {
  importAlignSelf,
  importCounterAlign,
  importPrimaryAlign,
  importStackSizing,
  importTextDecoration,
} from '../../values/enums'
import { nonEmpty } from '../../values/non-empty'
import { importEffects, importPaints, importStrokes } from '../../values/paints'
import { letterSpacingToPixels, lineHeightToPixels } from '../../values/text-metrics'

/**
 * Name and value carry over as they are for these fields. A field whose name, unit or meaning
 * differs belongs in one of the converters, as `stackSpacing`, which becomes `itemSpacing`.
 */
const SAME_NAME_FIELDS = [
  'visible',
  'opacity',
  'name',
  'locked',
  'cornerRadius',
  'borderTopWeight',
  'borderRightWeight',
  'borderBottomWeight',
  'borderLeftWeight',
  'maxLines',
] as const

/** The node fields that an override sets. A field that it lacks sets nothing. */
export function symbolOverrideProps(override: NodeChange): NodeChanges {
  const props: NodeChanges = definedEntries(pickKeys(override, SAME_NAME_FIELDS))
  for (const convert of [paintProps, shapeProps, layoutProps, textProps]) {
    assignDefined(props, convert(override))
  }
  return props
}

/**
 * Tests for undefined and not for truthiness, so that false and 0 still reach the converter. A
 * `frameMaskDisabled` of false must give a `clipsContent` of true.
 */
function ifPresent<T, R>(value: T | undefined, convert: (value: T) => R): R | undefined {
  return value === undefined ? undefined : convert(value)
}

function paintProps(override: NodeChange): NodeChanges {
  const { fillPaints, strokePaints, strokeWeight, strokeAlign } = override
  // Bindings are read just for an override that has paints. Without any, `boundVariables` stays
  // undefined, so the override does not replace the target's bindings with an empty record.
  const bindings = fillPaints || strokePaints ? importBoundVariables(override) : {}
  // An empty paint list is truthy and is still converted, so an override can remove paints. The
  // stroke weight and alignment count here only along with `strokePaints`.
  return {
    fills: fillPaints && importPaints(fillPaints),
    strokes: strokePaints && importStrokes(strokePaints, strokeWeight, strokeAlign),
    boundVariables: isEmpty(bindings) ? undefined : bindings,
    effects: ifPresent(override.effects, importEffects),
    independentStrokeWeights: override.borderStrokeWeightsIndependent,
  }
}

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

function layoutProps(override: NodeChange): NodeChanges {
  // The vertical and horizontal paddings serve both sides unless the far side has its own. A
  // vertical padding of 8 with a bottom padding of 0 gives 8 and 0, because `??` keeps the zero.
  return {
    itemSpacing: override.stackSpacing,
    primaryAxisSizing: ifPresent(override.stackPrimarySizing, importStackSizing),
    counterAxisSizing: ifPresent(override.stackCounterSizing, importStackSizing),
    primaryAxisAlign: ifPresent(override.stackPrimaryAlignItems, importPrimaryAlign),
    counterAxisAlign: ifPresent(override.stackCounterAlignItems, importCounterAlign),
    layoutGrow: override.stackChildPrimaryGrow,
    layoutAlignSelf: ifPresent(override.stackChildAlignSelf, importAlignSelf),
    layoutPositioning: ifPresent(override.stackPositioning, (positioning) =>
      positioning === 'ABSOLUTE' ? positioning : 'AUTO',
    ),
    paddingTop: override.stackVerticalPadding,
    paddingBottom: override.stackPaddingBottom ?? override.stackVerticalPadding,
    paddingLeft: override.stackHorizontalPadding,
    paddingRight: override.stackPaddingRight ?? override.stackHorizontalPadding,
  }
}

function textProps(override: NodeChange): NodeChanges {
  const { fontName } = override
  // An empty family or style name counts as absent.
  return {
    text: override.textData?.characters,
    styleRuns: nonEmpty(importStyleRuns(override)),
    fontFamily: fontName?.family || undefined,
    ...(fontName?.style && importFontStyle(fontName.style)),
    ...textMetricProps(override),
    textAlignHorizontal: ifPresent(override.textAlignHorizontal, importTextAlignHorizontal),
    textAutoResize: ifPresent(override.textAutoResize, importTextAutoResize),
    textTruncation: ifPresent(override.textTruncation, (truncation) =>
      truncation === 'ENDING' ? truncation : 'DISABLED',
    ),
    textDecoration: ifPresent(override.textDecoration, importTextDecoration),
  }
}

/**
 * Both conversions get the font size of the same change, which is undefined if the change stores a
 * line height or letter spacing without a size.
 */
export function textMetricProps({ fontSize, lineHeight, letterSpacing }: NodeChange): NodeChanges {
  return {
    fontSize,
    lineHeight: lineHeight && lineHeightToPixels(lineHeight, fontSize),
    letterSpacing: letterSpacing && letterSpacingToPixels(letterSpacing, fontSize),
  }
}
