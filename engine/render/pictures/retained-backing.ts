/*
 * Keeps the page as an image larger than the viewport and redraws that image under each frame's
 * camera. `drawRetainedBacking` first updates the state: a missing, outdated or too small image is
 * rebuilt within the frame, while a mere change of zoom is rebuilt in slices as the old image
 * stays on screen. A finished build replaces the image in `sceneBacking`. The state owns the
 * build's surface and the image, and both must be deleted explicitly.
 */
import type { Canvas, Image, Surface } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import { rgbaImageInfo } from '../library/raster-surface'
import { applyViewport } from '../scene/camera'
import {
  type BackingGeometry,
  backingGeometryFor,
  backingScreenRect,
  coversViewport,
  hasCameraZoom,
  sameGeometry,
} from './backing-geometry'
import { createPreviewWindow, type PreviewWindow, trackRecordTime } from './preview-window'
import { type SceneFrame, type SceneKeys, sameKeys } from './scene-frame'
import { getSubtreePicture, type SubtreePictureCache } from './subtree-pictures'

const SLICE_MS = 6

interface SceneBacking {
  image: Image
  keys: SceneKeys
  geometry: BackingGeometry
}

interface SceneBackingBuild {
  surface: Surface
  /**
   * A copy taken when the build starts, so `index` stays meaningful across frames.
   */
  childIds: NodeId[]
  /** The next child to draw. */
  index: number
  startedAt: number
  keys: SceneKeys
  geometry: BackingGeometry
}

/** The page rasterized beyond the viewport, so that a pan or zoom only moves an image. */
export interface RetainedBacking {
  readonly now: () => number
  readonly preview: PreviewWindow
  readonly subtreePictureCache: SubtreePictureCache
  sceneBacking: SceneBacking | null
  /** The backing's replacement at a new zoom, drawn over several frames. */
  sceneBackingBuild: SceneBackingBuild | null
  /** Disables the backing until the on-screen surface is replaced. */
  sceneBackingAllocationFailed: boolean
  /** Whether the last frame showed a scaled image, so that a sharp frame must follow. */
  needsCrispRender: boolean
}

export function createRetainedBacking(now: () => number): RetainedBacking {
  return {
    now,
    preview: createPreviewWindow(),
    subtreePictureCache: { recordings: new Map(), keys: null },
    sceneBacking: null,
    sceneBackingBuild: null,
    sceneBackingAllocationFailed: false,
    needsCrispRender: false,
  }
}

/**
 * Brings the backing up to date and draws it on the surface, whose canvas must be in screen
 * coordinates. False when there is no backing to show, and the caller must draw the scene.
 */
export function drawRetainedBacking(
  state: RetainedBacking,
  surface: Surface,
  frame: SceneFrame,
): boolean {
  updateBacking(state, surface, frame)
  const backing = state.sceneBacking
  // After a failed allocation even an image that still exists is no longer shown.
  if (state.sceneBackingAllocationFailed || !backing) return false
  state.needsCrispRender =
    !hasCameraZoom(backing.geometry, frame.camera) || state.sceneBackingBuild !== null
  drawBacking(surface.getCanvas(), backing, frame)
  return true
}

function updateBacking(state: RetainedBacking, surface: Surface, frame: SceneFrame): void {
  const { sceneBacking: backing, sceneBackingBuild: build } = state
  const { camera, keys } = frame
  // A build continues only for the same content and view. The pan is part of the geometry, so
  // panning during a build also discards it.
  if (
    build &&
    !(sameKeys(build.keys, keys) && sameGeometry(build.geometry, backingGeometryFor(camera)))
  ) {
    discardBuild(state)
  }
  if (!backing || !sameKeys(backing.keys, keys) || !coversViewport(backing.geometry, camera)) {
    startBuild(state, surface, frame)
    // There is nothing correct to show meanwhile, so an endless budget finishes the build in this
    // frame.
    advanceBuild(state, frame, Number.POSITIVE_INFINITY)
    return
  }
  const isPreviewOver = state.now() >= state.preview.until
  // Each viewport change moves `until` forward, so the rebuild waits for a pause in the movement.
  // A pan that stays within the margin keeps the zoom and needs no rebuild.
  if (isPreviewOver && !state.sceneBackingBuild && !hasCameraZoom(backing.geometry, camera)) {
    startBuild(state, surface, frame)
  }
  advanceBuild(state, frame, SLICE_MS)
}

function startBuild(state: RetainedBacking, screen: Surface, frame: SceneFrame): void {
  // An earlier build's surface would leak if its reference were just overwritten.
  discardBuild(state)
  const { pass, keys, pageColor } = frame
  const startedAt = state.now()
  const geometry = backingGeometryFor(frame.camera)
  const surface = allocateSurface(state, screen, frame, geometry)
  if (!surface) return
  const canvas = surface.getCanvas()
  canvas.clear([pageColor.r, pageColor.g, pageColor.b, 1])
  // Scaling by the pixel ratio comes first, so that the viewport's pan and zoom apply in CSS
  // pixels. The pan comes from the geometry rather than the camera, because it includes the
  // margin.
  canvas.scale(geometry.dpr, geometry.dpr)
  applyViewport(canvas, geometry)
  // If the page isn't in the graph the list is empty, and the image holds only the page color.
  const childIds = [...(pass.graph.getNode(keys.pageId)?.childIds ?? [])]
  state.sceneBackingBuild = { surface, childIds, index: 0, startedAt, keys, geometry }
}

function allocateSurface(
  state: RetainedBacking,
  screen: Surface,
  { pass }: SceneFrame,
  geometry: BackingGeometry,
): Surface | null {
  if (state.sceneBackingAllocationFailed) return null
  const width = Math.ceil(geometry.width * geometry.dpr)
  const height = Math.ceil(geometry.height * geometry.dpr)
  try {
    return screen.makeSurface(rgbaImageInfo(pass.graphicsLibrary, width, height, 'Premul'))
  } catch (error) {
    // Remembering the failure keeps later frames from trying, and logging, again.
    state.sceneBackingAllocationFailed = true
    console.warn(
      `Retained scene backing disabled: the graphics library failed to allocate ${width}×${height}`,
      error,
    )
    return null
  }
}

/** Draws top-level nodes until the budget is spent, at least one, and commits a finished build. */
function advanceBuild(state: RetainedBacking, frame: SceneFrame, budgetMs: number): void {
  const build = state.sceneBackingBuild
  if (!build) return
  const canvas = build.surface.getCanvas()
  const deadline = state.now() + budgetMs
  while (build.index < build.childIds.length) {
    const picture = getSubtreePicture(
      state.subtreePictureCache,
      frame,
      build.childIds[build.index++]!,
    )
    if (picture) canvas.drawPicture(picture)
    // Checking the time after drawing guarantees progress even when one child exceeds the budget.
    // With three children of 4 ms each and 6 ms to spend, the first frame draws two and the next
    // draws the third. The last child skips the check and goes on to the commit.
    if (build.index < build.childIds.length && state.now() >= deadline) return
  }
  build.surface.flush()
  const image = build.surface.makeImageSnapshot()
  // This deletes the build's surface along with the old image, so the snapshot has to be taken
  // before it.
  clearBacking(state)
  state.sceneBacking = { image, keys: build.keys, geometry: build.geometry }
  // The elapsed time runs from the start of the build, so it includes the gaps between slices.
  trackRecordTime(state.preview, state.now() - build.startedAt)
}

function drawBacking(
  canvas: Canvas,
  { image, geometry }: SceneBacking,
  { pass, camera }: SceneFrame,
): void {
  const { graphicsLibrary: library, paints } = pass
  const { x, y, width, height } = backingScreenRect(geometry, camera)
  // The source is in device pixels and the target in CSS pixels. With a backing made at zoom 1 and
  // a camera at zoom 2, an image 1500 wide is drawn 3000 wide.
  canvas.drawImageRectOptions(
    image,
    [0, 0, geometry.width * geometry.dpr, geometry.height * geometry.dpr],
    [x, y, x + width, y + height],
    library.FilterMode.Linear,
    library.MipmapMode.None,
    paints.opacityPaint,
  )
}

function discardBuild(state: RetainedBacking): void {
  state.sceneBackingBuild?.surface.delete()
  state.sceneBackingBuild = null
}

/**
 * Repeated calls are harmless, since both fields are null after the first.
 */
export function clearBacking(state: RetainedBacking): void {
  discardBuild(state)
  state.sceneBacking?.image.delete()
  state.sceneBacking = null
}
