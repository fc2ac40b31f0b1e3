import { separationBusy } from '../document/document-status'
import { isSeparating } from '../island/gates'
import type { Island, IslandFeature } from '../island/island'
import { showNotice } from '../island/notice'
import { storeUneditedRevision } from '../island/sync/unedited-revision'
import { pollSeparation } from './poll-separation'
import { hasEditedResult } from './separation-controls'

const POLL_AFTER_MOUNT_MS = 200

/** Polls a separation that this window did not start, and stops polling at teardown. */
export function separationFeature(island: Island): IslandFeature {
  return {
    start() {
      if (isSeparating(island)) pollSeparation(island, POLL_AFTER_MOUNT_MS)
      // Any response, such as an export's, may report a separation from another window.
      const unsubscribe = island.store.subscribe((state, previous) => {
        if (separationBusy(state.currentDocument) && !separationBusy(previous.currentDocument)) {
          // A start that seemed to fail may have left its error there.
          showNotice(island, '')
          pollSeparation(island)
        }
      })
      island.cleanups.push(unsubscribe)
      rememberUneditedResult(island)
    },
    nodeEdited(id) {
      const { adapter, isResultEdited } = island.store.getState()
      if (!isResultEdited && adapter.metadataByNodeId.get(id)?.recognition) {
        island.store.setState({ isResultEdited: true })
      }
    },
    dispose: () => clearTimeout(island.separationPoll.timer),
  }
}

/** Also after teardown, for the final save. */
function rememberUneditedResult(island: Island): void {
  const remember = () => {
    if (!hasEditedResult(island)) storeUneditedRevision(island.store.getState().currentDocument)
  }
  remember()
  island.store.subscribe(({ currentDocument }, previous) => {
    if (currentDocument.revision !== previous.currentDocument.revision) remember()
  })
}
