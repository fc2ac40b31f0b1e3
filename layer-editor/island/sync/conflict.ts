import type { LayerNode } from '../../../contract/layer-document'
import { isRecord, valuesEqual } from '../../../engine/document/records/plain-data'

/** The island's state when its edits can't be saved anymore. */
export const CONFLICT = {
  saveState: 'conflict',
  saveErrorText: '文档已在其他窗口更新。当前窗口已停止自动保存，请刷新后继续。',
} as const

/** Whether the service rejected a change because its base revision is outdated. */
export function isConflictError(error: unknown): boolean {
  return isRecord(error) && error.status === 409
}

/** Compares as JSON does: a field that is `undefined` counts as absent. */
export function sameNodes(a: readonly LayerNode[], b: readonly LayerNode[]): boolean {
  return valuesEqual(JSON.parse(JSON.stringify(a)), JSON.parse(JSON.stringify(b)))
}
