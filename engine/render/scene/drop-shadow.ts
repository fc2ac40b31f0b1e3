import type { Canvas, Path } from 'canvaskit-wasm'
import { opaqueBlack } from '../../document/records/color'
import type { NodeEffect } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import { toLibraryBlendMode } from '../paint/blend-mode'
import { getCachedDropShadow, getCachedMaskBlur } from '../paint/filter-cache'
import type { PaintContext } from '../paint/paint-context'
import { setPaintColor } from '../paint/paints'
import { makeSpreadShapePath, spreadPath } from '../paths/node-shape'
import { getFillGeometry, getStrokeGeometry } from '../paths/path-cache'
import { renderText } from '../text/draw-text'
import { blurSigma, effectLayerBounds } from './effect-geometry'
import { inkBounds, toRect } from './ink-bounds'
import { openEffectLayer } from './layers'
import { applyNodeTransform } from './node-transform'

/** `source` is the child that casts the shadow in the node's place, if any. */
export function drawDropShadow(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  source: SceneNode | null,
  effect: NodeEffect,
): void {
  const shape = source ?? node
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
    if (source) applyNodeTransform(canvas, source)
    if (shape.type === 'TEXT') drawTextShadow(context, canvas, shape, effect)
    else
      drawShapeShadow(context, canvas, shape, source ? null : shadowGeometry(context, node), effect)
  })
}

/** Draws the text as a mask for a shadow: opaque, whatever its fills are. */
export function drawTextSilhouette(context: PaintContext, canvas: Canvas, node: SceneNode): void {
  setPaintColor(context.paints.fillPaint, opaqueBlack, 1)
  renderText(context.text, canvas, node, context.paints.fillPaint)
}

function drawTextShadow(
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
  drawTextSilhouette(context, canvas, node)
}

/** The stored outlines of what the node really paints, when it has them. */
function shadowGeometry({ paths }: PaintContext, node: SceneNode): Path[] | null {
  if (hasVisible(node.fills)) return getFillGeometry(paths, node)
  return node.childIds.length === 0 ? getStrokeGeometry(paths, node) : null
}

function drawShapeShadow(
  context: PaintContext,
  canvas: Canvas,
  shape: SceneNode,
  geometry: Path[] | null,
  effect: NodeEffect,
): void {
  const {
    graphicsLibrary: library,
    paints: { auxFill },
  } = context
  setPaintColor(auxFill, effect.color, effect.color.a)
  auxFill.setMaskFilter(getCachedMaskBlur(context.filters, blurSigma(effect)))
  auxFill.setBlendMode(toLibraryBlendMode(library, effect.blendMode))
  try {
    fillSpreadShape(context, canvas, shape, geometry, effect.spread)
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
  const geometry = shadowGeometry(context, node)
  openEffectLayer(context, canvas, effectLayerBounds(node, effect), {
    blendMode: toLibraryBlendMode(library, effect.blendMode),
  })
  withSavedCanvas(canvas, () => {
    canvas.translate(effect.offset.x, effect.offset.y)
    drawShapeShadow(context, canvas, node, geometry, effect)
  })
  setPaintColor(auxFill, opaqueBlack, 1)
  auxFill.setBlendMode(library.BlendMode.DstOut)
  try {
    fillSpreadShape(context, canvas, node, geometry && getFillGeometry(context.paths, node), 0)
  } finally {
    auxFill.setBlendMode(library.BlendMode.SrcOver)
  }
}

function fillSpreadShape(
  context: PaintContext,
  canvas: Canvas,
  shape: SceneNode,
  geometry: Path[] | null,
  spread: number,
): void {
  const {
    graphicsLibrary: library,
    paints: { auxFill },
  } = context
  const paths = geometry?.map((path) => spreadPath(library, path, spread)) ?? [
    makeSpreadShapePath(library, shape, spread),
  ]
  for (const path of paths) deleteAfter(path, () => canvas.drawPath(path, auxFill))
}
