import type { NodeId } from '../../../document/records/node-id'
import { sceneNodesToJsx } from '../../../interchange/jsx/export-jsx'
import type { EditorCommandContext } from '../../command-context'

/** The nodes as JSX in the engine format; null for an empty list. */
export function copySelectionAsJSX(
  context: EditorCommandContext,
  ids: readonly NodeId[],
): string | null {
  return ids.length > 0 ? sceneNodesToJsx(ids, context.graph) : null
}
