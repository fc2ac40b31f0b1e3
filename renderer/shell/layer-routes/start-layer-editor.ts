import type { LayerEditorDisposer, LayerEditorMountOptions } from '../../../contract/layer-editor'
import { errorMessageText } from '../desktop-client/error-message-text'

const READY_LIMIT_MS = 60_000

export interface LayerEditorStart extends Omit<LayerEditorMountOptions, 'signal'> {
  onFailure: (message: string) => void
}

/** The editor is large and comes only when it is needed. */
export function loadLayerEditorModule() {
  return import('../../../layer-editor/mount-layer-editor')
}

/** Starts the editor in the element; the function given back ends it, however far it has come. */
export function startLayerEditor(
  element: HTMLElement,
  { onFailure, onReady, onStage, ...options }: LayerEditorStart,
): LayerEditorDisposer {
  const leaving = new AbortController()
  const { signal } = leaving
  let dispose: LayerEditorDisposer | undefined
  const timer = setTimeout(onFailure, READY_LIMIT_MS, '编辑器加载超时，请重试或返回项目。')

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
    })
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
    leaving.abort()
    const end = dispose
    dispose = undefined
    return end?.()
  }
}
