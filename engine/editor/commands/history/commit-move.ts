/*
 * Builds the undo entries for moves, moves between parents and dragged duplicates. The first two
 * pass the state from before the drag to shared helpers. The duplicate entry keeps subtree
 * snapshots instead, because undo deletes the nodes and redo has to create them again.
 */
import { moveToSlots } from '../../../document/graph/child-slots'
import { restoreSubtree, snapshotSubtree } from '../../../document/graph/subtree-snapshot'
import type { NodeId } from '../../../document/records/node-id'
import type { Point } from '../../../document/records/point'
import type { EditorCommandContext } from '../../command-context'
import { select } from '../navigation/selection'
import { pushPositionsEntry } from './changes-entry'
import { capturePlacements, type Placement, pushPlacementsEntry } from './placements'

// A commit records what a drag has already changed in the graph.

export function commitMove(
  context: EditorCommandContext,
  before: ReadonlyMap<NodeId, Point>,
): void {
  pushPositionsEntry(context, 'Move', before)
}

/** `before` comes from `capturePlacements` at the start of the drag. */
export function commitMoveWithReparent(
  context: EditorCommandContext,
  before: ReadonlyMap<NodeId, Placement>,
): void {
  pushPlacementsEntry(context, 'Move', before)
}

export function commitDuplicateMove(
  context: EditorCommandContext,
  duplicateIds: readonly NodeId[],
  previousSelection: Iterable<NodeId>,
): void {
  const placements = capturePlacements(context.graph, duplicateIds)
  const ids = [...placements.keys()]
  if (ids.length === 0) return
  // Taken before the layout runs, so redo restores the nodes as they were dropped and then repeats
  // the layout.
  const snapshots = new Map(ids.map((id) => [id, snapshotSubtree(context.graph, id)]))
  const previousIds = [...previousSelection]
  for (const id of ids) context.runLayoutForNode(id)
  context.undo.push({
    label: 'Duplicate',
    forward() {
      for (const [id, snapshot] of snapshots) {
        if (context.graph.getNode(id)) continue
        restoreSubtree(context.graph, snapshot.get(id)!, placements.get(id)!.parentId, snapshot)
      }
      // Slots are assigned once all duplicates exist, since the index of one can count another as
      // its sibling.
      moveToSlots(context.graph, placements)
      for (const id of ids) context.runLayoutForNode(id)
      select(context, ids)
    },
    inverse() {
      for (const id of ids.toReversed()) context.graph.deleteNode(id)
      // The set lays out a parent once, even if it held several duplicates.
      const parentIds = new Set([...placements.values()].map(({ parentId }) => parentId))
      for (const parentId of parentIds) context.runLayoutForNode(parentId)
      select(context, previousIds)
    },
  })
}
