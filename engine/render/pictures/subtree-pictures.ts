import type { SkPicture } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import { UNBOUNDED_VIEWPORT } from '../scene/camera'
import { subtreeInkBounds, toRect } from '../scene/ink-bounds'
import { renderNode } from '../scene/render-node'
import {
  fitsZoom,
  recordScene,
  type SceneFrame,
  type SceneKeys,
  type SceneRecording,
  sameKeys,
} from './scene-frame'

/** One picture per top-level node, so that a backing for a new viewport needs no walk. */
export interface SubtreePictureCache {
  readonly recordings: Map<NodeId, SceneRecording>
  /** The cache keys under which all of the recordings were made. */
  keys: SceneKeys | null
}

/** The picture belongs to the cache. Null when the node is missing or invisible. */
export function getSubtreePicture(
  cache: SubtreePictureCache,
  { pass, keys }: SceneFrame,
  nodeId: NodeId,
): SkPicture | null {
  if (!sameKeys(cache.keys, keys)) {
    clearSubtreePictures(cache)
    cache.keys = keys
  }
  const cached = cache.recordings.get(nodeId)
  if (cached && fitsZoom(cached, pass.zoom)) return cached.picture
  evictSubtreePicture(cache, nodeId)

  const node = pass.graph.getNode(nodeId)
  const bounds = node && subtreeInkBounds(pass.graph, [node])
  if (!bounds) return null
  const recording = recordScene(pass, UNBOUNDED_VIEWPORT, toRect(bounds), (recordingPass, canvas) =>
    renderNode(recordingPass, canvas, nodeId),
  )
  cache.recordings.set(nodeId, recording)
  return recording.picture
}

export function evictSubtreePicture({ recordings }: SubtreePictureCache, nodeId: NodeId): void {
  recordings.get(nodeId)?.picture.delete()
  recordings.delete(nodeId)
}

export function clearSubtreePictures(cache: SubtreePictureCache): void {
  for (const nodeId of cache.recordings.keys()) evictSubtreePicture(cache, nodeId)
  cache.keys = null
}
