import type { Canvas } from 'canvaskit-wasm'
import { isUpright } from '../../document/geometry/node-transform'
import type { NodeId } from '../../document/records/node-id'
import type { Point } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { clipsChildren } from '../../document/records/scene-node'
import { dropTargetOpacity, selectionColor } from '../../document/records/state/overlay-style'
import { fontManager } from '../../fonts/font-manager'
import { withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import { drawTextEditOverlay } from '../overlays/text-edit-overlay'
import { isNormalBlendMode, toLibraryBlendMode } from '../paint/blend-mode'
import { getCachedBlur } from '../paint/filter-cache'
import { setPaintColor } from '../paint/paints'
import { makeRect } from '../paths/corners'
import { clipNodeBox } from '../paths/node-shape'
import { renderBooleanOperation } from './boolean-operation'
import { renderComponentSet, renderSection } from './containers'
import { isCulled } from './culling'
import { blurSigma, isLayerBlur } from './effect-geometry'
import { isBackgroundBlur, renderBackgroundBlurs, renderEffects } from './effects'
import { subtreeInkBounds, toRect } from './ink-bounds'
import { openEffectLayer } from './layers'
import { drawLayoutGrids } from './layout-grids'
import { applyNodeTransform } from './node-transform'
import { shownRotation } from './overlay-state'
import { renderShape } from './render-shape'
import type { ScenePass } from './scene-pass'

const DROP_TARGET_WIDTH = 2

/** Draws the children of a page, or nothing when the page is missing. */
export function renderPage(pass: ScenePass, canvas: Canvas, pageId: NodeId): void {
  for (const id of pass.graph.getNode(pageId)?.childIds ?? []) renderNode(pass, canvas, id)
}

/**
 * Draws a node and its subtree. The last three arguments serve culling: the summed positions of
 * the ancestors, and whether one of them is rotated or flipped.
 */
export function renderNode(
  pass: ScenePass,
  canvas: Canvas,
  id: NodeId,
  parentX = 0,
  parentY = 0,
  ancestorTransformed = false,
): void {
  const node = pass.graph.getNode(id)
  if (!node || !isDrawn(pass, node)) return
  pass.stats.nodeCount++
  const x = parentX + node.x
  const y = parentY + node.y
  if (isCulled(pass, node, x, y, ancestorTransformed)) {
    pass.stats.culledCount++
    return
  }
  withSavedCanvas(canvas, () => {
    const rotation = shownRotation(pass.overlay, node)
    blurBackdrop(pass, canvas, node, rotation)
    openNodeLayers(pass, canvas, node)
    applyNodeTransform(canvas, node, rotation)
    renderContent(pass, canvas, node)
    if (pass.overlay.editingTextId === id) drawTextEditOverlay(pass, canvas, node)
    if (pass.overlay.dropTargetId === id) drawDropTarget(pass, canvas, node)
    drawLayoutGrids(pass, canvas, node)
    const isTransformed = ancestorTransformed || rotation !== 0 || !isUpright(node)
    renderChildren(pass, canvas, node, { x, y, isTransformed })
  })
}

/**
 * Blurs the page behind a node whose own layers would hide it from `renderEffects`, and behind the
 * containers that `renderEffects` doesn't draw.
 */
function blurBackdrop(pass: ScenePass, canvas: Canvas, node: SceneNode, rotation: number): void {
  if (!node.effects.some(isBackgroundBlur)) return
  const isPlainContainer = node.type === 'SECTION' || node.type === 'COMPONENT_SET'
  if (!isPlainContainer && !isComposited(node) && !node.effects.some(isLayerBlur)) return
  withSavedCanvas(canvas, () => {
    applyNodeTransform(canvas, node, rotation)
    renderBackgroundBlurs(pass, canvas, node)
  })
}

/** False for masks, which their parent draws, and for the vector being edited (an overlay). */
function isDrawn({ overlay }: ScenePass, node: SceneNode): boolean {
  if (!node.visible || node.internalOnly || node.isMask) return false
  return overlay.nodeEditState?.nodeId !== node.id && !fontManager.isNodeBlocked(node.id)
}

function isComposited({ opacity, blendMode }: SceneNode): boolean {
  return opacity < 1 || !isNormalBlendMode(blendMode)
}

/** Opens the layers for the node's opacity, blend mode and blur, in its parent's coordinates. */
function openNodeLayers(pass: ScenePass, canvas: Canvas, node: SceneNode): void {
  const composites = isComposited(node)
  const blur = node.effects.find(isLayerBlur)
  if (!composites && !blur) return
  const {
    graphicsLibrary: library,
    paints: { opacityPaint },
  } = pass
  const bounds = layerBounds(pass, [node])
  if (composites) {
    opacityPaint.setAlphaf(node.opacity)
    opacityPaint.setBlendMode(toLibraryBlendMode(library, node.blendMode))
    canvas.saveLayer(opacityPaint, bounds)
    opacityPaint.setAlphaf(1)
    opacityPaint.setBlendMode(library.BlendMode.SrcOver)
  }
  if (blur)
    openEffectLayer(pass, canvas, bounds, {
      imageFilter: getCachedBlur(pass.filters, blurSigma(blur)),
    })
}

/** Null (no bounds) while a previewed rotation or edited text makes the graph's geometry outdated. */
function layerBounds(
  { graph, overlay }: ScenePass,
  siblings: readonly SceneNode[],
): number[] | null {
  if (overlay.rotationPreview || overlay.editingTextId) return null
  const bounds = subtreeInkBounds(graph, siblings)
  return bounds && toRect(bounds)
}

function renderContent(pass: ScenePass, canvas: Canvas, node: SceneNode): void {
  if (node.type === 'SECTION') renderSection(pass, canvas, node)
  else if (node.type === 'COMPONENT_SET') renderComponentSet(pass, canvas, node)
  else if (node.type === 'BOOLEAN_OPERATION') {
    renderEffects(pass, canvas, node, 'behind')
    renderBooleanOperation(pass, canvas, node)
    renderEffects(pass, canvas, node, 'front')
  } else renderShape(pass, canvas, node)
}

function drawDropTarget(
  { paints: { auxStroke }, zoom }: ScenePass,
  canvas: Canvas,
  node: SceneNode,
): void {
  setPaintColor(auxStroke, selectionColor, dropTargetOpacity)
  auxStroke.setStrokeWidth(DROP_TARGET_WIDTH / zoom)
  canvas.drawRect(makeRect(node), auxStroke)
}

/** The summed positions of a node and its ancestors, and whether one is rotated or flipped. */
interface ChildPlacement extends Point {
  isTransformed: boolean
}

/**
 * Draws the children, clipped if the node clips them. A run of masks applies to the siblings above
 * it, up to the next mask.
 */
function renderChildren(
  pass: ScenePass,
  canvas: Canvas,
  parent: SceneNode,
  placement: ChildPlacement,
): void {
  if (parent.childIds.length === 0 || parent.type === 'BOOLEAN_OPERATION') return
  if (clipsChildren(parent)) clipNodeBox(pass.graphicsLibrary, canvas, parent)
  const groups: { masks: SceneNode[]; content: SceneNode[] }[] = [{ masks: [], content: [] }]
  for (const child of pass.graph.getChildren(parent.id)) {
    const group = groups.at(-1)!
    if (!child.isMask || !child.visible) group.content.push(child)
    else if (group.content.length === 0) group.masks.push(child)
    else groups.push({ masks: [child], content: [] })
  }
  const { x, y, isTransformed } = placement
  for (const { masks, content } of groups) {
    const drawContent = () => {
      for (const { id } of content) renderNode(pass, canvas, id, x, y, isTransformed)
    }
    if (masks.length === 0) drawContent()
    else if (content.length > 0) renderMasked(pass, canvas, masks, placement, drawContent)
  }
}

function renderMasked(
  pass: ScenePass,
  canvas: Canvas,
  masks: readonly SceneNode[],
  placement: ChildPlacement,
  drawContent: () => void,
): void {
  const bounds = layerBounds(pass, masks)
  withSavedCanvas(canvas, () => {
    openEffectLayer(pass, canvas, bounds)
    drawContent()
    openEffectLayer(pass, canvas, bounds, { blendMode: pass.graphicsLibrary.BlendMode.DstIn })
    for (const mask of masks) {
      withSavedCanvas(canvas, () => renderMask(pass, canvas, mask, placement, bounds))
    }
  })
}

/** The mask's content and children count, but not its own opacity and blur. */
function renderMask(
  pass: ScenePass,
  canvas: Canvas,
  mask: SceneNode,
  { x, y, isTransformed }: ChildPlacement,
  bounds: number[] | null,
): void {
  if (mask.maskType === 'LUMINANCE') {
    deleteAfter(pass.graphicsLibrary.ColorFilter.MakeLuma(), (colorFilter) =>
      openEffectLayer(pass, canvas, bounds, { colorFilter }),
    )
  }
  const rotation = shownRotation(pass.overlay, mask)
  applyNodeTransform(canvas, mask, rotation)
  renderContent(pass, canvas, mask)
  renderChildren(pass, canvas, mask, {
    x: x + mask.x,
    y: y + mask.y,
    isTransformed: isTransformed || rotation !== 0 || !isUpright(mask),
  })
}
