/*
 * Groups the drawings kept between frames and drops them at three scopes: one node, the whole
 * scene, or everything. The scene scope keeps the node and subtree pictures, so that a redraw can
 * still draw on them.
 */
import type { NodeId } from '../../document/records/node-id'
import { evictNodePicture } from '../scene/render-shape'
import type { NodePictureCache } from '../scene/scene-pass'
import { clearBacking, createRetainedBacking, type RetainedBacking } from './retained-backing'
import { clearScenePicture, type ScenePictureCache } from './scene-picture'
import { clearSubtreePictures, evictSubtreePicture } from './subtree-pictures'

/** Every drawing that a renderer keeps between frames. */
export interface PictureCaches extends ScenePictureCache {
  readonly nodePictureCache: NodePictureCache
  readonly backing: RetainedBacking
}

export function createPictureCaches(now: () => number): PictureCaches {
  return {
    scenePicture: null,
    lastCachedKeys: null,
    nodePictureCache: new Map(),
    backing: createRetainedBacking(now),
  }
}

/** Leaves the scene picture and the backing image alone: their cache keys invalidate them. */
export function invalidateNodePicture(caches: PictureCaches, nodeId: NodeId): void {
  evictNodePicture(caches.nodePictureCache, nodeId)
  // A node may be held in both caches, so both have to forget it.
  evictSubtreePicture(caches.backing.subtreePictureCache, nodeId)
}

export function invalidateScenePicture(caches: PictureCaches): void {
  clearScenePicture(caches)
  clearBacking(caches.backing)
}

export function invalidateAllPictures(caches: PictureCaches): void {
  invalidateScenePicture(caches)
  // A Map tolerates losing the entry being visited, so evicting inside the loop skips none.
  for (const nodeId of caches.nodePictureCache.keys())
    evictNodePicture(caches.nodePictureCache, nodeId)
  // `clearBacking` leaves the subtree pictures in place, so they are cleared separately.
  clearSubtreePictures(caches.backing.subtreePictureCache)
}
