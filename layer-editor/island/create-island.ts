/*
 * Builds the island around a new store, then connects it to the editor. The initial document and
 * adapter go only into the store's first state, while the other inputs become properties of the
 * island itself.
 */
import { createStore } from 'zustand/vanilla'
import { RepairCanvas } from '../painting/repair-canvas'
import { coalesceNotifications } from './coalesce-notifications'
import type { Island, IslandInputs } from './island'
import { initialState } from './state'
import { updateProtectedNodeIds } from './structure/protected-nodes'
import { subscribeToEditor } from './subscribe-to-editor'
import { disableLocalFonts } from './text/toggle-local-fonts'

/** Creates the store and tracks the editor's changes. Timers begin with `startIsland`. */
export function createIsland({ initialDocument, initialAdapter, ...inputs }: IslandInputs): Island {
  const store = createStore(() =>
    initialState(initialDocument, initialAdapter, inputs.editor.state),
  )
  // The remaining fields start idle: no screen, no running save and no features, which are added
  // later. `store` and `screenStore` share one state and differ only in when subscribers are
  // called.
  const island: Island = {
    ...inputs,
    store,
    screenStore: coalesceNotifications(store),
    features: [],
    cleanups: [],
    screen: null,
    repairCanvases: { source: new RepairCanvas(), clean: new RepairCanvas() },
    separationMotion: null,
    disposed: false,
    trackingDepth: 0,
    runningSave: null,
    unconfirmedSaves: [],
    recoverBitmapResponse: null,
    readableImageHashes: new Set(),
    renamedProjectName: null,
    separationPoll: {},
    closeFailure: {},
    pendingZoom: null,
    zoomSettleTimer: undefined,
    fittedView: null,
    textReplacement: null,
    localFonts: null,
    localFontsLoad: Promise.resolve(),
    localFontEpoch: 0,
  }
  updateProtectedNodeIds(island)
  // `disposeIsland` runs these in array order, so the editor's subscriptions end before machine
  // fonts are switched off.
  island.cleanups.push(...subscribeToEditor(island), () => disableLocalFonts(island))
  return island
}
