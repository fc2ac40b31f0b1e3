import type { Canvas, InputRect, SkPicture } from 'canvaskit-wasm'
import type { Rgb } from '../../document/records/color'
import type { NodeId } from '../../document/records/node-id'
import { recordPicture } from '../library/record-picture'
import type { Camera, WorldViewport } from '../scene/camera'
import type { ScenePass } from '../scene/scene-pass'

/** A cached drawing of the page is valid while its keys equal the current frame's. */
export interface SceneKeys {
  pageId: NodeId
  sceneVersion: number
  positionPreviewVersion: number
  fontGeneration: number
}

/** Everything that one frame draws the page from. */
export interface SceneFrame {
  readonly pass: ScenePass
  readonly camera: Camera
  readonly keys: SceneKeys
  readonly pageColor: Rgb
}

export function sameKeys(a: SceneKeys | null | undefined, b: SceneKeys): boolean {
  return (
    a?.pageId === b.pageId &&
    a.sceneVersion === b.sceneVersion &&
    a.positionPreviewVersion === b.positionPreviewVersion &&
    a.fontGeneration === b.fontGeneration
  )
}

export interface SceneRecording {
  readonly picture: SkPicture
  /** The only zoom at which the picture is right; null when it is right at any. */
  readonly zoom: number | null
}

/** Records what `draw` draws of the plain scene, culled by `worldViewport` instead of the frame's. */
export function recordScene(
  framePass: ScenePass,
  worldViewport: WorldViewport,
  cullRect: InputRect,
  draw: (pass: ScenePass, canvas: Canvas) => void,
): SceneRecording {
  const pass = { ...framePass, overlay: {}, worldViewport }
  pass.stats.dependsOnZoom = false
  const picture = recordPicture(pass.graphicsLibrary, cullRect, (canvas) => draw(pass, canvas))
  return { picture, zoom: pass.stats.dependsOnZoom ? pass.zoom : null }
}

export function fitsZoom(recording: SceneRecording, zoom: number): boolean {
  return recording.zoom === null || recording.zoom === zoom
}
