/*
 * Paints an inner shadow as the blurred surroundings of a moved copy of the shape, cut to the
 * shape itself. Ordinary shapes do this with a clip and a path that has a hole; text does it with
 * nested layers. Both leave their clip or layers on the canvas, and `drawInnerShadow` removes them
 * by restoring it.
 */
import type { Canvas } from 'canvaskit-wasm'
import { rotatePoint, toRadians } from '../../document/geometry/rotation'
import type { NodeEffect } from '../../document/records/paint'
import type { Point } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { withOwned } from '../library/deletion'
import { toLibraryBlendMode } from '../paint/blend-mode'
import { getCachedDecalBlur } from '../paint/filter-cache'
import { setPaintColor } from '../paint/paints'
import { makeRect } from '../paths/corners'
import { buildPath } from '../paths/path-sink'
import { drawTextSilhouette } from './drop-shadow'
import { blurSigma, effectLayerBounds } from './effect-geometry'
import { clipEffectOutline, makeEffectOutline } from './effect-outline'
import { openEffectLayer } from './layers'
import { applyNodeTransform } from './node-transform'
import { shownRotation } from './overlay-state'
import type { ScenePass } from './scene-pass'

/** `target` is the node itself, or the child that receives the shadow in its place. */
export function drawInnerShadow(
  pass: ScenePass,
  canvas: Canvas,
  node: SceneNode,
  target: SceneNode,
  effect: NodeEffect,
): void {
  const isChild = target !== node
  // The same rotation serves the offset and the canvas, so the shadow keeps its direction while a
  // rotation is previewed.
  const rotation = shownRotation(pass.overlay, target)
  const localEffect = isChild
    ? { ...effect, offset: toLocalOffset({ ...target, rotation }, effect.offset) }
    : effect
  withSavedCanvas(canvas, () => {
    if (isChild) applyNodeTransform(canvas, target, rotation)
    if (target.type === 'TEXT') drawTextInnerShadow(pass, canvas, target, localEffect)
    else drawShapeInnerShadow(pass, canvas, target, localEffect)
  })
}

/** Carries an offset from the parent's coordinates into the node's. */
function toLocalOffset({ flipX, flipY, rotation }: SceneNode, { x, y }: Point): Point {
  // The flip is undone first, then the rotation. A child turned by 180 degrees gets (0, -4) for an
  // offset of (0, 4), and its own transform turns that back to point down.
  return rotatePoint(flipX ? -x : x, flipY ? -y : y, 0, 0, toRadians(-rotation))
}

/** A box around the shape that is wide enough for its blurred edge to stay outside the shape. */
function surroundingRect(shape: SceneNode, { offset, radius, spread }: NodeEffect): number[] {
  // A radius of 8, a spread of 2 and an offset of (3, -5) give a margin of 16 + 2 + 5 = 23 on each
  // side.
  return makeRect(
    shape,
    2 * radius + Math.abs(spread) + Math.max(Math.abs(offset.x), Math.abs(offset.y)),
  )
}

/** Blurs everything around the moved shape and shows the part that falls inside the shape. */
function drawShapeInnerShadow(
  pass: ScenePass,
  canvas: Canvas,
  shape: SceneNode,
  effect: NodeEffect,
): void {
  const {
    graphicsLibrary: library,
    paints: { auxFill },
  } = pass
  const { offset, spread, color } = effect
  // The clip comes first, so that it cuts the blurred result at the shape's edge.
  clipEffectOutline(pass, canvas, shape)
  setPaintColor(auxFill, color, color.a)
  auxFill.setImageFilter(getCachedDecalBlur(pass.filters, blurSigma(effect)))
  auxFill.setBlendMode(toLibraryBlendMode(library, effect.blendMode))
  try {
    withOwned((own) => {
      const outer = own(
        buildPath(library, (builder) => builder.addRect(surroundingRect(shape, effect))),
      )
      // The negated spread shrinks the hole, so a larger spread gives a thicker shadow.
      const hole = own(makeEffectOutline(pass, shape, -spread, offset.x, offset.y))
      // The path operation can fail and return null, in which case no shadow is drawn. `withOwned`
      // deletes the paths at the end.
      const surround = own(library.Path.MakeFromOp(outer, hole, library.PathOp.Difference))
      if (surround) canvas.drawPath(surround, auxFill)
    })
  } finally {
    auxFill.setImageFilter(null)
    auxFill.setBlendMode(library.BlendMode.SrcOver)
  }
}

/** Like `drawShapeInnerShadow`, but masks with layers, since glyphs are not a path to clip by. */
function drawTextInnerShadow(
  pass: ScenePass,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
): void {
  const {
    graphicsLibrary: library,
    paints: { auxFill },
  } = pass
  const bounds = effectLayerBounds(node, effect)
  // This layer holds the glyphs as a mask, apart from the page. The layers opened below close in
  // reverse order: the glyphs are cut out of the colored box, the box is blurred, and the mask
  // then keeps what lies within the glyphs.
  openEffectLayer(pass, canvas, bounds)
  drawTextSilhouette(pass, canvas, node)
  // `SrcIn` keeps this layer's content only where the mask is opaque, and replaces the mask's
  // black with it.
  openEffectLayer(pass, canvas, bounds, { blendMode: library.BlendMode.SrcIn })
  // The mask is already drawn, so this moves only the box and the hole in it.
  canvas.translate(effect.offset.x, effect.offset.y)
  openEffectLayer(pass, canvas, surroundingRect(node, effect), {
    imageFilter: getCachedDecalBlur(pass.filters, blurSigma(effect)),
  })
  setPaintColor(auxFill, effect.color, effect.color.a)
  // The box moves with the offset, but its margin includes the offset's size, so it still covers
  // the unmoved glyphs.
  canvas.drawRect(surroundingRect(node, effect), auxFill)
  // Drawn straight into the box, black glyphs would just paint over it. As a `DstOut` layer they
  // make a hole.
  openEffectLayer(pass, canvas, bounds, { blendMode: library.BlendMode.DstOut })
  drawTextSilhouette(pass, canvas, node)
}
