import type { LayerDocument } from '../../../contract/layer-document'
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
