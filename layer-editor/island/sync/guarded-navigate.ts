import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { ensureSaved } from './ensure-saved'

/** Runs `navigate` only once everything is saved. */
export async function guardedNavigate(island: Island, navigate: () => void): Promise<void> {
  if (island.store.getState().hasUnappliedBitmapEdit && island.screen) {
    if (!(await island.screen.confirm('当前位图编辑尚未应用，确定离开吗？'))) return
  }
  finishTextEdit(island)
  if ((await ensureSaved(island)) && !island.disposed) navigate()
}
