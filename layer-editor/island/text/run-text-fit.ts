import type { NodeId } from '../../../engine/document/records/node-id'
import { fitLayerText, isPendingFit, textFitCandidates } from '../../document/fit-layer-text'
import type { Island } from '../island'
import { invalidatePreviews } from '../preview/invalidate-previews'
import { withoutTracking } from '../tracking'

const ATTEMPTS = 12
// Recognized text is unreadable until it is fitted, so its fonts get more time.
const SLOW_ATTEMPTS = 100
const SLOW_RETRY_MS = 100

/**
 * Fits each text of a newly loaded document as soon as its fonts are loaded; those that take too
 * long are left to `keepTextFitted`. True when recognized text was fitted.
 */
export async function runTextFit(island: Island): Promise<boolean> {
  const { adapter } = island.store.getState()
  let waiting = textFitCandidates(adapter).map(({ id }) => id)
  const recognizedIds = waiting.filter((id) => isPendingFit(adapter.metadataByNodeId.get(id)))
  const isSlow = recognizedIds.length > 0

  for (
    let attempts = isSlow ? SLOW_ATTEMPTS : ATTEMPTS;
    attempts > 0 && waiting.length > 0;
    attempts--
  ) {
    await island.screen?.afterUpdate()
    await island.screen?.nextFrame()
    if (island.disposed || island.store.getState().adapter !== adapter) break
    const ready = waiting.filter((id) => isReady(island, id))
    waiting = waiting.filter((id) => !ready.includes(id))
    if (ready.length > 0) {
      const changed = withoutTracking(island, () => fitLayerText(island.editor, adapter, ready))
      if (changed > 0) for (const id of ready) invalidatePreviews(island, id)
    } else if (isSlow) {
      await new Promise((resolve) => setTimeout(resolve, SLOW_RETRY_MS))
    }
  }
  return recognizedIds.some((id) => adapter.metadataByNodeId.get(id)?.text_fit === 'done')
}

/** Whether the node's fonts have loaded or failed. A failure counts, or fitting would hang. */
function isReady({ editor: { graph, renderer } }: Island, id: NodeId): boolean {
  const node = graph.getNode(id)
  // A new renderer measures nothing until its own fonts are there.
  if (!renderer?.fontsLoaded) return false
  return node?.type !== 'TEXT' || renderer.nodeFontReadiness(node) !== 'pending'
}
