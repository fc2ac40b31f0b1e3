/*
 * Decides whether an export may start and drives the menu that picks its format. The store's
 * `exportMenuSurface` links the steps: opening sets it, closing sets it to null, and choosing a
 * format exports what it holds.
 */
import { inConflict, isSeparating, selectedImageSurface } from '../island/gates'
import type { Island } from '../island/island'
import { exportImage } from './export-image'
import { exportPsdFile } from './export-psd-file'
import type { ExportFormat } from './run-export'

export function canExport(island: Island): boolean {
  const { exportingFormat, hasUnappliedBitmapEdit, isReloading } = island.store.getState()
  const isBlocked = exportingFormat || hasUnappliedBitmapEdit || isReloading
  return !(isBlocked || isSeparating(island) || inConflict(island))
}

/** The menu exports the surface that is selected now. */
export function openExportMenu(island: Island): void {
  if (canExport(island)) island.store.setState({ exportMenuSurface: selectedImageSurface(island) })
}

export function closeExportMenu(island: Island): void {
  island.store.setState({ exportMenuSurface: null })
}

export async function chooseExportFormat(island: Island, format: ExportFormat): Promise<void> {
  // Read this before closing, which clears it. The export uses the surface stored at opening, even
  // if the selection has changed since.
  const surface = island.store.getState().exportMenuSurface
  if (!surface) return
  closeExportMenu(island)
  await (format === 'psd' ? exportPsdFile(island, surface) : exportImage(island, format, surface))
}
