/*
 * Creates nodes with a look that depends on their type and records an undo entry for each. The
 * node exists before its entry is pushed, so the entry starts in the done state. Undo takes a
 * snapshot of the subtree and its place among its siblings, then deletes it; redo rebuilds it from
 * that snapshot. Edits made to the node between creation and undo therefore survive a redo.
 */
import { type ChildSlot, childSlotOf, moveToSlots } from '../../../document/graph/child-slots'
import {
  restoreSubtree,
  type SubtreeSnapshot,
  snapshotSubtree,
} from '../../../document/graph/subtree-snapshot'
import { type Color, opaqueBlack } from '../../../document/records/color'
import type { NodeId } from '../../../document/records/node-id'
import { solidFill } from '../../../document/records/paint'
import type { NodeChanges, SceneNodeType } from '../../../document/records/scene-node'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'
import { select } from '../navigation/selection'

const gray = (level: number): Color => ({ r: level, g: level, b: level, a: 1 })

const SHAPE_GRAY = gray(0.83)
/**
 * Types without an entry here fall back to SHAPE_GRAY.
 */
const DEFAULT_SHAPE_FILLS: Partial<Record<SceneNodeType, Color>> = {
  FRAME: gray(1),
  SECTION: gray(0.37),
  LINE: opaqueBlack,
  TEXT: opaqueBlack,
}

function defaultLook(type: SceneNodeType): NodeChanges {
  const fills = [solidFill(DEFAULT_SHAPE_FILLS[type] ?? SHAPE_GRAY)]
  switch (type) {
    case 'SECTION':
      return {
        fills,
        strokes: [{ color: gray(0.55), weight: 1, opacity: 1, visible: true, align: 'INSIDE' }],
        cornerRadius: 5,
      }
    case 'POLYGON':
      return { fills, pointCount: 3 }
    case 'STAR':
      return { fills, pointCount: 5, starInnerRadius: 0.38 }
    default:
      return { fills }
  }
}

/**
 * Callers go on to size the node and give it an image or a path without further entries, so what
 * redo restores is recorded at the moment of the undo.
 */
function creationEntry(context: EditorCommandContext, label: string, id: NodeId): UndoEntry {
  // Filled by inverse and read by forward, so a redo always uses the state of the latest undo. It
  // stays null if the node was already gone.
  let removed: { snapshot: SubtreeSnapshot; slot: ChildSlot } | null = null
  return {
    label,
    forward() {
      if (!removed) return
      const { snapshot, slot } = removed
      restoreSubtree(context.graph, snapshot.get(id)!, slot.parentId, snapshot)
      moveToSlots(context.graph, new Map([[id, slot]]))
      context.runLayoutForNode(id)
    },
    inverse() {
      const { graph, state } = context
      const node = graph.getNode(id)
      // The slot has to be read while the node still has its parent and position; after deleteNode
      // it couldn't be found.
      const slot = node && childSlotOf(graph, node)
      removed = slot ? { snapshot: snapshotSubtree(graph, id), slot } : null
      graph.deleteNode(id)
      if (slot) context.runLayoutForNode(slot.parentId)
      // Only the deleted id leaves the selection; other selected nodes stay selected.
      select(
        context,
        [...state.selectedIds].filter((other) => other !== id),
      )
    },
  }
}

/** Creates a node with its type's default look, without selecting it. */
export function createShape(
  context: EditorCommandContext,
  type: SceneNodeType,
  x: number,
  y: number,
  width: number,
  height: number,
  parentId: NodeId = context.state.currentPageId,
  name?: string,
): NodeId {
  const { id } = context.graph.createNode(type, parentId, {
    x,
    y,
    width,
    height,
    name,
    ...defaultLook(type),
  })
  // The layout runs before the entry is pushed, and push takes an action that has already been
  // carried out.
  context.runLayoutForNode(id)
  context.undo.push(creationEntry(context, `Create ${type.toLowerCase()}`, id))
  return id
}
