/*
 * Builds the props of a component tag in the engine format. nodeJsxProps joins the name, the
 * layout props, the visual props, one group per visible effect, and last the props of the text or
 * shape. The helpers return records whose undefined values are dropped, so a prop appears only
 * when it says something beyond the default. Values shared with the Tailwind path, such as radii
 * and single fills, come from the same helpers.
 */
import { colorToHex } from '../../document/color/css-color'
import type { NodeEffect } from '../../document/records/paint'
import { unless } from '../../document/records/plain-data'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { defaultFontSize, defaultFontWeight } from '../../document/records/text-style'
import { resolveTextDirection } from '../../document/text/text-direction'
import { roundTo } from '../../render/paths/write-path-data'
import type { JsxProp, PropRecord } from './jsx-syntax'
import { layoutProps } from './layout-props'
import {
  customFontFamily,
  customName,
  isShadow,
  layoutFlags,
  radiusValues,
  singleSolidFillColor,
  singleVisibleStroke,
} from './node-values'
import { ifAbove, presentEntries } from './omit-defaults'

// The defaults of the <Star> and <Polygon> tags, which differ from those of a new node.
const STAR_POINTS = 5
const STAR_INNER_RADIUS = 0.382
const POLYGON_POINTS = 3

/**
 * Looked up before the numeric fallback: 700 is written as "bold", a weight without a name as a
 * number, and the default weight not at all.
 */
const WEIGHT_NAMES = new Map([
  [500, 'medium'],
  [700, 'bold'],
])

/** The props of the engine format: every design property that differs from its default. */
export function nodeJsxProps(node: SceneNode, graph: NodeLookup): JsxProp[] {
  // The result is a list of pairs, not a record, so two visible shadows keep one entry each
  // instead of the second replacing the first.
  return [
    ...presentEntries({ name: customName(node) }),
    ...layoutProps(node, layoutFlags(node, graph)),
    ...presentEntries(visualProps(node)),
    ...node.effects.filter(({ visible }) => visible).flatMap(effectProps),
    ...presentEntries(node.type === 'TEXT' ? textProps(node) : shapeProps(node)),
  ]
}

function visualProps(node: SceneNode): PropRecord {
  // Two visible strokes count as none here, and then colour, width and dash are all omitted.
  const stroke = singleVisibleStroke(node.strokes)
  // Neither of these two modes is written out; COLOR_BURN, for example, becomes "color_burn".
  const blends = node.blendMode !== 'PASS_THROUGH' && node.blendMode !== 'NORMAL'
  // A text's fill is its glyph colour, so bg stays undefined and textProps writes color instead.
  // Opacity and rotation are rounded to two decimals, 0.456 to 0.46.
  return {
    bg: node.type === 'TEXT' ? undefined : singleSolidFillColor(node.fills),
    stroke: stroke?.color,
    strokeWidth: unless(1, stroke?.weight),
    strokeDash: stroke?.dash,
    ...radiusProps(node),
    cornerSmoothing: ifAbove(0, node.cornerSmoothing),
    opacity: node.opacity < 1 ? roundTo(node.opacity, 2) : undefined,
    rotate: node.rotation === 0 ? undefined : roundTo(node.rotation, 2),
    blendMode: blends ? node.blendMode.toLowerCase() : undefined,
    overflow: node.clipsContent ? 'hidden' : undefined,
  }
}

function radiusProps(node: SceneNode): PropRecord {
  const radii = radiusValues(node)
  // Four radii of 8 give rounded={8}. Radii of 12, 12, 0, 0 give only roundedTL and roundedTR. An
  // empty list has a set size of 0 and falls through to four undefined values.
  if (new Set(radii).size === 1) return { rounded: radii[0] }
  // The radii run clockwise from the top left, so bottom right comes before bottom left.
  const [roundedTL, roundedTR, roundedBR, roundedBL] = radii.map((radius) => ifAbove(0, radius))
  return { roundedTL, roundedTR, roundedBR, roundedBL }
}

function effectProps(effect: NodeEffect): JsxProp[] {
  if (isShadow(effect)) return [['shadow', shadowPropValue(effect)]]
  const isBlur = effect.type === 'LAYER_BLUR' || effect.type === 'BACKGROUND_BLUR'
  // An effect with no matching prop, such as NOISE, gives an empty list that flatMap drops.
  return isBlur ? [['blur', effect.radius]] : []
}

/**
 * An offset of -1, 2 with radius 4 reads "-1 2 4 #00000040", the last two digits being the alpha.
 */
function shadowPropValue({ offset, radius, color }: NodeEffect): string {
  return `${offset.x} ${offset.y} ${radius} ${colorToHex(color)}`
}

/**
 * A maxLines value stands in for truncate: ending truncation with two lines gives only
 * maxLines={2}, and truncate appears when maxLines is null. A null lineHeight is omitted.
 */
function textProps(node: SceneNode): PropRecord {
  return {
    size: unless(defaultFontSize, node.fontSize),
    font: customFontFamily(node),
    weight: WEIGHT_NAMES.get(node.fontWeight) ?? unless(defaultFontWeight, node.fontWeight),
    dir: resolveTextDirection(node) === 'RTL' ? 'rtl' : undefined,
    textAlign: unless('LEFT', node.textAlignHorizontal)?.toLowerCase(),
    lineHeight: node.lineHeight ?? undefined,
    letterSpacing: unless(0, node.letterSpacing),
    textDecoration: unless('NONE', node.textDecoration)?.toLowerCase(),
    textCase: unless('ORIGINAL', node.textCase)?.toLowerCase(),
    maxLines: node.maxLines ?? undefined,
    truncate: unless(false, node.textTruncation === 'ENDING' && node.maxLines === null),
    color: singleSolidFillColor(node.fills),
  }
}

/**
 * A star with 6 points gets points={6}, one with 5 gets no such prop. Other shapes have nothing to
 * add.
 */
function shapeProps({ type, pointCount, starInnerRadius }: SceneNode): PropRecord {
  if (type === 'POLYGON') return { points: unless(POLYGON_POINTS, pointCount) }
  if (type !== 'STAR') return {}
  return {
    points: unless(STAR_POINTS, pointCount),
    innerRadius: unless(STAR_INNER_RADIUS, starInnerRadius),
  }
}
