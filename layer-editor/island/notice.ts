import { errorMessageText } from '../../renderer/api/client/error-message-text'
import type { Island } from './island'

export function describeError(error: unknown): string {
  return errorMessageText(error, '操作失败，请稍后再试。')
}

/** Sets the alert line's notice; an empty text clears it. */
export function showNotice(island: Island, noticeText: string): void {
  island.store.setState({ noticeText })
}

/** Clears the notice because the user goes on with something else. */
export function dismissNotice({ store }: Island): void {
  const { noticeText, isReloading } = store.getState()
  // The deletion of a protected node is being reverted, as the notice says.
  if (noticeText && !isReloading) store.setState({ noticeText: '' })
}

export function showError(island: Island, error: unknown): void {
  showNotice(island, describeError(error))
}

type NotifiedOperation = keyof Island['closeFailure']

/** Notifies of a failure, until `closeFailure` or until the user closes the notification. */
export function notifyFailure(island: Island, operation: NotifiedOperation, text: string): void {
  island.closeFailure[operation] = island.onNotify(text, 'error')
}

/** Call when the operation starts again. */
export function closeFailure(island: Island, operation: NotifiedOperation): void {
  island.closeFailure[operation]?.()
}

export function alertText(island: Island): string {
  const { saveErrorText, noticeText } = island.store.getState()
  return saveErrorText || noticeText
}

/** Whether a bitmap edit must be applied or reset before `action`. If so, a notice says that. */
export function isBlockedByBitmapEdit(island: Island, action: string): boolean {
  const { hasUnappliedBitmapEdit, applyingSourceBitmap, applyingBackgroundRepair } =
    island.store.getState()
  // During an apply the notice is skipped, because it would remain after the edit is applied.
  if (hasUnappliedBitmapEdit && !applyingSourceBitmap && !applyingBackgroundRepair) {
    showNotice(island, `请先应用或重置当前位图编辑，再${action}。`)
  }
  return hasUnappliedBitmapEdit
}
