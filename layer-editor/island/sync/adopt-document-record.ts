import type { LayerDocument } from '../../../contract/layer-document'
import { hasNewResult } from '../../document/document-status'
import type { Island } from '../island'
import { sameNodes } from './conflict'
import { refreshBackgrounds } from './load-backgrounds'
import { withRenamedProject } from './rename-project'

/**
 * Takes a record from the service and leaves the graph alone. Its revision is taken only when its
 * layers are those that we know: otherwise the next save would overwrite them without a 409.
 */
export function adoptDocumentRecord(island: Island, document: LayerDocument): void {
  const { currentDocument, savedBody } = island.store.getState()
  const isOurs =
    document.revision > currentDocument.revision &&
    sameNodes(document.document.nodes, savedBody.nodes)
  const { revision } = isOurs ? document : currentDocument
  island.store.setState({ currentDocument: withRenamedProject(island, { ...document, revision }) })
  refreshBackgrounds(island)
}

/** Takes the record of a separation that was just started or found. The next poll shows its result. */
export function adoptSeparation(island: Island, document: LayerDocument): void {
  const { currentDocument } = island.store.getState()
  const { active_separation } = document
  adoptDocumentRecord(
    island,
    // Only a poll rebuilds the graph, and it would skip a result that is already in the store.
    hasNewResult(currentDocument, document)
      ? { ...currentDocument, status: 'separating', active_separation }
      : document,
  )
}

/** Makes the next poll rebuild the graph from the separation result that is already in the store. */
export function showResultAgain({ store }: Island): void {
  const { currentDocument } = store.getState()
  // A poll takes only a result whose id is new.
  const stable_separation_id = `${currentDocument.stable_separation_id}:outdated`
  store.setState({
    currentDocument: { ...currentDocument, status: 'separating', stable_separation_id },
  })
}
