/*
 * Clones the outermost selected subtrees beside their originals, lays out the affected parents and
 * selects the clones, all as one undo step. The copies are made before the entry is pushed. Undo
 * deletes them, and redo restores the recorded nodes instead of cloning again, so their ids stay
 * the same.
 */
import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { validateEnteredContainer } from '../navigation/entered-container'
import { select } from '../navigation/selection'
import { recordDeletedEntries, restoreDeletedEntries } from '../structure/delete'

const DUPLICATE_OFFSET = 20

/** Puts a copy of each selected subtree on top of its siblings. */
export function duplicateSelected(context: EditorCommandContext): void {
  finishEdits(context)
  const { graph } = context
  const selection = [...context.state.selectedIds]
  // A selected node inside another selected one is dropped, because its ancestor's clone already
  // contains it.
  const copies = outermostNodes(graph, existingNodes(graph, selection)).flatMap(
    ({ id, parentId, name, x, y }) =>
      graph.cloneTree(id, parentId ?? context.state.currentPageId, {
        name: `${name} copy`,
        x: x + DUPLICATE_OFFSET,
        y: y + DUPLICATE_OFFSET,
      }) ?? [],
  )
  if (copies.length === 0) return
  const parentIds = new Set(copies.flatMap(({ parentId }) => parentId ?? []))
  // In an auto layout parent this replaces the offset position with a place in the flow, so undo
  // and redo need it as well.
  const layOutParents = () => {
    for (const id of parentIds) context.runLayoutForNode(id)
  }
  layOutParents()
  const entries = recordDeletedEntries(graph, copies)
  const copyIds = copies.map(({ id }) => id)
  select(context, copyIds)
  context.undo.push({
    label: 'Duplicate',
    forward() {
      restoreDeletedEntries(context, entries)
      layOutParents()
      select(context, copyIds)
    },
    inverse() {
      for (const id of copyIds.toReversed()) context.graph.deleteNode(id)
      layOutParents()
      validateEnteredContainer(context)
      select(context, selection)
    },
  })
}
