/*
 * Works out the new geometry of a layer and its descendants first, and only then writes it through
 * the editor, so that one undo step covers the whole resize.
 */
import { resizeGeometry, snapshotGeometry } from '../../../engine/document/geometry/resize-geometry'
import type { Size } from '../../../engine/document/records/point'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import {
  applyConstraintResize,
  snapshotDescendantGeometry,
} from '../../../engine/layout/constraint-resize'
import type { Island } from '../island'
import type { EditOptions } from './edit-layer'

/** Resizes a layer with its outline and children, as dragging its edge does. */
export function resizeLayer(
  { editor }: Island,
  node: SceneNode,
  size: Size,
  label: string,
  { coalesceKey }: EditOptions,
): void {
  // Both snapshots hold the old geometry, from which the outline and the constraints are computed.
  const before = snapshotGeometry(node)
  const children = snapshotDescendantGeometry(editor.graph, node.id)
  const changes = new Map([
    [node.id, resizeGeometry(node.type, before, { x: node.x, y: node.y, ...size })],
    ...(children ? applyConstraintResize(editor.graph, node.id, before, size, children) : []),
  ])
  // The coalesceKey goes to the batch, not to the single updates inside it.
  editor.undo.runBatch(
    label,
    () => {
      for (const [id, geometry] of changes) editor.updateNodeWithUndo(id, geometry, label)
    },
    coalesceKey,
  )
}
