import { createStore } from 'zustand/vanilla'
import type { Island, IslandInputs } from './island'
import { initialState } from './state'
import { updateProtectedNodeIds } from './structure/protected-nodes'
import { subscribeToEditor } from './subscribe-to-editor'

/** Creates the store and tracks the editor's changes. Timers begin with `startIsland`. */
export function createIsland({ initialDocument, initialAdapter, ...inputs }: IslandInputs): Island {
  const island: Island = {
    ...inputs,
    store: createStore(() => initialState(initialDocument, initialAdapter, inputs.editor.state)),
    features: [],
    cleanups: [],
    screen: null,
    repairCanvas: null,
    separationMotion: null,
    disposed: false,
    trackingDepth: 0,
    runningSave: null,
    unconfirmedSaves: [],
    separationPoll: {},
    pendingZoom: null,
    zoomSettleTimer: undefined,
    styleChangeToken: 0,
  }
  updateProtectedNodeIds(island)
  island.cleanups.push(...subscribeToEditor(island))
  return island
}
