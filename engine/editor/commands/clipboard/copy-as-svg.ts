import type { NodeId } from '../../../document/records/node-id'
import { exportSvg } from '../../../render/svg/export/export-svg'
import type { EditorCommandContext } from '../../command-context'

/** The nodes as SVG text, or the whole page for an empty list; null when none is visible. */
export function copySelectionAsSVG(
  { graph, state }: EditorCommandContext,
  ids: readonly NodeId[],
): string | null {
  const pageChildIds = graph.getNode(state.currentPageId)?.childIds ?? []
  return exportSvg(graph, ids.length > 0 ? ids : pageChildIds)
}
