/*
 * Collects field changes, moves and deletions by node, then writes them to the instances'
 * overrides in one pass. The add methods only note what happened; `record` takes the notes,
 * compares them with the graph as it is by then, and hands them to the graph's recording
 * functions. Deletions go first, then moves, child order and fields.
 */
import { parentOf } from '../document/geometry/node-transform'
import {
  copiesByOriginal,
  isMovedCopy,
  ownerOf,
  ownerOfContent,
} from '../document/graph/instance-links'
import { keepEditsOfDeletedComponent } from '../document/graph/instances'
import { recordChildOrder, recordFieldEdits, recordRemoval } from '../document/graph/own-edits'
import { type FormerPlace, recordMove } from '../document/graph/release-copies'
import type { SceneGraph } from '../document/graph/scene-graph'
import type { NodeId } from '../document/records/node-id'
import type { NodeFields, SceneNode } from '../document/records/scene-node'
import { withTextAutoResize } from './commands/nodes/text-auto-resize'

/** What the user changed since the edits in instances were last recorded in their overrides. */
export class InstanceEdits {
  private fields = new Map<NodeId, Set<keyof NodeFields>>()
  private moves = new Map<NodeId, FormerPlace>()
  /** The deleted nodes, each with the instance whose content it was in. */
  private deleted = new Map<SceneNode, SceneNode | undefined>()

  addFields(id: NodeId, changed: Iterable<keyof NodeFields>): void {
    const fields = this.fields.get(id) ?? new Set()
    for (const field of changed) fields.add(field)
    this.fields.set(id, fields)
  }

  /** Also for a new node, which had no parent. */
  addMove(graph: SceneGraph, id: NodeId, oldParentId: NodeId | null): void {
    // Only the first place counts: a node moved from A to B to C is recorded as moved from A.
    if (this.moves.has(id)) return
    const oldParent = graph.getNode(oldParentId ?? '')
    this.moves.set(id, { oldParent, oldOwner: ownerOfContent(graph, oldParent) })
  }

  /** Call it while the node's parent still exists, also where that is deleted too. */
  addDeleted(graph: SceneGraph, node: SceneNode): void {
    this.deleted.set(node, ownerOf(graph, node))
  }

  record(graph: SceneGraph): void {
    const { fields, moves, deleted } = this
    // Fresh maps are set before the work starts, so a change noted during it waits for the next
    // call instead of joining the maps being looped over.
    this.fields = new Map()
    this.moves = new Map()
    this.deleted = new Map()
    // Searching an instance again for each node would take quadratic time.
    const copiesByOwner = new Map<SceneNode, Map<NodeId, SceneNode>>()
    const remainingCopies = (owner: SceneNode) => {
      const copies = copiesByOwner.get(owner) ?? copiesByOriginal(graph, owner)
      copiesByOwner.set(owner, copies)
      return copies
    }
    for (const [node, owner] of deleted) {
      // A node that is back in the graph by now was not deleted after all.
      if (graph.getNode(node.id)) continue
      // Of a deleted subtree, only the root still has a parent in the graph. Its removal covers
      // the nodes below it, except moved copies, which need a record of their own.
      const isOutermost = graph.getNode(node.parentId ?? '') !== undefined
      if (owner && (isOutermost || isMovedCopy(owner, node)))
        recordRemoval(graph, owner, node, remainingCopies(owner))
      if (node.type === 'COMPONENT') keepEditsOfDeletedComponent(graph, node.id)
    }
    // A set, so that several moves within one parent record its order once, after all moves are
    // recorded.
    const reorderedParents = new Set<SceneNode | undefined>()
    for (const [id, place] of moves) {
      const node = graph.getNode(id)
      if (!node) continue
      recordMove(graph, node, place, remainingCopies)
      reorderedParents.add(place.oldParent).add(parentOf(node, graph))
    }
    for (const parent of reorderedParents) if (parent) recordChildOrder(graph, parent)
    for (const [id, changed] of fields) {
      const node = graph.getNode(id)
      if (!node) continue
      // Looked up in the same batch, so a child's edit can be told apart from one that came with
      // its parent's new width or height.
      const parentFields = fields.get(node.parentId ?? '')
      recordFieldEdits(graph, node, changed, {
        fitText: withTextAutoResize,
        isParentResized: parentFields?.has('width') || parentFields?.has('height'),
      })
    }
  }
}
