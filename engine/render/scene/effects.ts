import type { Canvas } from 'canvaskit-wasm'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { hasVisible } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { getCachedBlur } from '../paint/filter-cache'
import type { PaintContext } from '../paint/paint-context'
import { makeRect } from '../paths/corners'
import { clipNodeShape } from '../paths/node-shape'
import { drawDropShadow } from './drop-shadow'
import { blurSigma } from './effect-geometry'
import { drawInnerShadow } from './inner-shadow'

/** Whether the node paints nothing itself, so that its first child casts its shadows. */
export function delegatesShadows(node: SceneNode): boolean {
  return node.childIds.length > 0 && !hasVisible(node.fills) && !hasVisible(node.strokes)
}

function findEffectSource(graph: SceneGraph, node: SceneNode): SceneNode | null {
  const child = delegatesShadows(node) ? graph.getNode(node.childIds[0]!) : undefined
  return child?.visible ? child : null
}

/** Draws the effects that lie behind the node's fills, or those in front of its strokes. */
export function renderEffects(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  phase: 'behind' | 'front',
): void {
  if (node.effects.length === 0) return
  const source = findEffectSource(context.graph, node)
  for (const effect of node.effects) {
    if (!effect.visible) continue
    if (phase === 'front') {
      if (effect.type === 'INNER_SHADOW') drawInnerShadow(context, canvas, node, source, effect)
    } else if (effect.type === 'DROP_SHADOW') {
      drawDropShadow(context, canvas, node, source, effect)
    } else if (effect.type === 'BACKGROUND_BLUR') {
      applyClippedBlur(context, canvas, node, blurSigma(effect))
    }
  }
}

function applyClippedBlur(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  sigma: number,
): void {
  withSavedCanvas(canvas, () => {
    clipNodeShape(context.graphicsLibrary, canvas, node)
    // The layer starts as the blurred backdrop, and nothing is added to it.
    canvas.saveLayer(undefined, makeRect(node), getCachedBlur(context.filters, sigma))
  })
}
