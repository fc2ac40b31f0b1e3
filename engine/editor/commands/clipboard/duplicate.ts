import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { validateEnteredContainer } from '../navigation/entered-container'
import { select } from '../navigation/selection'
import { recordDeletedEntries, restoreDeletedEntries } from '../structure/delete'

const DUPLICATE_OFFSET = 20

/** Puts a copy of each selected subtree on top of its siblings, without running the layout. */
export function duplicateSelected(context: EditorCommandContext): void {
  finishEdits(context)
  const { graph } = context
  const selection = [...context.state.selectedIds]
  const copies = outermostNodes(graph, existingNodes(graph, selection)).flatMap(
    ({ id, parentId, name, x, y }) =>
      graph.cloneTree(id, parentId ?? context.state.currentPageId, {
        name: `${name} copy`,
        x: x + DUPLICATE_OFFSET,
        y: y + DUPLICATE_OFFSET,
      }) ?? [],
  )
  if (copies.length === 0) return
  const entries = recordDeletedEntries(graph, copies)
  const copyIds = copies.map(({ id }) => id)
  select(context, copyIds)
  context.undo.push({
    label: 'Duplicate',
    forward() {
      restoreDeletedEntries(context, entries)
      select(context, copyIds)
    },
    inverse() {
      for (const id of copyIds.toReversed()) context.graph.deleteNode(id)
      // A later layout pass may have made room for the copies.
      for (const id of new Set(entries.map(({ parentId }) => parentId)))
        context.runLayoutForNode(id)
      validateEnteredContainer(context)
      select(context, selection)
    },
  })
}
