import type { NodeId } from '../../../document/records/node-id'
import {
  getFigPopulationWorker,
  setFigPopulationWorker,
} from '../../../interchange/fig/file/lazy-context'
import type { EditorCommandContext } from '../../command-context'

/** Fills the instances of a lazily imported page while the canvas waits. True when it changed. */
export async function populatePage(
  context: EditorCommandContext,
  pageId: NodeId,
): Promise<boolean> {
  const { graph, pages, state } = context
  const { switchToken, resetEpoch } = pages
  state.loading = true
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
    if (switchToken === pages.switchToken) {
      state.loading = false
      context.requestRepaint()
    }
  }
}

export function releasePopulationClient({ graph, pages }: EditorCommandContext): void {
  if (!pages.populationClient) return
  pages.populationClient.terminate()
  pages.populationClient = null
  setFigPopulationWorker(graph, null)
}
