import type { Canvas } from 'canvaskit-wasm'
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
import { blurSigma, effectLayerBounds } from './effect-geometry'
import { makeEffectOutline } from './effect-outline'
import { inkBounds, toRect } from './ink-bounds'
import { openEffectLayer } from './layers'
import { applyNodeTransform } from './node-transform'
import { drawStrokes } from './strokes'

/** `source` is the child that casts the shadow in the node's place, if any. */
export function drawDropShadow(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  source: SceneNode | null,
  effect: NodeEffect,
): void {
  const shape = source ?? node
  const isClipped = source !== null && clipsChildren(node)
  withSavedCanvas(canvas, () => {
    if (
      shape.type !== 'TEXT' &&
      !source &&
      effect.showShadowBehindNode === false &&
      !hasVisible(node.fills)
    ) {
      drawKnockedOutShadow(context, canvas, node, effect)
      return
    }
    canvas.translate(effect.offset.x, effect.offset.y)
    if (isClipped) {
      openShadowLayer(context, canvas, node, effect)
      clipNodeBox(context.graphicsLibrary, canvas, node)
    }
    if (source) applyNodeTransform(canvas, source)
    if (isClipped) drawSilhouette(context, canvas, shape, effect.spread)
    else drawShapeShadow(context, canvas, shape, effect)
  })
}

/** Opens a layer that shows only the shadow of what is drawn into it. */
function openShadowLayer(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
): void {
  // The layer uses the ink bounds: the effect's own would cut the shadow of overhanging glyphs.
  openEffectLayer(context, canvas, toRect(inkBounds(node)), {
    blendMode: toLibraryBlendMode(context.graphicsLibrary, effect.blendMode),
    imageFilter: getCachedDropShadow(context.filters, 0, 0, blurSigma(effect), effect.color),
  })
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
  if (shape.type === 'TEXT' || hasOnlyStrokes(shape)) {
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
