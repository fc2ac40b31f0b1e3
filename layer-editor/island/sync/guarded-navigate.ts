import { LEAVE_UNAPPLIED_EDIT_QUESTION } from '../../../contract/layer-editor'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { ensureSaved } from './ensure-saved'

/** Runs `navigate` only once everything is saved. */
export async function guardedNavigate(island: Island, navigate: () => void): Promise<void> {
  if (island.store.getState().hasUnappliedBitmapEdit && island.screen) {
    if (!(await island.screen.confirm(LEAVE_UNAPPLIED_EDIT_QUESTION))) return
  }
  finishTextEdit(island)
  if ((await ensureSaved(island)) && !island.disposed) navigate()
}
