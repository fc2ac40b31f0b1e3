/*
 * Draws one node's effects, fills and strokes, either directly or by replaying a recorded picture.
 * `renderShape` picks the way, and both end in `renderShapeUncached`, which gets the real canvas
 * or a recording one. The cache comes with the pass and holds pictures that must be deleted by
 * hand, so entries are removed through `evictNodePicture`.
 */
import type { Canvas } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import { hasVisible } from '../../document/records/paint'
import { allFills, type SceneNode } from '../../document/records/scene-node'
import { recordPicture } from '../library/record-picture'
import { drawFills } from '../paint/fills'
import { hasBoundVariables } from '../paint/paint-color'
import { drawTextStroke } from '../text/draw-text'
import { castsContentShadow } from './effect-geometry'
import { renderEffects } from './effects'
import { inkBounds, toRect } from './ink-bounds'
import type { NodePictureCache, ScenePass } from './scene-pass'
import { drawStrokes, forEachStroke } from './strokes'

/** Draws the node's own content. A node with effects is replayed from a cached picture. */
export function renderShape(pass: ScenePass, canvas: Canvas, node: SceneNode): void {
  const cache = pass.nodePictureCache
  const { fontGeneration } = pass.text
  if (!cache || !hasVisible(node.effects) || !isSelfContained(node)) {
    renderShapeUncached(pass, canvas, node)
    return
  }
  let entry = cache.get(node.id)
  // The node is compared by reference. A node object that is changed in place passes this check,
  // so its picture must be evicted by whoever changes it. A new font generation also outdates the
  // picture.
  if (entry?.node !== node || entry.fontGeneration !== fontGeneration) {
    // Replacing the map entry alone would drop the last reference to the old picture without
    // freeing its memory in the library.
    evictNodePicture(cache, node.id)
    const picture = recordPicture(pass.graphicsLibrary, toRect(inkBounds(node)), (recording) =>
      renderShapeUncached(pass, recording, node),
    )
    entry = { picture, node, fontGeneration }
    cache.set(node.id, entry)
  }
  canvas.drawPicture(entry.picture)
}

/**
 * Whether the node's picture can be cached. Only a change to the node itself invalidates the
 * picture, so the drawing must depend on nothing else.
 */
function isSelfContained(node: SceneNode): boolean {
  const usesOtherData = allFills(node).some(({ type }) => type === 'PATTERN' || type === 'IMAGE')
  return (
    !usesOtherData &&
    !castsContentShadow(node) &&
    !hasBoundVariables(node) &&
    node.pluginData.length === 0
  )
}

/**
 * Frees the picture along with its entry, and does nothing for an id that has none.
 */
export function evictNodePicture(cache: NodePictureCache, nodeId: NodeId): void {
  cache.get(nodeId)?.picture.delete()
  cache.delete(nodeId)
}

export function renderShapeUncached(pass: ScenePass, canvas: Canvas, node: SceneNode): void {
  const isText = node.type === 'TEXT'
  renderEffects(pass, canvas, node, 'behind')
  // A text's strokes lie under its fills.
  if (isText) {
    forEachStroke(pass, node, (stroke, color) =>
      drawTextStroke(pass.text, canvas, node, pass.paints.strokePaint, stroke, color),
    )
  }
  drawFills(pass, canvas, node)
  // Here the strokes come after the fills, so they cover the fill's edge.
  if (!isText) drawStrokes(pass, canvas, node)
  renderEffects(pass, canvas, node, 'front')
}
