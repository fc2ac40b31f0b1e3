/*
 * Draws one frame onto a surface: it clears the canvas, paints the page and the overlays as far as
 * the layer asks for them, flushes, and reports what was done. The page is drawn from a decision
 * made by comparing the frame with the picture caches, and the "scene" layer first tries the
 * retained backing. Both passes start from the same scaled canvas state, which is restored between
 * them. Node counts collect in the pass's stats during the walk and are read after the flush.
 */
import type { Canvas, Surface } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import type { RulerTheme } from '../../document/records/state/overlay-hints'
import { withSavedCanvas } from '../library/canvas-state'
import { drawAutoLayoutHover } from '../overlays/auto-layout-hints'
import { drawLayoutInsertIndicator, drawMarquee, drawSnapGuides } from '../overlays/drag-feedback'
import { drawComponentLabels } from '../overlays/labels/component-labels'
import type { LabelCache } from '../overlays/labels/label-cache'
import { drawSectionTitles } from '../overlays/labels/section-titles'
import type { NodeFlashes } from '../overlays/node-flashes'
import { drawEnteredContainer, drawHoverHighlight } from '../overlays/node-outlines'
import type { OverlayPass } from '../overlays/overlay-pass'
import { drawRemoteCursors } from '../overlays/remote-cursors'
import { drawRulers } from '../overlays/rulers'
import { drawSelection } from '../overlays/selection'
import { drawNodeEditOverlay } from '../overlays/vector/node-edit-overlay'
import { drawPenOverlay } from '../overlays/vector/pen-overlay'
import type { PictureCaches } from '../pictures/picture-caches'
import { trackSceneViewport } from '../pictures/preview-window'
import { drawRetainedBacking } from '../pictures/retained-backing'
import type { SceneFrame } from '../pictures/scene-frame'
import { decideScenePicture, drawScene, type SceneDecision } from '../pictures/scene-picture'
import type { RenderProfiler } from '../profiler/render-profiler'
import { applyViewport } from '../scene/camera'
import { drawPageGuides } from '../scene/page-guides'

/** What a canvas shows: page and overlays, the page alone, or overlays on transparency. */
export type RenderLayer = 'full' | 'scene' | 'overlays'

/**
 * The pictures, flashes and label cache carry state from one frame to the next, while the pass and
 * its stats are made for a single frame.
 */
export interface Frame extends SceneFrame {
  readonly surface: Surface
  readonly pictures: PictureCaches
  readonly flashes: NodeFlashes
  readonly labelCache: LabelCache
  readonly profiler: RenderProfiler
  readonly layer: RenderLayer
  readonly selectedIds: ReadonlySet<NodeId>
  readonly showRulers: boolean
  readonly rulerTheme: RulerTheme | undefined
}

export interface FrameReport {
  /** Null for the "overlays" layer. */
  scene: SceneDecision | null
  /** The number of nodes that this frame visited; 0 when it replayed a picture. */
  nodeCount: number
  /**
   * These nodes are included in nodeCount: 7 visited with 2 culled leaves 5 that were not culled.
   */
  culledCount: number
}

export function drawFrame(frame: Frame): FrameReport {
  const { surface, layer, pageColor, camera, pass, profiler } = frame
  profiler.beginFrame()
  // Reset so that a frame which neither replays nor records a picture doesn't show the times of an
  // earlier one.
  profiler.setScenePictureDrawTime(0)
  profiler.setScenePictureRecordTime(0)
  // The flush time is not reset: the HUD is drawn before the flush and would always show 0.
  const canvas = surface.getCanvas()
  // Positions cached earlier may predate an edit, so they are dropped before anything in this
  // frame reads them.
  pass.graph.clearAbsPosCache()
  // The page colour's own alpha is ignored, which keeps the page layers opaque; the overlays start
  // from full transparency.
  canvas.clear(layer === 'overlays' ? [0, 0, 0, 0] : [pageColor.r, pageColor.g, pageColor.b, 1])
  // Lets a pass work in viewport units: at a pixel ratio of 2, the point 10,5 lands on device
  // pixel 20,10. The saved state also keeps the camera transform of the page out of the overlays.
  const inScreenSpace = <R>(draw: (canvas: Canvas, frame: Frame) => R) =>
    withSavedCanvas(canvas, () => {
      canvas.scale(camera.dpr, camera.dpr)
      return draw(canvas, frame)
    })

  const scene = layer === 'overlays' ? null : inScreenSpace(drawScenePass)
  if (layer !== 'scene') inScreenSpace(drawOverlayPass)
  profiler.setFlushTime(profiler.measure('render:flush', () => surface.flush()))
  const { nodeCount, culledCount } = pass.stats
  // A replayed picture visits no nodes, so the counts of the walk that recorded it stay.
  if (nodeCount > 0 || (scene && scene.mode !== 'hit'))
    profiler.setNodeCounts(nodeCount, culledCount)
  profiler.endFrame()
  return { scene, nodeCount, culledCount }
}

function drawScenePass(canvas: Canvas, frame: Frame): SceneDecision {
  const { profiler } = frame
  profiler.beginPhase('render:scene')
  const decision = drawPage(canvas, frame)
  profiler.setScenePictureMode(decision.mode, decision.reason)
  profiler.endPhase('render:scene')
  return decision
}

/**
 * Chooses how the page reaches the canvas and returns the decision that was really carried out.
 */
function drawPage(canvas: Canvas, frame: Frame): SceneDecision {
  const { pictures, camera } = frame
  // Decided before the backing is tried, because a volatile frame must bypass the retained image.
  const decision = decideScenePicture(pictures, frame)
  if (frame.layer === 'scene') {
    const { backing } = pictures
    // Runs for each "scene" frame, even one that ends up drawn directly, so the preview knows the
    // latest view.
    trackSceneViewport(backing.preview, camera, backing.now())
    // Cleared before the attempt, so a frame drawn directly leaves no old request for another
    // redraw.
    backing.needsCrispRender = false
    if (decision.mode !== 'volatile' && drawRetainedBacking(backing, frame.surface, frame)) {
      // The early return skips drawScene, so the keys of what is now shown have to be stored here.
      pictures.lastCachedKeys = frame.keys
      // Replaces the earlier decision, which may have been to record. After a surface change, for
      // example, the picture is gone, yet the frame counts as a hit with the reason "backing".
      return { mode: 'hit', reason: 'backing' }
    }
  }
  // Applied after the backing had its turn, and on top of the pixel ratio, so drawScene can work
  // in page coordinates.
  applyViewport(canvas, camera)
  drawScene(pictures, canvas, frame, decision, frame.profiler)
  return decision
}

/** Draws the overlays in screen coordinates, from bottom to top. */
function drawOverlayPass(canvas: Canvas, frame: Frame): void {
  const { camera, keys, selectedIds, flashes, labelCache, profiler } = frame
  const { overlay, text } = frame.pass
  // Extends the scene pass instead of replacing it, so overlays use the same graph, paints and
  // zoom as the page.
  const pass: OverlayPass = {
    ...frame.pass,
    viewport: camera,
    labelFont: text.labelFont,
    sizeFont: text.sizeFont,
    selectionTheme: overlay.selectionTheme,
  }
  // Must come before the labels are drawn. The label hit tests between frames read this cache too.
  // A caller without a scene version passes -1 each time, so that key doesn't reveal its edits.
  labelCache.update(pass.graph, keys.pageId, keys.sceneVersion)
  profiler.measure('render:sectionTitles', () => drawSectionTitles(pass, canvas, labelCache))
  profiler.measure('render:componentLabels', () => drawComponentLabels(pass, canvas, labelCache))
  // The node whose outline is being edited gets no hover highlight. Hovering any other node during
  // the edit still shows one.
  if (overlay.hoveredNodeId !== overlay.nodeEditState?.nodeId)
    drawHoverHighlight(pass, canvas, overlay.hoveredNodeId)
  drawEnteredContainer(pass, canvas, overlay.enteredContainerId)
  profiler.measure('render:selection', () => drawSelection(pass, canvas, selectedIds, overlay))
  flashes.drawFlashes(pass, canvas)
  drawPageGuides(canvas, pass.graph.getNode(keys.pageId), camera, pass.paints.auxStroke)
  drawSnapGuides(pass, canvas, overlay.snapGuides)
  drawMarquee(pass, canvas, overlay.marquee)
  drawLayoutInsertIndicator(pass, canvas, overlay.layoutInsertIndicator)
  drawAutoLayoutHover(pass, canvas, overlay.autoLayoutHover)
  drawNodeEditOverlay(pass, canvas, overlay.nodeEditState)
  drawPenOverlay(pass, canvas, overlay.penState)
  drawRemoteCursors(pass, canvas, overlay.remoteCursors)
  // Drawn after the canvas overlays so that the rulers cover them. The check sits inside the
  // measurement, so a frame without rulers is measured as well.
  profiler.measure('render:rulers', () => {
    if (frame.showRulers) drawRulers(pass, canvas, selectedIds, frame.rulerTheme)
  })
  // Comes last to stay on top of everything, rulers included.
  profiler.drawHUD(canvas, frame.showRulers)
}
