import type { Island } from '../../island/island'

/** The state whose changes move the canvas host on the stage. */
export function canvasHostLayout({ store }: Island): unknown[] {
  const state = store.getState()
  return [
    state.workspaceZoom,
    state.workspaceOffset,
    state.stageResizeCount,
    state.sourcePanelVisible,
    state.resultPanelVisible,
  ]
}
