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
import { blurSigma } from './effect-geometry'
import { clipEffectOutline } from './effect-outline'
import { drawInnerShadow } from './inner-shadow'

/** Whether the node paints nothing itself, so that its first child casts its shadows. */
export function delegatesShadows(node: SceneNode): boolean {
  return (
    node.type !== 'BOOLEAN_OPERATION' &&
    node.childIds.length > 0 &&
    !hasVisible(node.fills) &&
    !hasVisible(node.strokes)
  )
}

function findEffectSource(graph: SceneGraph, node: SceneNode): SceneNode | null {
  const child = delegatesShadows(node) ? graph.getNode(node.childIds[0]!) : undefined
  return child?.visible ? child : null
}

/** Draws the shadows that lie behind the node's fills, or those in front of its strokes. */
export function renderShadows(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  phase: 'behind' | 'front',
): void {
  if (node.effects.length === 0) return
  const source = findEffectSource(context.graph, node)
  for (const effect of node.effects) {
    if (!effect.visible) continue
    if (phase === 'front' && effect.type === 'INNER_SHADOW')
      drawInnerShadow(context, canvas, node, source, effect)
    if (phase === 'behind' && effect.type === 'DROP_SHADOW')
      drawDropShadow(context, canvas, node, source, effect)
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
  for (const effect of node.effects.filter(isBackgroundBlur)) {
    withSavedCanvas(canvas, () => {
      clipEffectOutline(context, canvas, node)
      // The layer starts as the blurred backdrop, and nothing is added to it.
      const blur = getCachedBlur(context.filters, blurSigma(effect))
      canvas.saveLayer(undefined, makeRect(node), blur)
    })
  }
}
