import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import type { IslandState } from '../state'
import { ensureSaved } from './ensure-saved'

/** What to ask before leaving, because a save would not keep all work; empty if it would. */
export function leaveQuestion({
  hasUnappliedBitmapEdit,
  exportingFormat,
  uploading,
}: IslandState): string {
  if (hasUnappliedBitmapEdit) return '当前位图编辑尚未应用，确定离开吗？'
  if (exportingFormat) return '导出尚未完成，确定离开吗？'
  return uploading ? '图片仍在上传，离开后不会添加到文档。确定离开吗？' : ''
}

/** Runs `navigate` only once everything is saved. */
export async function guardedNavigate(island: Island, navigate: () => void): Promise<void> {
  const question = leaveQuestion(island.store.getState())
  if (question && island.screen && !(await island.screen.confirm(question))) return
  finishTextEdit(island)
  if ((await ensureSaved(island)) && !island.disposed) navigate()
}
