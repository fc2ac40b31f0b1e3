import { subtreeNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import {
  getFigPopulationWorker,
  getLazyFigImportContext,
  setFigPopulationWorker,
} from '../../../interchange/fig/file/lazy-context'
import type { EditorCommandContext } from '../../command-context'

export function setLoading(context: EditorCommandContext, loading: boolean): void {
  if (context.state.loading === loading) return
  context.state.loading = loading
  context.requestRepaint()
}

/**
 * Fills the instances of a lazily imported page, with `loading` set meanwhile. Resolves to whether
 * the page changed.
 */
export async function populatePage(
  context: EditorCommandContext,
  pageId: NodeId,
): Promise<boolean> {
  const { graph, pages } = context
  if (!getLazyFigImportContext(graph)) return false
  const { switchToken, resetEpoch } = pages
  setLoading(context, true)
  try {
    pages.populationClient ??= getFigPopulationWorker(graph)
    const isPopulated = (await pages.populationClient?.populate(pageId)) ?? null
    if (resetEpoch !== pages.resetEpoch) return false
    if (isPopulated !== null) return isPopulated
    releasePopulationClient(context)
    const { populateLazyFigPages } = await import(
      '../../../interchange/fig/file/populate-lazy-pages'
    )
    return resetEpoch === pages.resetEpoch && populateLazyFigPages(graph, [pageId])
  } finally {
    if (switchToken === pages.switchToken) setLoading(context, false)
  }
}

/**
 * Call before deleting nodes: the instances on pages that are not populated yet need the components
 * among them.
 */
export function populateInstancesOf(context: EditorCommandContext, ids: readonly NodeId[]): void {
  const { graph, derivedChanges } = context
  const lazyImport = getLazyFigImportContext(graph)
  if (!lazyImport || !subtreeNodes(graph, ids).some(({ type }) => type === 'COMPONENT')) return
  lazyImport.populateAll()
  // Undoing the deletion keeps the pages as they are.
  derivedChanges.discard()
}

export function releasePopulationClient({ graph, pages }: EditorCommandContext): void {
  if (!pages.populationClient) return
  pages.populationClient.terminate()
  pages.populationClient = null
  setFigPopulationWorker(graph, null)
}
