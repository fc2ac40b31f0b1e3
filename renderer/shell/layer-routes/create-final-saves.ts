import { createStore, type StoreApi } from 'zustand/vanilla'
import type { FailedSave, FinalSave } from '../../../contract/layer-editor'
import { desktopClient } from '../../api/client/desktop-client'

const TIMEOUT_MS = 10_000
const SLOW_SAVE: FailedSave = { message: '最后的修改仍未保存完成，现在关闭窗口会丢失这些修改。' }

interface SaveWarning {
  id: number
  message: string
  resend?: () => void
  /** Sends the save again for the user, and calls `onRetry`. */
  retry?: () => void
  dismiss: () => void
}

interface TrackOptions {
  /** The `beforeunload` event, if the window is already closing. */
  unloadEvent?: BeforeUnloadEvent
  /** Called when the user retries the save: a document fetched before the retry is stale. */
  onRetry?: () => void
}

/** The saves that editors start when they are disposed, and that outlive their page. */
export interface FinalSaves {
  /**
   * Postpones closing the window until the save has succeeded. One that fails or times out adds a
   * warning and cancels the close; the next close goes through.
   */
  track(save: FinalSave, options?: TrackOptions): void
  /**
   * Resumes the close or reload that the page has blocked, once the pending saves have succeeded.
   */
  resumeUnload(): void
  /**
   * Sends the failed saves once more, and resolves when none is pending. Await it before reading a
   * document, or the user may go on in a copy that lacks their last edits.
   */
  settle(): Promise<void>
  /** Resolves when no save is pending and no failed one can be retried anymore. */
  finished(): Promise<void>
  readonly warnings: StoreApi<readonly SaveWarning[]>
}

export function createFinalSaves(): FinalSaves {
  const warnings = createStore<readonly SaveWarning[]>(() => [])
  /** One promise per pending save, which resolves with whether it succeeded in time. */
  const pending = new Set<Promise<boolean>>()
  let lastId = 0

  async function settled(): Promise<void> {
    // React unmounts a parent before its children, so the editor's save may not have started yet.
    await Promise.resolve()
    await Promise.all(pending)
  }

  async function settle(): Promise<void> {
    await settled()
    for (const { resend, dismiss } of warnings.getState()) {
      if (!resend) continue
      dismiss()
      resend()
    }
    await settled()
  }

  async function finished(): Promise<void> {
    await settled()
    if (warnings.getState().length === 0) return
    await new Promise<void>((resolve) => {
      const unsubscribe = warnings.subscribe(() => {
        unsubscribe()
        resolve()
      })
    })
    return finished()
  }

  function postponeClose(event: BeforeUnloadEvent): void {
    event.preventDefault()
    resumeUnload()
  }

  function resumeUnload(): void {
    void Promise.all(pending).then((saved) => {
      if (saved.every(Boolean)) window.close()
      else desktopClient.window.reportCloseCanceled()
    })
  }

  function dismiss(id: number): void {
    warnings.setState((shown) => shown.filter((warning) => warning.id !== id), true)
  }

  function warn(id: number, { message, retry }: FailedSave, onRetry?: () => void): void {
    const warning: SaveWarning = { id, message, dismiss: () => dismiss(id) }
    if (retry) {
      const resend = () => track(retry(), { onRetry })
      warning.resend = resend
      warning.retry = () => {
        resend()
        onRetry?.()
      }
    }
    warnings.setState((shown) => [...shown, warning], true)
  }

  function track(save: FinalSave, { unloadEvent, onRetry }: TrackOptions = {}): void {
    const id = ++lastId
    const outcome = new Promise<boolean>((resolve) => {
      const report = (failure: FailedSave | null) => {
        clearTimeout(timer)
        // A slow save reports twice: when it times out and when it ends.
        dismiss(id)
        if (failure) warn(id, failure, onRetry)
        resolve(!failure)
      }
      const timer = setTimeout(report, TIMEOUT_MS, SLOW_SAVE)
      void save.then(report)
    })
    pending.add(outcome)
    window.addEventListener('beforeunload', postponeClose)
    void outcome.then(() => {
      pending.delete(outcome)
      if (pending.size === 0) window.removeEventListener('beforeunload', postponeClose)
    })
    if (unloadEvent) postponeClose(unloadEvent)
  }

  return { track, resumeUnload, settle, finished, warnings }
}
