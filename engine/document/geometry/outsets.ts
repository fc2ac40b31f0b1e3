import type { EffectType, NodeEffect, NodeStroke, StrokeAlign } from '../records/paint'
import type { SceneNode } from '../records/scene-node'

/** How far painting reaches beyond each side of a box. */
interface Outsets {
  left: number
  right: number
  top: number
  bottom: number
}

const OUTER_SHARE_OF_WEIGHT: Record<StrokeAlign, number> = { INSIDE: 0, CENTER: 0.5, OUTSIDE: 1 }
const OUTER_EFFECT_TYPES: ReadonlySet<EffectType> = new Set([
  'DROP_SHADOW',
  'LAYER_BLUR',
  'FOREGROUND_BLUR',
])

// These lengths are fractions of the font size.
const DEFAULT_UNDERLINE_OFFSET = 0.18
const DEFAULT_DECORATION_THICKNESS = 1 / 16
const DECORATION_MARGIN = 0.35

export function strokeOutset(strokes: readonly NodeStroke[] = []): number {
  let outset = 0
  for (const { visible, weight, align } of strokes) {
    if (visible) outset = Math.max(outset, weight * OUTER_SHARE_OF_WEIGHT[align])
  }
  return outset
}

/** The outset of the strokes as they are drawn: those of a line are centered on it. */
export function paintedStrokeOutset({ type, strokes }: SceneNode): number {
  return strokeOutset(type === 'LINE' ? strokes.map((it) => ({ ...it, align: 'CENTER' })) : strokes)
}

export function effectOutsets(effects: readonly NodeEffect[] = []): Outsets {
  const outsets = { left: 0, right: 0, top: 0, bottom: 0 }
  for (const { type, visible, radius, spread, offset } of effects) {
    if (!visible || !OUTER_EFFECT_TYPES.has(type)) continue
    const reach = radius + spread
    outsets.left = Math.max(outsets.left, reach + Math.max(0, -offset.x))
    outsets.right = Math.max(outsets.right, reach + Math.max(0, offset.x))
    outsets.top = Math.max(outsets.top, reach + Math.max(0, -offset.y))
    outsets.bottom = Math.max(outsets.bottom, reach + Math.max(0, offset.y))
  }
  return outsets
}

/** The room that a text's decoration needs below its box. */
export function textDecorationOutset(node: SceneNode): number {
  if (node.type !== 'TEXT' || node.textDecoration === 'NONE') return 0
  const { fontSize } = node
  const offset = node.textUnderlineOffset ?? DEFAULT_UNDERLINE_OFFSET * fontSize
  const thickness =
    node.textDecorationThickness ?? Math.max(1, DEFAULT_DECORATION_THICKNESS * fontSize)
  return offset + thickness + DECORATION_MARGIN * fontSize
}
