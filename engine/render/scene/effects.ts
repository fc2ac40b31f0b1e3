import type { Canvas } from 'canvaskit-wasm'
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { NodeEffect } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { getCachedBlur } from '../paint/filter-cache'
import type { PaintContext } from '../paint/paint-context'
import { makeRect } from '../paths/corners'
import { drawDropShadow } from './drop-shadow'
import { blurSigma, castsContentShadow } from './effect-geometry'
import { clipEffectOutline } from './effect-outline'
import { drawInnerShadow } from './inner-shadow'

/** The node that shows the node's inner shadows: an unpainted one leaves them to its first child. */
function innerShadowTarget(graph: SceneGraph, node: SceneNode): SceneNode | null {
  if (!castsContentShadow(node) || hasVisible(node.strokes)) return node
  const child = graph.getNode(node.childIds[0]!)
  return child?.visible && !castsContentShadow(child) ? child : null
}

/** Draws the shadows that lie behind the node's fills, or those in front of its strokes. */
export function renderShadows(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  phase: 'behind' | 'front',
): void {
  if (node.effects.length === 0) return
  const innerTarget = innerShadowTarget(context.graph, node)
  for (const effect of node.effects) {
    if (!effect.visible) continue
    if (phase === 'front' && effect.type === 'INNER_SHADOW' && innerTarget)
      drawInnerShadow(context, canvas, node, innerTarget, effect)
    if (phase === 'behind' && effect.type === 'DROP_SHADOW')
      drawDropShadow(context, canvas, node, effect)
  }
}

function isBackgroundBlur({ visible, type }: NodeEffect): boolean {
  return visible && type === 'BACKGROUND_BLUR'
}

export function hasBackgroundBlur({ effects }: SceneNode): boolean {
  return effects.some(isBackgroundBlur)
}

/** Blurs what the canvas, or its innermost layer, already shows inside the node. */
export function renderBackgroundBlurs(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
): void {
  const { opacityPaint } = context.paints
  for (const effect of node.effects.filter(isBackgroundBlur)) {
    withSavedCanvas(canvas, () => {
      clipEffectOutline(context, canvas, node)
      // The layer starts as the blurred backdrop, and nothing is added to it.
      const blur = getCachedBlur(context.filters, blurSigma(effect))
      opacityPaint.setAlphaf(node.opacity)
      canvas.saveLayer(opacityPaint, makeRect(node), blur)
      opacityPaint.setAlphaf(1)
    })
  }
}
