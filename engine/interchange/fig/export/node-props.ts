/*
 * Turns a node's look into change fields: paints, strokes, corners, effects, text, style
 * references and layout grids. `serializeNodeProps` merges what the helpers return and filters it
 * once, so a helper leaves a field out by setting it to undefined. Paints are converted in the
 * node's order and then bound to variables by index. Live raw fields decide whether some stroke
 * defaults are written and whether the effects are left to the raw list.
 */
import { DEFAULT_MITER_LIMIT, type LayoutGrid } from '../../../document/records/paint'
import { definedEntries, isRecord, pickKeys, unless } from '../../../document/records/plain-data'
import { liveRawNodeFields, readLiveRawField } from '../../../document/records/raw-fields'
import type { SceneNode } from '../../../document/records/scene-node'
import { parseGuid } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiPaint } from '../../kiwi/values'
import { nonEmpty } from '../values/non-empty'
import { safeColor } from '../values/paint-color'
import { effectToKiwi, fillToKiwiPaint } from '../values/paints'
import { paintBindingKey } from '../values/variable-fields'
import type { FigExportContext } from './export-context'
import { serializeTextProps } from './text/text-props'
import { bindPaintColorVariable } from './variables'

/**
 * The set holds `unknown` so that the unchecked `type` of a raw effect can be looked up without a
 * cast.
 */
const MODELED_EFFECT_TYPES = new Set<unknown>([
  'DROP_SHADOW',
  'INNER_SHADOW',
  'LAYER_BLUR',
  'BACKGROUND_BLUR',
  'FOREGROUND_BLUR',
])

const BORDER_WEIGHTS = [
  'borderTopWeight',
  'borderRightWeight',
  'borderBottomWeight',
  'borderLeftWeight',
] as const

/** Serializes the node's appearance. Most fields are left out at their default. */
export function serializeNodeProps(context: FigExportContext, node: SceneNode): NodeChange {
  const fills = node.fills.map((fill) => fillToKiwiPaint(fill, node))
  const fillPaints = bindPaints(context, node, 'fills', fills)
  // `frameMaskDisabled` is the inverse of `clipsContent` and is written at either value, except on
  // vectors, which leave it out.
  return definedEntries({
    blendMode: unless('PASS_THROUGH', node.blendMode),
    fillPaints: nonEmpty(fillPaints),
    ...serializeStrokes(context, node),
    ...serializeCornerRadii(node),
    effects: hasUnmodeledEffects(node) ? undefined : nonEmpty(node.effects.map(effectToKiwi)),
    ...(node.type === 'TEXT' && serializeTextProps(context, node)),
    frameMaskDisabled: node.type === 'VECTOR' ? undefined : !node.clipsContent,
    ...serializeStyleIds(node),
    horizontalConstraint: unless('MIN', node.horizontalConstraint),
    verticalConstraint: unless('MIN', node.verticalConstraint),
    arcData: node.arcData ? { ...node.arcData } : undefined,
    count: node.type === 'POLYGON' || node.type === 'STAR' ? node.pointCount : undefined,
    starInnerScale: node.type === 'STAR' ? node.starInnerRadius : undefined,
    autoRename: unless(true, node.autoRename),
  })
}

function bindPaints(
  context: FigExportContext,
  node: SceneNode,
  list: 'fills' | 'strokes',
  paints: KiwiPaint[],
): KiwiPaint[] {
  // The binding is found by list and position, so `paints` must match the node's own list one to
  // one: the second stroke uses the key for index 1. Dropping or reordering paints before this
  // step would give them each other's variables.
  return paints.map((paint, index) =>
    bindPaintColorVariable(context, paint, node.boundVariables[paintBindingKey(list, index)]),
  )
}

/** Effect types that the engine does not model have parameters that only the raw list holds. */
function hasUnmodeledEffects(node: SceneNode): boolean {
  // One effect of another type is enough to leave out the whole list, modeled effects included,
  // since a list built from the node would lack that effect's parameters.
  const raw = readLiveRawField(node, 'effects')
  return (
    Array.isArray(raw) &&
    raw.some((effect) => isRecord(effect) && !MODELED_EFFECT_TYPES.has(effect.type))
  )
}

export function strokesToKiwiPaints(context: FigExportContext, node: SceneNode): KiwiPaint[] {
  // Each stroke, hidden ones included, gives one solid paint at its own index, which `bindPaints`
  // relies on.
  const paints = node.strokes.map(({ color, opacity, visible }) => ({
    type: 'SOLID',
    color: safeColor(color),
    opacity,
    visible,
    blendMode: 'NORMAL',
  }))
  return bindPaints(context, node, 'strokes', paints)
}

/** The format has one weight, alignment, cap, join and dash pattern for all of a node's strokes. */
function serializeStrokes(context: FigExportContext, node: SceneNode): NodeChange {
  const { strokeMiterLimit } = node
  // The first stroke stands for all; later ones add only their paints. Without strokes, the cap,
  // join and dash pattern come from the node, while weight and alignment are left out.
  const [stroke] = node.strokes
  const strokeJoin = stroke?.join ?? node.strokeJoin
  // A join or miter limit among the live raw fields is written even at its default. Otherwise
  // MITER and `DEFAULT_MITER_LIMIT` are left out.
  const raw = liveRawNodeFields(node)
  return {
    strokePaints: nonEmpty(strokesToKiwiPaints(context, node)),
    strokeWeight: stroke?.weight,
    strokeAlign: stroke?.align,
    strokeCap: unless('NONE', stroke?.cap ?? node.strokeCap),
    strokeJoin: 'strokeJoin' in raw ? strokeJoin : unless('MITER', strokeJoin),
    miterLimit:
      'miterLimit' in raw ? strokeMiterLimit : unless(DEFAULT_MITER_LIMIT, strokeMiterLimit),
    dashPattern: nonEmpty(stroke?.dashPattern ?? node.dashPattern),
    ...(node.independentStrokeWeights && {
      borderStrokeWeightsIndependent: true,
      ...pickKeys(node, BORDER_WEIGHTS),
    }),
  }
}

export function serializeCornerRadii(node: SceneNode): NodeChange {
  const corners = {
    rectangleTopLeftCornerRadius: node.topLeftRadius,
    rectangleTopRightCornerRadius: node.topRightRadius,
    rectangleBottomLeftCornerRadius: node.bottomLeftRadius,
    rectangleBottomRightCornerRadius: node.bottomRightRadius,
  }
  // One rounded corner is enough to write all four radii: with only `topLeftRadius` at 8, the
  // others are written as 0. Independent corners are written even if all of them are 0.
  const hasCorners = node.independentCorners || Object.values(corners).some((radius) => radius > 0)
  return {
    cornerRadius: node.cornerRadius > 0 ? node.cornerRadius : undefined,
    ...(hasCorners && { rectangleCornerRadiiIndependent: node.independentCorners, ...corners }),
    cornerSmoothing: node.cornerSmoothing > 0 ? node.cornerSmoothing : undefined,
  }
}

export function serializeStyleIds(node: SceneNode): NodeChange {
  // An empty id counts as no style, just like null.
  const toReference = (id: string | null) => (id ? { guid: parseGuid(id) } : undefined)
  return {
    styleType: node.sharedStyleType ?? undefined,
    styleIdForFill: toReference(node.fillStyleId),
    styleIdForStrokeFill: toReference(node.strokeStyleId),
    styleIdForText: toReference(node.textStyleId),
    styleIdForEffect: toReference(node.effectStyleId),
    styleIdForGrid: toReference(node.gridStyleId),
    layoutGrids: nonEmpty(node.layoutGrids.map(layoutGridToKiwi)),
  }
}

/** Converts `count`, `alignment` and the COLUMNS and ROWS patterns, which the format lacks. */
function layoutGridToKiwi(grid: LayoutGrid): LayoutGrid {
  // The clone keeps the change from sharing nested objects with the node. A COLUMNS grid with a
  // count of 5 becomes STRIPES on axis X with `numSections` 5, and ROWS gives axis Y. The new
  // pattern is spread last so that it replaces the one in `fields`; other patterns stay as they
  // are.
  const { count, alignment, ...fields } = structuredClone(grid)
  const isStripes = fields.pattern === 'COLUMNS' || fields.pattern === 'ROWS'
  return {
    ...fields,
    ...definedEntries({ numSections: count, type: alignment }),
    ...(isStripes && { pattern: 'STRIPES', axis: fields.pattern === 'ROWS' ? 'Y' : 'X' }),
  }
}
