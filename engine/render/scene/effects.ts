import type { BlendMode, Canvas } from 'canvaskit-wasm'
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { NodeEffect } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { getCachedBlur } from '../paint/filter-cache'
import { makeRect } from '../paths/corners'
import { drawDropShadow } from './drop-shadow'
import { blurSigma, castsContentShadow } from './effect-geometry'
import { clipEffectOutline } from './effect-outline'
import { drawInnerShadow } from './inner-shadow'
import type { ScenePass } from './scene-pass'

/** The node that shows the node's inner shadows: an unpainted one leaves them to its first child. */
function innerShadowTarget(graph: SceneGraph, node: SceneNode): SceneNode | null {
  if (!castsContentShadow(node) || hasVisible(node.strokes)) return node
  const child = graph.getNode(node.childIds[0]!)
  return child?.visible && !castsContentShadow(child) ? child : null
}

/** Draws the effects that lie behind the node's fills, or those in front of its strokes. */
export function renderEffects(
  pass: ScenePass,
  canvas: Canvas,
  node: SceneNode,
  phase: 'behind' | 'front',
): void {
  if (node.effects.length === 0) return
  const innerTarget = innerShadowTarget(pass.graph, node)
  for (const effect of node.effects) {
    if (!effect.visible) continue
    if (phase === 'front' && effect.type === 'INNER_SHADOW' && innerTarget)
      drawInnerShadow(pass, canvas, node, innerTarget, effect)
    if (phase === 'behind' && effect.type === 'DROP_SHADOW')
      drawDropShadow(pass, canvas, node, effect)
    if (phase === 'behind' && effect.type === 'BACKGROUND_BLUR')
      // In a layer the backdrop may be translucent, so the blurred one must replace it.
      drawBackgroundBlur(pass, canvas, node, effect, 1, pass.graphicsLibrary.BlendMode.Src)
  }
}

export function isBackgroundBlur({ visible, type }: NodeEffect): boolean {
  return visible && type === 'BACKGROUND_BLUR'
}

/** Draws the node's background blurs at its opacity. */
export function renderBackgroundBlurs(pass: ScenePass, canvas: Canvas, node: SceneNode): void {
  const { SrcOver } = pass.graphicsLibrary.BlendMode
  for (const effect of node.effects.filter(isBackgroundBlur))
    drawBackgroundBlur(pass, canvas, node, effect, node.opacity, SrcOver)
}

/** Blurs what the canvas, or its innermost layer, already shows inside the node. */
function drawBackgroundBlur(
  pass: ScenePass,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
  opacity: number,
  blendMode: BlendMode,
): void {
  const { opacityPaint } = pass.paints
  withSavedCanvas(canvas, () => {
    clipEffectOutline(pass, canvas, node)
    opacityPaint.setAlphaf(opacity)
    opacityPaint.setBlendMode(blendMode)
    // The layer starts as the blurred backdrop, and nothing is added to it.
    canvas.saveLayer(opacityPaint, makeRect(node), getCachedBlur(pass.filters, blurSigma(effect)))
    opacityPaint.setAlphaf(1)
    opacityPaint.setBlendMode(pass.graphicsLibrary.BlendMode.SrcOver)
  })
}
