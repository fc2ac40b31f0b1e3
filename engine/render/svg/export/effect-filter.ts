/*
 * Turns a node's shadows and layer blur into a single SVG filter, adds it to the export's
 * definitions and returns the reference to it. The effects become a chain of primitives in the
 * order of the node's list. The chain relies on an SVG default: a primitive without `in` reads the
 * result of the one before it, and the first reads the source graphic.
 */
import { boundsToRect } from '../../../document/geometry/bounds'
import type { NodeEffect } from '../../../document/records/paint'
import type { SceneNode } from '../../../document/records/scene-node'
import { roundTo } from '../../paths/write-path-data'
import { blurSigma, isLayerBlur } from '../../scene/effect-geometry'
import { subtreeInkBounds } from '../../scene/ink-bounds'
import { colorText } from './color-attributes'
import { define, type ExportContext } from './export-context'
import { type Attributes, element, type SvgElement } from './svg-element'

/**
 * A filter region in user space is measured after the element's own transform, so the node's
 * position, rotation and flips must not count a second time.
 */
const UNTRANSFORMED = { x: 0, y: 0, rotation: 0, flipX: false, flipY: false }

/** The URL of a filter for the node's shadows and blur, if it has any. Spread is not written. */
export function defineEffectFilter(context: ExportContext, node: SceneNode): string | undefined {
  const effects = node.effects.filter(
    (effect) =>
      isLayerBlur(effect) ||
      (effect.visible && (effect.type === 'DROP_SHADOW' || effect.type === 'INNER_SHADOW')),
  )
  if (effects.length === 0) return undefined
  const attributes = {
    ...filterRegion(context, node),
    // The default, linear RGB, would blur and blend lighter than the canvas does.
    'color-interpolation-filters': 'sRGB',
  }
  return define(context, 'fx', (id) =>
    element('filter', { id, ...attributes }, filterPrimitives(context, effects, id)),
  )
}

/** The default region, 10% around the element, would cut off shadows and blurs. */
function filterRegion({ graph }: ExportContext, node: SceneNode): Attributes {
  const bounds = subtreeInkBounds(graph, [{ ...node, ...UNTRANSFORMED }])
  // Without bounds no region is written, and the default one applies.
  if (!bounds) return {}
  const { x, y, width, height } = boundsToRect(bounds)
  return {
    filterUnits: 'userSpaceOnUse',
    x: roundTo(x),
    y: roundTo(y),
    width: roundTo(width),
    height: roundTo(height),
  }
}

/** Each effect works on the result of the one before it. */
function filterPrimitives(
  context: ExportContext,
  effects: readonly NodeEffect[],
  filterId: string,
): SvgElement[] {
  const primitives: SvgElement[] = []
  for (const effect of effects) {
    const stdDeviation = roundTo(blurSigma(effect))
    if (effect.type === 'DROP_SHADOW') {
      const attributes = { ...offsetOf(effect), stdDeviation, ...floodOf(context, effect) }
      primitives.push(element('feDropShadow', attributes))
    } else if (effect.type === 'INNER_SHADOW') {
      // Two inner shadows in one filter use the same names. That works because a reference means
      // the closest earlier primitive with that name.
      const prefix = `${filterId}_is`
      const previous = primitives.at(-1)
      // The result so far is needed again at the end of the inner shadow, several primitives
      // later, where the default input no longer reaches it. It therefore gets a name.
      if (previous) previous.attributes.result = `${prefix}_base`
      const base = previous ? `${prefix}_base` : 'SourceGraphic'
      primitives.push(...innerShadowPrimitives(context, effect, prefix, base))
    } else {
      primitives.push(element('feGaussianBlur', { stdDeviation }))
    }
  }
  return primitives
}

function innerShadowPrimitives(
  context: ExportContext,
  effect: NodeEffect,
  prefix: string,
  base: string,
): SvgElement[] {
  const stdDeviation = roundTo(blurSigma(effect))
  const [shifted, inverse, shadow] = [`${prefix}_off`, `${prefix}_inv`, `${prefix}_shadow`]
  // The shadow is the part of the shape that its blurred, shifted copy leaves uncovered. Without
  // blur, a box 50 high with an offset of (0, 4) keeps a strip from y = 0 to 4 along its top. The
  // flood must stay directly before the "in" composite, which reads it as its default input. The
  // last composite lays the shadow over the base, and its result feeds the next effect.
  return [
    element('feGaussianBlur', { in: 'SourceAlpha', stdDeviation, result: `${prefix}_blur` }),
    element('feOffset', { ...offsetOf(effect), result: shifted }),
    element('feComposite', { in: 'SourceAlpha', in2: shifted, operator: 'out', result: inverse }),
    element('feFlood', floodOf(context, effect)),
    element('feComposite', { in2: inverse, operator: 'in', result: shadow }),
    element('feComposite', { in: shadow, in2: base, operator: 'over' }),
  ]
}

function offsetOf({ offset }: NodeEffect): Attributes {
  return { dx: roundTo(offset.x), dy: roundTo(offset.y) }
}

/**
 * In sRGB the color text has no alpha, so it goes into its own attribute. In display-p3 the color
 * carries it, and writing both would apply it twice.
 */
function floodOf(context: ExportContext, { color }: NodeEffect): Attributes {
  return {
    'flood-color': colorText(context, color),
    'flood-opacity': context.colorSpace === 'srgb' ? roundTo(color.a) : undefined,
  }
}
