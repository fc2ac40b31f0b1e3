import type { Canvas } from 'canvaskit-wasm'
import { unionBounds } from '../../document/geometry/bounds'
import { opaqueBlack } from '../../document/records/color'
import type { NodeEffect } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { clipsChildren } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import { toLibraryBlendMode } from '../paint/blend-mode'
import { getCachedDropShadow, getCachedMaskBlur } from '../paint/filter-cache'
import type { PaintContext } from '../paint/paint-context'
import { setPaintColor } from '../paint/paints'
import { clipNodeBox, spreadPath } from '../paths/node-shape'
import { getFillGeometry } from '../paths/path-cache'
import { renderTextMask } from '../text/draw-text'
import { renderBooleanOperation } from './boolean-operation'
import { blurSigma, castsContentShadow, effectLayerBounds } from './effect-geometry'
import { makeEffectOutline } from './effect-outline'
import { inkBounds, subtreeInkBounds, toRect } from './ink-bounds'
import { openEffectLayer } from './layers'
import { applyNodeTransform } from './node-transform'
import { drawStrokes } from './strokes'

export function drawDropShadow(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
): void {
  const hasOutline = !castsContentShadow(node) || hasVisible(node.strokes)
  withSavedCanvas(canvas, () => {
    if (
      effect.showShadowBehindNode === false &&
      node.type !== 'TEXT' &&
      !hasVisible(node.fills) &&
      hasOutline
    ) {
      drawKnockedOutShadow(context, canvas, node, effect)
    } else {
      canvas.translate(effect.offset.x, effect.offset.y)
      drawShapeShadow(context, canvas, node, effect)
    }
  })
}

/** Opens a layer that shows only the shadow of what is drawn into it. */
function openShadowLayer(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
): void {
  const { graph } = context
  // The layer uses the ink bounds: the effect's own would cut the shadow of overhanging glyphs.
  const bounds = unionBounds(subtreeInkBounds(graph, graph.getChildren(node.id)), inkBounds(node))
  openEffectLayer(context, canvas, toRect(bounds), {
    blendMode: toLibraryBlendMode(context.graphicsLibrary, effect.blendMode),
    imageFilter: getCachedDropShadow(context.filters, 0, 0, blurSigma(effect), effect.color),
  })
}

/** Draws what an unfilled container shows, its strokes and its children, as a mask for a shadow. */
function drawContentSilhouette(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  spread: number,
): void {
  drawStrokes(context, canvas, node)
  if (clipsChildren(node)) clipNodeBox(context.graphicsLibrary, canvas, node)
  for (const child of shadowCasters(context.graph.getChildren(node.id))) {
    withSavedCanvas(canvas, () => {
      applyNodeTransform(canvas, child)
      drawSilhouette(context, canvas, child, spread)
    })
  }
}

/** The siblings that cast a shadow. Masks do so for everything above them. */
function shadowCasters(siblings: readonly SceneNode[]): SceneNode[] {
  const visible = siblings.filter(
    (node) =>
      node.visible &&
      (node.type === 'TEXT' ||
        castsContentShadow(node) ||
        hasVisible(node.fills) ||
        hasVisible(node.strokes)),
  )
  const firstMask = visible.findIndex(({ isMask }) => isMask)
  return firstMask < 0
    ? visible
    : visible.filter(({ isMask }, index) => isMask || index < firstMask)
}

export function drawTextSilhouette(context: PaintContext, canvas: Canvas, node: SceneNode): void {
  setPaintColor(context.paints.fillPaint, opaqueBlack, 1)
  renderTextMask(context.text, canvas, node, context.paints.fillPaint)
}

/** Draws what the shape paints, as a mask for a shadow. Only a filled shape spreads. */
function drawSilhouette(
  context: PaintContext,
  canvas: Canvas,
  shape: SceneNode,
  spread: number,
): void {
  if (shape.type === 'TEXT') drawTextSilhouette(context, canvas, shape)
  else if (castsContentShadow(shape)) drawContentSilhouette(context, canvas, shape, spread)
  else if (!hasOnlyStrokes(shape)) {
    setPaintColor(context.paints.auxFill, opaqueBlack, 1)
    fillSpreadShape(context, canvas, shape, spread)
  } else if (shape.type === 'BOOLEAN_OPERATION') renderBooleanOperation(context, canvas, shape)
  else drawStrokes(context, canvas, shape)
}

function hasOnlyStrokes({ fills, strokes }: SceneNode): boolean {
  return hasVisible(strokes) && !hasVisible(fills)
}

function drawShapeShadow(
  context: PaintContext,
  canvas: Canvas,
  shape: SceneNode,
  effect: NodeEffect,
): void {
  if (shape.type === 'TEXT' || hasOnlyStrokes(shape) || castsContentShadow(shape)) {
    withSavedCanvas(canvas, () => {
      openShadowLayer(context, canvas, shape, effect)
      drawSilhouette(context, canvas, shape, effect.spread)
    })
    return
  }
  const {
    graphicsLibrary: library,
    paints: { auxFill },
  } = context
  setPaintColor(auxFill, effect.color, effect.color.a)
  auxFill.setMaskFilter(getCachedMaskBlur(context.filters, blurSigma(effect)))
  auxFill.setBlendMode(toLibraryBlendMode(library, effect.blendMode))
  try {
    fillSpreadShape(context, canvas, shape, effect.spread)
  } finally {
    auxFill.setMaskFilter(null)
    auxFill.setBlendMode(library.BlendMode.SrcOver)
  }
}

/** A shadow that doesn't show through the unfilled node. */
function drawKnockedOutShadow(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
): void {
  const {
    graphicsLibrary: library,
    paints: { auxFill },
  } = context
  openEffectLayer(context, canvas, effectLayerBounds(node, effect), {
    blendMode: toLibraryBlendMode(library, effect.blendMode),
  })
  withSavedCanvas(canvas, () => {
    canvas.translate(effect.offset.x, effect.offset.y)
    drawShapeShadow(context, canvas, node, effect)
  })
  setPaintColor(auxFill, opaqueBlack, 1)
  auxFill.setBlendMode(library.BlendMode.DstOut)
  try {
    fillSpreadShape(context, canvas, node, 0)
  } finally {
    auxFill.setBlendMode(library.BlendMode.SrcOver)
  }
}

function fillSpreadShape(
  context: PaintContext,
  canvas: Canvas,
  shape: SceneNode,
  spread: number,
): void {
  const { graphicsLibrary: library, paints } = context
  const storedPaths = hasVisible(shape.fills) ? getFillGeometry(context.paths, shape) : null
  const paths = storedPaths?.map((path) => spreadPath(library, path, spread)) ?? [
    makeEffectOutline(context, shape, spread),
  ]
  for (const path of paths) deleteAfter(path, () => canvas.drawPath(path, paints.auxFill))
}
