import type { Island } from '../island'
import { type BuildBody, saveIfDirty } from './save-if-dirty'

/** Saves until the service holds every edit. False when a save fails or is not possible now. */
export async function ensureSaved(island: Island, buildBody?: BuildBody): Promise<boolean> {
  // If the running save fails, the loop tries once more.
  if (island.runningSave !== null) await island.runningSave
  while (island.store.getState().saveState !== 'saved') {
    if (!(await saveIfDirty(island, buildBody))) return false
  }
  return true
}
