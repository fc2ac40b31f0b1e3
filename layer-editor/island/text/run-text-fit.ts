import type { NodeId } from '../../../engine/document/records/node-id'
import { fitLayerText, textFitCandidates } from '../../document/fit-layer-text'
import type { Island } from '../island'
import { invalidatePreviews } from '../preview/invalidate-previews'
import { withoutTracking } from '../tracking'

const ATTEMPTS = 12
// Recognized text is unreadable until it is fitted, so its fonts get more time.
const SLOW_ATTEMPTS = 100
const SLOW_RETRY_MS = 100

/** Fits each text as soon as its fonts are loaded. True when recognized text was fitted. */
export async function runTextFit(island: Island, nodeIds?: readonly NodeId[]): Promise<boolean> {
  const { adapter } = island.store.getState()
  const candidates = textFitCandidates(adapter, nodeIds)
  const recognizedIds = candidates.filter(({ recognition }) => recognition).map(({ id }) => id)
  const isSlow = recognizedIds.length > 0
  let waiting = candidates.map(({ id }) => id)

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

/** Also true when a font failed to load, so that fitting does not wait forever. */
function isReady({ editor: { graph, renderer } }: Island, id: NodeId): boolean {
  const node = graph.getNode(id)
  return (
    renderer !== null && (node?.type !== 'TEXT' || renderer.nodeFontReadiness(node) !== 'pending')
  )
}
