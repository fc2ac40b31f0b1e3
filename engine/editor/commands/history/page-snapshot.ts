/*
 * Records the current page's subtree and later puts it back in place of whatever the page holds by
 * then. The page node itself stays; only its children are deleted and rebuilt from their records.
 */
import {
  restoreSubtree,
  type SubtreeSnapshot,
  snapshotSubtree,
} from '../../../document/graph/subtree-snapshot'
import type { EditorCommandContext } from '../../command-context'
import { clearSelection } from '../navigation/selection'

export function snapshotPage({ graph, state }: EditorCommandContext): SubtreeSnapshot {
  return snapshotSubtree(graph, state.currentPageId)
}

/** Replaces the current page's contents, without an undo entry. */
export function restorePageFromSnapshot(
  context: EditorCommandContext,
  snapshot: SubtreeSnapshot,
): void {
  const { graph, state } = context
  const page = graph.getNode(state.currentPageId)
  const recordedPage = snapshot.get(state.currentPageId)
  // A snapshot taken on another page has no record for this one, so the current page stays
  // untouched.
  if (!page || !recordedPage) return
  for (const id of page.childIds) graph.deleteNode(id)
  for (const id of recordedPage.childIds) {
    const record = snapshot.get(id)
    if (record) restoreSubtree(graph, record, page.id, snapshot)
  }
  graph.clearAbsPosCache()
  context.runLayoutForNode(page.id)
  clearSelection(context)
  state.hoveredNodeId = null
  context.requestRender()
}
