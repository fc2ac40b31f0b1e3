/*
 * Decides which cached data a node change makes stale, and drops it in each of the given
 * renderers. The decision is a function of its own, free of side effects, and depends on the
 * changed fields and on whether the change is a preview.
 */
import type { NodeId } from '../document/records/node-id'
import { keysOf } from '../document/records/plain-data'
import type { NodeChanges } from '../document/records/scene-node'
import type { CanvasRenderer } from '../render/renderer/canvas-renderer'

const GEOMETRY_FIELDS = new Set(['vectorNetwork', 'fillGeometry', 'strokeGeometry'])
/** A preview that changes only these fields moves the node's picture without invalidating it. */
const PLACEMENT_FIELDS = new Set(['x', 'y', 'rotation', 'flipX', 'flipY', 'parentId'])

export function rendererInvalidationForChange(
  changes: NodeChanges,
  { preview }: { preview: boolean },
): { geometryCache: boolean; nodePicture: boolean } {
  const fields = keysOf(changes)
  // Changing only `x` clears nothing in a preview, but clears the picture otherwise. Changing
  // `vectorNetwork` clears both, preview or not.
  return {
    geometryCache: fields.some((field) => GEOMETRY_FIELDS.has(field)),
    nodePicture: !preview || fields.some((field) => !PLACEMENT_FIELDS.has(field)),
  }
}

export function invalidateRendererCaches(
  renderers: Iterable<CanvasRenderer>,
  id: NodeId,
  changes: NodeChanges,
  { preview }: { preview: boolean },
): void {
  const { geometryCache, nodePicture } = rendererInvalidationForChange(changes, { preview })
  for (const renderer of renderers) {
    if (geometryCache) renderer.invalidateVectorPath(id)
    if (nodePicture) renderer.invalidateNodePicture(id)
  }
}
