/*
 * Starts the editor on a mounted screen: autosave begins, the document is prepared for its current
 * view, and features start without waiting for the workspace and text fits.
 */
import type { Island, IslandScreen } from './island'
import { showError } from './notice'
import { selectBackground } from './selection'
import { applyViewVisibility } from './structure/apply-view-visibility'
import { adoptPreSeparationOverlays } from './structure/source-edit-group'
import { saveIfDirty } from './sync/save-if-dirty'
import { runTextFit } from './text/run-text-fit'
import { restoreLocalFonts } from './text/toggle-local-fonts'
import { markDocumentDirty } from './tracking'
import { fitWorkspace } from './workspace/fit-workspace'

export const AUTOSAVE_INTERVAL_MS = 15_000

/** Call once, when the screen has mounted. Resolves when start-up is over and never rejects. */
export async function startIsland(island: Island, screen: IslandScreen | null): Promise<void> {
  if (island.disposed) return
  island.screen = screen
  const autosave = setInterval(() => void saveIfDirty(island), AUTOSAVE_INTERVAL_MS)
  island.cleanups.push(() => clearInterval(autosave))
  void restoreLocalFonts(island)
  // Runs synchronously up to the `fitWorkspace` call, so overlays are adopted and the view applied
  // before the features start.
  const shown = showDocument(island).catch((error) => showError(island, error))
  for (const feature of island.features) feature.start?.()
  await shown
}

async function showDocument(island: Island): Promise<void> {
  // Precedes the visibility pass, which works group by group and must find the overlays in their
  // final group.
  const adopted = adoptPreSeparationOverlays(island)
  applyViewVisibility(island)
  selectBackground(island)
  await fitWorkspace(island)
  const fitted = await runTextFit(island)
  if (island.disposed) return
  if (fitted) markDocumentDirty(island)
  // Adopted overlays are saved at once; a text fit alone leaves the document dirty for a later
  // save.
  if (adopted) await saveIfDirty(island)
  if (!island.disposed) await Promise.all(island.features.map((feature) => feature.afterLoad?.()))
}
