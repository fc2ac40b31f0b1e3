/*
 * Paints a node's drop shadow in one of two ways. A shape that counts as filled is drawn once in
 * the shadow's color with a mask blur. Text, shapes with only strokes and unfilled containers are
 * drawn as opaque silhouettes into a layer whose filter keeps just their shadow; containers
 * recurse into their children for this. A further layer can cut the node's own shape out of the
 * result. The effect's offset is applied by moving the canvas, so the filters get none, and the
 * shared `auxFill` must be back to its defaults after each use.
 */
import type { Canvas } from 'canvaskit-wasm'
import { unionBounds } from '../../document/geometry/bounds'
import { ancestorsOf } from '../../document/graph/traversal'
import { opaqueBlack } from '../../document/records/color'
import type { NodeEffect } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { clipsChildren } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import { toLibraryBlendMode } from '../paint/blend-mode'
import { getCachedDropShadow, getCachedMaskBlur } from '../paint/filter-cache'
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
import { shownRotation } from './overlay-state'
import type { ScenePass } from './scene-pass'
import { drawStrokes } from './strokes'

export function drawDropShadow(
  pass: ScenePass,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
): void {
  // False only for an unfilled container without visible strokes, which has no shape of its own to
  // cut out of its shadow.
  const hasOutline = !castsContentShadow(node) || hasVisible(node.strokes)
  withSavedCanvas(canvas, () => {
    // Only an explicit `false` hides the shadow behind the node; an absent setting leaves it
    // visible.
    if (
      effect.showShadowBehindNode === false &&
      node.type !== 'TEXT' &&
      !hasVisible(node.fills) &&
      hasOutline
    ) {
      drawKnockedOutShadow(pass, canvas, node, effect)
    } else {
      // The other branch moves the canvas itself, because its cut-out has to stay at the node's
      // place.
      canvas.translate(effect.offset.x, effect.offset.y)
      drawShapeShadow(pass, canvas, node, effect)
    }
  })
}

/** Opens a layer that shows only the shadow of what is drawn into it. */
function openShadowLayer(
  pass: ScenePass,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
): void {
  // The layer stays open on return. The shadow appears when the caller's `withSavedCanvas`
  // restores the canvas, so everything that casts it must be drawn before that.
  const { graph, overlay } = pass
  // The layer uses the ink bounds: the effect's own would cut the shadow of overhanging glyphs.
  const bounds = unionBounds(subtreeInkBounds(graph, graph.getChildren(node.id)), inkBounds(node))
  const rotatedId = overlay.rotationPreview?.nodeId ?? ''
  // A child whose rotation is previewed can leave the bounds. Otherwise they are needed: without them
  // the whole canvas is blurred, also when a cached picture of the node is replayed later.
  const isOutdated = ancestorsOf(graph, rotatedId).includes(node)
  openEffectLayer(pass, canvas, isOutdated ? null : toRect(bounds), {
    blendMode: toLibraryBlendMode(pass.graphicsLibrary, effect.blendMode),
    imageFilter: getCachedDropShadow(pass.filters, 0, 0, blurSigma(effect), effect.color),
  })
}

/** Draws what an unfilled container shows, its strokes and its children, as a mask for a shadow. */
function drawContentSilhouette(
  pass: ScenePass,
  canvas: Canvas,
  node: SceneNode,
  spread: number,
): void {
  // Strokes come before the clip, which would otherwise cut off the part outside the box.
  drawStrokes(pass, canvas, node)
  if (clipsChildren(node)) clipNodeBox(pass.graphicsLibrary, canvas, node)
  for (const child of shadowCasters(pass.graph.getChildren(node.id))) {
    withSavedCanvas(canvas, () => {
      applyNodeTransform(canvas, child, shownRotation(pass.overlay, child))
      drawSilhouette(pass, canvas, child, spread)
    })
  }
}

/** The siblings that cast a shadow. Masks do so for everything above them. */
function shadowCasters(siblings: readonly SceneNode[]): SceneNode[] {
  // Containers without fills pass even if they have no strokes, as their children may still cast
  // something. Hidden nodes and those that paint nothing drop out.
  const visible = siblings.filter(
    (node) =>
      node.visible &&
      (node.type === 'TEXT' ||
        castsContentShadow(node) ||
        hasVisible(node.fills) ||
        hasVisible(node.strokes)),
  )
  // Siblings run from bottom to top. For A, a mask, B, the result is A and the mask: B shows only
  // through the mask, whose silhouette stands in for it.
  const firstMask = visible.findIndex(({ isMask }) => isMask)
  return firstMask < 0
    ? visible
    : visible.filter(({ isMask }, index) => isMask || index < firstMask)
}

/**
 * Only the coverage of the glyphs matters to the layers that use this, so the text's own colors
 * are replaced by opaque black.
 */
export function drawTextSilhouette(pass: ScenePass, canvas: Canvas, node: SceneNode): void {
  setPaintColor(pass.paints.fillPaint, opaqueBlack, 1)
  renderTextMask(pass.text, canvas, node, pass.paints.fillPaint)
}

/** Draws what the shape paints, as a mask for a shadow. Only a filled shape spreads. */
function drawSilhouette(pass: ScenePass, canvas: Canvas, shape: SceneNode, spread: number): void {
  if (shape.type === 'TEXT') drawTextSilhouette(pass, canvas, shape)
  else if (castsContentShadow(shape)) drawContentSilhouette(pass, canvas, shape, spread)
  else if (!hasOnlyStrokes(shape)) {
    setPaintColor(pass.paints.auxFill, opaqueBlack, 1)
    fillSpreadShape(pass, canvas, shape, spread)
  } else if (shape.type === 'BOOLEAN_OPERATION') renderBooleanOperation(pass, canvas, shape)
  else drawStrokes(pass, canvas, shape)
}

/**
 * A node with neither fills nor strokes gives false, and its shadow is then that of a filled
 * shape.
 */
function hasOnlyStrokes({ fills, strokes }: SceneNode): boolean {
  return hasVisible(strokes) && !hasVisible(fills)
}

function drawShapeShadow(
  pass: ScenePass,
  canvas: Canvas,
  shape: SceneNode,
  effect: NodeEffect,
): void {
  if (shape.type === 'TEXT' || hasOnlyStrokes(shape) || castsContentShadow(shape)) {
    // The saved canvas closes the shadow layer right after the silhouette is complete.
    withSavedCanvas(canvas, () => {
      openShadowLayer(pass, canvas, shape, effect)
      drawSilhouette(pass, canvas, shape, effect.spread)
    })
    return
  }
  const {
    graphicsLibrary: library,
    paints: { auxFill },
  } = pass
  setPaintColor(auxFill, effect.color, effect.color.a)
  auxFill.setMaskFilter(getCachedMaskBlur(pass.filters, blurSigma(effect)))
  auxFill.setBlendMode(toLibraryBlendMode(library, effect.blendMode))
  try {
    fillSpreadShape(pass, canvas, shape, effect.spread)
  } finally {
    // `auxFill` is shared by the whole pass: a filter or blend mode left on it, even after an
    // exception, would alter whatever is filled next.
    auxFill.setMaskFilter(null)
    auxFill.setBlendMode(library.BlendMode.SrcOver)
  }
}

/** A shadow that doesn't show through the unfilled node. */
function drawKnockedOutShadow(
  pass: ScenePass,
  canvas: Canvas,
  node: SceneNode,
  effect: NodeEffect,
): void {
  const {
    graphicsLibrary: library,
    paints: { auxFill },
  } = pass
  // Shadow and cut-out share this layer so that `DstOut` erases only the shadow and not the page
  // beneath.
  openEffectLayer(pass, canvas, effectLayerBounds(node, effect), {
    blendMode: toLibraryBlendMode(library, effect.blendMode),
  })
  // The offset is undone before the cut-out. For a node 100 high and an offset of 10 down, the
  // shadow spans 10 to 110 and the cut removes 0 to 100, which leaves the strip from 100 to 110
  // and the blur around it.
  withSavedCanvas(canvas, () => {
    canvas.translate(effect.offset.x, effect.offset.y)
    drawShapeShadow(pass, canvas, node, effect)
  })
  setPaintColor(auxFill, opaqueBlack, 1)
  auxFill.setBlendMode(library.BlendMode.DstOut)
  try {
    fillSpreadShape(pass, canvas, node, 0)
  } finally {
    auxFill.setBlendMode(library.BlendMode.SrcOver)
  }
}

function fillSpreadShape(pass: ScenePass, canvas: Canvas, shape: SceneNode, spread: number): void {
  const { graphicsLibrary: library, paints } = pass
  const storedPaths = hasVisible(shape.fills) ? getFillGeometry(pass.paths, shape) : null
  // The stored paths belong to the cache and must survive, so the loop deletes only the spread
  // copies. The outline is used when there are no visible fills or no stored geometry.
  const paths = storedPaths?.map((path) => spreadPath(library, path, spread)) ?? [
    makeEffectOutline(pass, shape, spread),
  ]
  for (const path of paths) deleteAfter(path, () => canvas.drawPath(path, paints.auxFill))
}
