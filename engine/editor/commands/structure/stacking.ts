/*
 * Changes the stacking order of the selected nodes within their parents, as one undo step. A
 * `Restack` function computes a parent's new child order; the two downward ones are written out,
 * and `reversed` turns them into the upward ones. `restackSelection` stores the order before and
 * after for the parents that change, so redo does not depend on the selection at that time.
 */
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { valuesEqual } from '../../../document/records/plain-data'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'

/** Returns a new child order; the last child is topmost. */
type Restack = (ids: readonly NodeId[], selected: ReadonlySet<NodeId>) => NodeId[]

/** Moves each selected child below the unselected one under it. Adjacent ones move as a block. */
const oneStepDown: Restack = (ids, selected) => {
  const order = [...ids]
  // Walking upward lets a block follow its first member. With c and d selected in abcd, c passes b
  // to give acbd, then d meets the same b and gives acdb.
  for (let index = 1; index < order.length; index++) {
    const [below, id] = [order[index - 1]!, order[index]!]
    if (selected.has(id) && !selected.has(below)) order.splice(index - 1, 2, id, below)
  }
  return order
}

const toBottom: Restack = (ids, selected) => [
  ...ids.filter((id) => selected.has(id)),
  ...ids.filter((id) => !selected.has(id)),
]

function reversed(restack: Restack): Restack {
  // Flipping the order makes up into down. With a and b selected, abcd is read as dcba, becomes
  // dbac one step down, and is flipped back to cabd.
  return (ids, selected) => restack(ids.toReversed(), selected).reverse()
}

function applyOrder(
  context: EditorCommandContext,
  parentId: NodeId,
  order: readonly NodeId[],
): void {
  const { graph } = context
  // `moveToPage` and `reparentNodes` leave no undo entry, so a child may have left meanwhile.
  const children = existingNodes(graph, order).filter((node) => node.parentId === parentId)
  children.forEach(({ id }, index) => {
    // Positions below `index` are already settled, so a misplaced child can only move down. The
    // parent is looked up again because earlier insertions changed its children. Children missing
    // from `order` end up on top.
    if (graph.getNode(parentId)?.childIds[index] !== id) graph.insertChildAt(id, parentId, index)
  })
  context.runLayoutForNode(parentId)
  context.requestRender()
}

function restackSelection(context: EditorCommandContext, label: string, restack: Restack): void {
  finishEdits(context)
  const { graph, state } = context
  const parentIds = existingNodes(graph, state.selectedIds).flatMap((node) => node.parentId ?? [])
  // The set keeps a parent with several selected children from being restacked twice.
  const changes = existingNodes(graph, new Set(parentIds))
    .map(({ id, childIds }) => ({
      id,
      before: [...childIds],
      after: restack(childIds, state.selectedIds),
    }))
    .filter(({ before, after }) => !valuesEqual(before, after))
  if (changes.length === 0) return
  context.undo.execute({
    label,
    forward() {
      for (const { id, after } of changes) applyOrder(context, id, after)
    },
    inverse() {
      for (const { id, before } of changes) applyOrder(context, id, before)
    },
  })
}

export function bringForward(context: EditorCommandContext): void {
  restackSelection(context, 'Bring forward', reversed(oneStepDown))
}

export function sendBackward(context: EditorCommandContext): void {
  restackSelection(context, 'Send backward', oneStepDown)
}

export function bringToFront(context: EditorCommandContext): void {
  restackSelection(context, 'Bring to front', reversed(toBottom))
}

export function sendToBack(context: EditorCommandContext): void {
  restackSelection(context, 'Send to back', toBottom)
}
