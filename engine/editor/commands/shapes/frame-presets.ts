/*
 * Creates a frame of a preset size in the middle of the view, or gives an existing frame such a
 * size. Creation batches the new shape with its selection so that they undo together. Resizing
 * snapshots the descendants first, then applies the frame's sizing and moves or stretches the
 * content by its constraints. Undo writes back the snapshot and the frame's overwritten fields,
 * while redo computes the content again from the same snapshot.
 */
import { parentOf } from '../../../document/geometry/node-transform'
import type { DescendantGeometry } from '../../../document/geometry/resize-geometry'
import { withInvalidatedFields } from '../../../document/graph/update-node'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { Size } from '../../../document/records/point'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import {
  applyConstraintResize,
  snapshotDescendantGeometry,
} from '../../../layout/constraint-resize'
import type { EditorCommandContext } from '../../command-context'
import { applyChanges } from '../history/changes-entry'
import { finishEdits } from '../history/finish-edits'
import { select } from '../navigation/selection'
import { viewportCenter } from '../navigation/viewport'
import { updateNode } from '../nodes/update-node'
import { createShape } from './create-shape'

interface FramePreset extends Size {
  name?: string
}

type FrameSizing = Size & NodeChanges

/** Creates and selects a frame in the middle of the view. */
export function createFrameFromPreset(
  context: EditorCommandContext,
  { width, height, name }: FramePreset,
): NodeId {
  finishEdits(context)
  const { undo, state } = context
  const center = viewportCenter(context)
  const previousIds = [...state.selectedIds]
  const frameId = undo.runBatch('Create frame', () => {
    // The center is a page point, so half the size is taken off: a 40 by 30 frame around (200,
    // 175) starts at (180, 160).
    const x = center.x - width / 2
    const y = center.y - height / 2
    const id = createShape(context, 'FRAME', x, y, width, height, state.currentPageId, name)
    undo.execute({
      label: 'Select created frame',
      forward: () => select(context, [id]),
      inverse: () => select(context, previousIds),
    })
    return id
  })
  context.setActiveTool('SELECT')
  context.requestRender()
  return frameId
}

/**
 * The frame's own alignment wins unless it is AUTO. Otherwise the parent decides, and only if it
 * has auto layout and the frame takes part in it; a grid parent counts as stretching.
 */
function isStretched(frame: SceneNode, parent: SceneNode | undefined): boolean {
  if (frame.layoutAlignSelf !== 'AUTO') return frame.layoutAlignSelf === 'STRETCH'
  if (!parent || parent.layoutMode === 'NONE' || frame.layoutPositioning === 'ABSOLUTE')
    return false
  return parent.layoutMode === 'GRID' || parent.counterAxisAlign === 'STRETCH'
}

function applySizing(
  context: EditorCommandContext,
  id: NodeId,
  from: Size,
  to: FrameSizing,
  descendants: ReadonlyMap<NodeId, DescendantGeometry>,
): void {
  const { graph } = context
  graph.updateNode(id, to)
  // A second pass fits the content of nested auto layout frames, which the first pass has sized.
  for (let pass = 0; pass < 2; pass++) {
    // Both passes start from the same sizes and the same snapshot, so the second doesn't add the
    // resize a second time.
    for (const [childId, changes] of applyConstraintResize(graph, id, from, to, descendants)) {
      const child = graph.getNode(childId)
      if (!child || valuesEqual(pickKeys(child, keysOf(changes)), changes)) continue
      // Only the editor's update refits a text.
      if (child.type === 'TEXT') updateNode(context, childId, changes)
      else graph.updateNode(childId, changes)
    }
    context.runLayoutForNode(id)
  }
}

/** Gives a frame a fixed size; its content follows its constraints. */
export function resizeFrameToPreset(
  context: EditorCommandContext,
  id: NodeId,
  { width, height }: FramePreset,
): void {
  finishEdits(context)
  const { graph } = context
  const frame = graph.getNode(id)
  if (frame?.type !== 'FRAME') return
  // Fixed sizing, no growth and MIN in place of a stretch keep the layout from overriding the
  // preset size.
  const after = {
    width,
    height,
    primaryAxisSizing: 'FIXED',
    counterAxisSizing: 'FIXED',
    layoutGrow: 0,
    layoutAlignSelf: isStretched(frame, parentOf(frame, graph)) ? 'MIN' : frame.layoutAlignSelf,
  } as const
  const before = pickKeys(frame, keysOf(after))
  // An equal size alone isn't enough to stop here: the sizing and alignment fields must match too.
  if (valuesEqual(before, after)) return
  // Covers more than `before`: updating the frame also resets derived fields, and undo has to
  // restore those.
  const overwritten = pickKeys(frame, keysOf(withInvalidatedFields(frame, after)))

  // Taken before the first forward, which changes the content.
  const descendants = snapshotDescendantGeometry(graph, id) ?? new Map<NodeId, DescendantGeometry>()
  context.undo.execute({
    label: 'Resize frame to preset',
    forward: () => applySizing(context, id, before, after, descendants),
    inverse: () =>
      applyChanges(context, new Map<NodeId, NodeChanges>([[id, overwritten], ...descendants]), [
        id,
      ]),
  })
  context.requestRender()
}
