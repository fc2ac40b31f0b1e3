import type { NodeId } from '../../engine/document/records/node-id'
import type { SceneNode } from '../../engine/document/records/scene-node'
import { isSeparated } from '../island/gates'
import type { Island } from '../island/island'
import { isBlockedByBitmapEdit, showError, showNotice } from '../island/notice'
import type { Surface } from '../island/state'
import { applyViewVisibility } from '../island/structure/apply-view-visibility'
import { ensureSourceEditGroup } from '../island/structure/source-edit-group'
import { ensureSaved } from '../island/sync/ensure-saved'
import { loadBackgrounds } from '../island/sync/load-backgrounds'
import { applyPendingFontChoices } from '../island/text/apply-font-choice'
import { confirmReplacedFonts } from './confirm-replaced-fonts'
import type { ImageFormat } from './encode-image'
import { surfaceOptions } from './surface-options'
import { requireReadableImages } from './unreadable-images'
import { waitForFonts } from './wait-for-fonts'
import { yieldToEventLoop } from './yield-to-event-loop'

export type ExportFormat = ImageFormat | 'psd'

/**
 * Saves, then runs `writeFile` while editing is locked and the graph shows `surface`. `writeFile`
 * resolves false if the user cancels.
 */
export async function runExport(
  island: Island,
  format: ExportFormat,
  surface: Surface,
  writeFile: () => Promise<boolean>,
): Promise<void> {
  const { store } = island
  const { exportingFormat, isReloading } = store.getState()
  // The menu may have been open when a rebuild began, which would replace the layers midway.
  if (exportingFormat || isReloading) return
  showNotice(island, '')
  if (isBlockedByBitmapEdit(island, format === 'psd' ? '导出 PSD' : '导出图片')) return
  applyPendingFontChoices(island)
  store.setState({ exportingFormat: format })
  try {
    // A failed save shows its own error.
    if (!(await ensureSaved(island)) || island.disposed) return
    await loadBackgrounds(island)
    await showSurface(island, surface)
    const layers = exportedLayers(island, format, surface)
    await requireReadableImages(island, layers, surfaceOptions(island, surface).nodeNameOverrides)
    await island.localFontsLoad
    await waitForFonts(island.editor, island.editor.graph, island.store.getState().adapter.frameId)
    const saved = (await confirmReplacedFonts(island, layers)) && (await writeFile())
    if (saved) island.onNotify('已保存。', 'success')
  } catch (error) {
    showError(island, error)
  } finally {
    if (!island.disposed) applyViewVisibility(island)
    store.setState({ exportingFormat: null })
  }
}

async function showSurface(island: Island, surface: Surface): Promise<void> {
  if (surface === 'source' && isSeparated(island)) ensureSourceEditGroup(island)
  applyViewVisibility(island, surface)
  await island.screen?.afterUpdate()
  await island.screen?.nextFrame()
  island.editor.requestRepaint()
  // Frame callbacks run before the paint, and rendering blocks the page: let "导出中…" show first.
  await yieldToEventLoop()
}

/** The layers in the file. A PSD also has the hidden ones. */
function exportedLayers(island: Island, format: ExportFormat, surface: Surface): SceneNode[] {
  const { graph, frameId } = island.store.getState().adapter
  const { excludedNodeIds = [] } = surfaceOptions(island, surface)
  const layersIn = (parentId: NodeId): SceneNode[] =>
    graph
      .getChildren(parentId)
      .filter(({ id, visible }) => (format === 'psd' ? !excludedNodeIds.includes(id) : visible))
      .flatMap((layer) => [layer, ...layersIn(layer.id)])
  return layersIn(frameId)
}
