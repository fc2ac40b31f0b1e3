/*
 * Loads the editor module, mounts it into the given element and reports a failure if it is not
 * ready in time. One abort signal ties the steps together: once the returned disposer has fired
 * it, late callbacks are dropped and an editor that finishes mounting is disposed at once.
 */
import type { LayerEditorDisposer, LayerEditorMountOptions } from '../../../contract/layer-editor'
import { errorMessageText } from '../../api/client/error-message-text'

const READY_TIMEOUT_MS = 60_000

export interface LayerEditorStartOptions extends Omit<LayerEditorMountOptions, 'signal'> {
  onFailure: (message: string) => void
}

/** The editor is large, so it is loaded on demand. */
export function loadLayerEditorModule() {
  return import('../../../layer-editor/mount-layer-editor')
}

/** Loads and mounts the editor. The returned disposer works at any stage of loading. */
export function startLayerEditor(
  element: HTMLElement,
  { onFailure, onReady, onStage, onCrash, ...options }: LayerEditorStartOptions,
): LayerEditorDisposer {
  const abortController = new AbortController()
  const { signal } = abortController
  let dispose: LayerEditorDisposer | undefined
  // The timeout only reports; it does not abort the mount, so the caller still has to call the
  // disposer.
  const timer = setTimeout(onFailure, READY_TIMEOUT_MS, '编辑器加载超时，请重试或返回项目。')

  async function mount(): Promise<void> {
    const { mountLayerEditor } = await loadLayerEditorModule()
    if (signal.aborted) return
    const mounted = await mountLayerEditor(element, {
      ...options,
      signal,
      onStage: (text) => signal.aborted || onStage(text),
      onReady() {
        if (signal.aborted) return
        clearTimeout(timer)
        onReady()
      },
      onCrash: () => signal.aborted || onCrash(),
    })
    // The page may have been left during the await, when `dispose` was still unset, so the editor
    // must be disposed here.
    if (signal.aborted) mounted()
    else dispose = mounted
  }

  mount().catch((error) => {
    if (signal.aborted) return
    clearTimeout(timer)
    onFailure(errorMessageText(error, '编辑器加载失败。'))
  })

  return () => {
    clearTimeout(timer)
    abortController.abort()
    // Cleared before the call, so that a second call returns undefined instead of disposing the
    // editor twice.
    const disposeOnce = dispose
    dispose = undefined
    return disposeOnce?.()
  }
}
