import type { Canvas } from 'canvaskit-wasm'
import type { RenderProfiler } from '../profiler/render-profiler'
import { isVolatileOverlay } from '../scene/overlay-state'
import { renderPage } from '../scene/render-node'
import {
  fitsZoom,
  recordScene,
  type SceneFrame,
  type SceneKeys,
  type SceneRecording,
} from './scene-frame'

/** The scene picture holds everything within this many page units of the origin. */
const REACH = 1_000_000
const RECORDED_VIEWPORT = { x: -REACH, y: -REACH, w: 2 * REACH, h: 2 * REACH }
/** The rectangle is fixed: finding the content's bounds would walk the page again for each edit. */
const CULL_RECT = [-REACH, -REACH, REACH, REACH]

export interface ScenePictureCache {
  /** The whole page, replayed while only the view or the overlays change. */
  scenePicture: (SceneRecording & { keys: SceneKeys }) | null
  /** The keys under which the page was last cached, as a picture or as the backing image. */
  lastCachedKeys: SceneKeys | null
}

type VolatileReason = 'position-preview' | 'volatile-overlay'
type MissReason =
  | 'missing-picture'
  | 'position-preview-version'
  | 'scene-version'
  | 'font-generation'
  | 'page'
  | 'zoom'

/** How a frame drew the page. */
export type SceneDecision =
  | { mode: 'hit'; reason?: 'backing' }
  | { mode: 'volatile'; reason: VolatileReason }
  | { mode: 'record'; reason: MissReason }

export function decideScenePicture(cache: ScenePictureCache, frame: SceneFrame): SceneDecision {
  const volatile = volatileReason(cache, frame)
  if (volatile) return { mode: 'volatile', reason: volatile }
  const miss = missReason(cache, frame)
  return miss ? { mode: 'record', reason: miss } : { mode: 'hit' }
}

/** Why a recording of this frame would be useless by the next one. */
function volatileReason(
  { lastCachedKeys: cached }: ScenePictureCache,
  { keys, pass }: SceneFrame,
): VolatileReason | null {
  const isPreviewing =
    cached?.sceneVersion === keys.sceneVersion &&
    cached.positionPreviewVersion !== keys.positionPreviewVersion
  if (isPreviewing) return 'position-preview'
  return isVolatileOverlay(pass.overlay) ? 'volatile-overlay' : null
}

function missReason(
  { scenePicture }: ScenePictureCache,
  { keys, camera }: SceneFrame,
): MissReason | null {
  if (!scenePicture) return 'missing-picture'
  const recorded = scenePicture.keys
  if (recorded.positionPreviewVersion !== keys.positionPreviewVersion)
    return 'position-preview-version'
  if (recorded.sceneVersion !== keys.sceneVersion) return 'scene-version'
  if (recorded.fontGeneration !== keys.fontGeneration) return 'font-generation'
  if (recorded.pageId !== keys.pageId) return 'page'
  return fitsZoom(scenePicture, camera.zoom) ? null : 'zoom'
}

/** Draws the page as decided, on a canvas in page coordinates. */
export function drawScene(
  cache: ScenePictureCache,
  canvas: Canvas,
  frame: SceneFrame,
  { mode }: SceneDecision,
  profiler: RenderProfiler,
): void {
  const replay = () => {
    if (cache.scenePicture) canvas.drawPicture(cache.scenePicture.picture)
  }
  if (mode === 'volatile') {
    profiler.measure('render:volatile', () => renderPage(frame.pass, canvas, frame.keys.pageId))
  } else if (mode === 'hit') {
    profiler.setScenePictureDrawTime(profiler.measure('render:drawPicture', replay))
  } else {
    const recordTime = profiler.measure('render:recordPicture', () => {
      recordScenePicture(cache, frame)
      replay()
    })
    profiler.setScenePictureRecordTime(recordTime)
  }
}

function recordScenePicture(cache: ScenePictureCache, { pass, keys }: SceneFrame): void {
  clearScenePicture(cache)
  const recording = recordScene(pass, RECORDED_VIEWPORT, CULL_RECT, (recordingPass, canvas) =>
    renderPage(recordingPass, canvas, keys.pageId),
  )
  cache.scenePicture = { ...recording, keys }
  cache.lastCachedKeys = keys
}

export function clearScenePicture(cache: ScenePictureCache): void {
  cache.scenePicture?.picture.delete()
  cache.scenePicture = null
  cache.lastCachedKeys = null
}
