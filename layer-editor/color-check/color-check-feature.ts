/*
 * Ties color check runs to the island's life cycle. Loading a document starts a run, while a
 * rebuild or disposal aborts it; an edit ends the pending checks of the edited node and its
 * descendants without stopping the run. `running` remembers the adapter a run belongs to, so
 * asking again for the same document returns the same promise.
 */
import type { LayerDocumentAdapter } from '../document/adapter'
import type { Island, IslandFeature } from '../island/island'
import { skipColorCheck } from './color-check-record'
import { type ColorCheckDeps, runTextColorCheck } from './run-text-color-check'
import { startColorCheckWorker } from './text-color-check-client'

const BROWSER_DEPS: ColorCheckDeps = {
  decodeImage: (bytes) => createImageBitmap(new Blob([bytes.slice()])),
  startWorker: startColorCheckWorker,
}

/** Checks the text colors of each loaded document, one run at a time. */
export function colorCheckFeature(island: Island, deps = BROWSER_DEPS): IslandFeature {
  const { store } = island
  let running: {
    adapter: LayerDocumentAdapter
    controller: AbortController
    done: Promise<void>
  } | null = null

  function cancel(): void {
    running?.controller.abort()
    running = null
    store.setState({ colorChecking: false })
  }

  function startTextColorCheck(): Promise<void> {
    const { adapter } = store.getState()
    if (running?.adapter === adapter) return running.done
    cancel()
    const controller = new AbortController()
    const done = runTextColorCheck(island, deps, controller.signal).finally(() => {
      // An aborted run can finish after a newer one has started, so it may clear `running` only if
      // that is still its own.
      if (running?.controller === controller) running = null
    })
    running = { adapter, controller, done }
    return done
  }

  return {
    afterLoad: startTextColorCheck,
    beforeRebuild: cancel,
    nodeEdited: (id) => skipColorCheck(store.getState().adapter, id),
    dispose: cancel,
  }
}
