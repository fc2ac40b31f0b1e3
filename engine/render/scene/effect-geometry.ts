import type { NodeEffect } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'

export function blurSigma(effect: NodeEffect): number {
  return effect.radius / 2
}

/** Whether the effect blurs the node itself, and not its backdrop. */
export function isLayerBlur({ visible, type }: NodeEffect): boolean {
  return visible && (type === 'LAYER_BLUR' || type === 'FOREGROUND_BLUR')
}

/** The box, its offset copy and the reach of the blur, as left, top, right, bottom. */
export function effectLayerBounds(
  { width, height }: Size,
  { offset, radius, spread }: NodeEffect,
): number[] {
  const reach = 2 * radius + Math.abs(spread)
  return [
    Math.min(0, offset.x) - reach,
    Math.min(0, offset.y) - reach,
    width + Math.max(0, offset.x) + reach,
    height + Math.max(0, offset.y) + reach,
  ]
}

/** How far the node's visible effects reach beyond its box. */
export function effectOverflow(node: SceneNode): number {
  let overflow = 0
  for (const { visible, radius, spread, offset } of node.effects) {
    if (!visible) continue
    overflow = Math.max(
      overflow,
      radius + spread + Math.max(Math.abs(offset.x), Math.abs(offset.y)),
    )
  }
  return overflow
}

/** Whether the node's shadow is that of its children, and of its strokes if it has any. */
export function castsContentShadow({ type, childIds, fills }: SceneNode): boolean {
  return type !== 'BOOLEAN_OPERATION' && childIds.length > 0 && !hasVisible(fills)
}
