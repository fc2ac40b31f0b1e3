import { editingLocked } from '../gates'
import type { Island } from '../island'
import { isBlockedByBitmapEdit } from '../notice'
import { type Surface, surfaceOf } from '../state'
import { bumpViewTick } from '../tracking'
import { cropViewport } from './crop-viewport'
import { storePanelVisible } from './panel-storage'
import { switchView } from './switch-view'

export function isSurfaceVisible(island: Island, surface: Surface): boolean {
  const { sourcePanelVisible, resultPanelVisible } = island.store.getState()
  return surface === 'source' ? sourcePanelVisible : resultPanelVisible
}

/** Shows or hides a comparison panel. If only the other view's panel is shown then, switches to it. */
export async function toggleSurfaceVisibility(island: Island, surface: Surface): Promise<void> {
  if (editingLocked(island) || isBlockedByBitmapEdit(island, '隐藏画布')) return
  const { store } = island
  const isSource = surface === 'source'
  const visible = !isSurfaceVisible(island, surface)
  store.setState(isSource ? { sourcePanelVisible: visible } : { resultPanelVisible: visible })
  storePanelVisible(store.getState().currentDocument.id, isSource ? 'source' : 'result', visible)

  const current = surfaceOf(store.getState().viewMode)
  const other = current === 'source' ? 'reconstructed' : 'source'
  if (!isSurfaceVisible(island, current) && isSurfaceVisible(island, other)) {
    await switchView(island, other)
  }
  if (!visible) island.editor.clearSelection()
  await island.screen?.afterUpdate()
  cropViewport(island)
}

/** Call it before working in a view: selecting a layer may have switched to one that is hidden. */
export function showHiddenPanel(island: Island, surface: Surface): void {
  if (!isSurfaceVisible(island, surface)) void toggleSurfaceVisibility(island, surface)
}

/** Collapses or expands a side panel, or maximizes the stage. */
export async function toggleLayout(
  island: Island,
  flag: 'layersCollapsed' | 'propertiesCollapsed' | 'canvasMaximized',
): Promise<void> {
  island.store.setState((state) => ({ [flag]: !state[flag] }))
  await island.screen?.afterUpdate()
  await island.screen?.nextFrame()
  if (island.disposed) return
  bumpViewTick(island)
  island.editor.requestRepaint()
}
