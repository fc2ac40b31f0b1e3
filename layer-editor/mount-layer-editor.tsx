import { createRoot } from 'react-dom/client'
import type { LayerEditorDisposer, LayerEditorMountOptions } from '../contract/layer-editor'
import type { Size } from '../engine/document/records/point'
import { createEditorState } from '../engine/document/records/state/editor-state'
import { createEditor, type Editor } from '../engine/editor/create-editor'
import { fontManager } from '../engine/fonts/font-manager'
import { setLocale } from '../engine/i18n/editor-i18n'
import { setTextMeasurer } from '../engine/layout/text-measurer'
import { loadGraphicsLibrary } from '../engine/render/library/graphics-library'
import { displayedSourceName } from '../renderer/layer-host/local-source-name'
import { colorCheckFeature } from './color-check/color-check-feature'
import { buildLayerGraph } from './document/build-layer-graph'
import { unreadableImageFeature } from './export/unreadable-images'
import type { LoadFont } from './fonts/preload-document-fonts'
import { loadFontManifest, setUpFonts } from './fonts/set-up-fonts'
import { createIsland } from './island/create-island'
import { disposeIsland } from './island/dispose-island'
import type { Island } from './island/island'
import { leaveQuestion } from './island/sync/guarded-navigate'
import { refreshTextRendering } from './island/text/document-local-faces'
import { repairFeature } from './repair/repair-feature'
import { canvasTheme } from './screen/canvas/canvas-theme'
import { LayerEditorIsland } from './screen/layer-editor-island'
import { separationFeature } from './separation/separation-feature'

/** The space that the panels and the top bar take, assumed until the canvas can be measured. */
const CHROME_ESTIMATE: Size = { width: 520, height: 76 }
const MIN_VIEWPORT_SIDE = 320

/** Loads the document's images and fonts, then shows the editor in `hostElement`. */
export async function mountLayerEditor(
  hostElement: HTMLElement,
  {
    document,
    signal,
    onStage,
    onCrash,
    onLeaveQuestionChange,
    ...callbacks
  }: LayerEditorMountOptions,
): Promise<LayerEditorDisposer> {
  onStage('正在加载图片与字体目录…')
  // The library loads alongside the images and fonts; a failure is reported where it is awaited.
  const graphicsLibrary = loadGraphicsLibrary()
  graphicsLibrary.catch(() => {})
  const [adapter, fontManifest, sourceName] = await Promise.all([
    buildLayerGraph(document),
    loadFontManifest(),
    displayedSourceName(document),
  ])
  if (signal.aborted) return () => undefined

  onStage('正在加载文档字体…')
  let island: Island | undefined
  const onLateFace = () => {
    if (island && !island.disposed) refreshTextRendering(island)
  }
  await Promise.all([
    setUpFonts(fontManager, fontManifest, document.document, onLateFace),
    graphicsLibrary,
  ])
  if (signal.aborted) return () => undefined

  // The engine names copies in its own locale, by default that of the browser.
  setLocale('zh-CN')
  const { graph } = adapter
  const loadFont: LoadFont = (...face) => fontManager.loadFont(...face)
  const editor = createEditor({
    graph,
    state: { ...createEditorState(graph.getPages()[0]!.id), ...canvasTheme(hostElement) },
    loadFont,
    getViewportSize: () => getViewportSize(hostElement),
  })
  island = createIsland({
    ...callbacks,
    initialDocument: document,
    initialAdapter: adapter,
    sourceName,
    fontManifest,
    loadFont,
    editor,
  })
  island.features.push(
    separationFeature(island),
    colorCheckFeature(island),
    repairFeature(island),
    unreadableImageFeature(island),
  )
  island.cleanups.push(
    island.store.subscribe((state, previous) => {
      const question = leaveQuestion(state)
      if (question !== leaveQuestion(previous)) onLeaveQuestionChange(question)
    }),
    () => onLeaveQuestionChange(''),
  )

  onStage('正在初始化画布…')
  // The route's error boundaries don't reach into this root.
  const root = createRoot(hostElement, {
    onUncaughtError(error) {
      reportError(error)
      onCrash()
    },
  })
  root.render(<LayerEditorIsland island={island} />)

  return () => {
    if (island.disposed) return undefined
    const finalSave = disposeIsland(island)
    // React can't unmount a root while it commits another, which is when the route calls this.
    queueMicrotask(() => {
      root.unmount()
      releaseEngine(editor)
    })
    return finalSave
  }
}

function getViewportSize(hostElement: HTMLElement): Size {
  const canvas = hostElement.querySelector('.layer-editor-canvas')
  if (canvas?.clientWidth && canvas.clientHeight) {
    return { width: canvas.clientWidth, height: canvas.clientHeight }
  }
  return {
    width: Math.max(MIN_VIEWPORT_SIDE, hostElement.clientWidth - CHROME_ESTIMATE.width),
    height: Math.max(MIN_VIEWPORT_SIDE, hostElement.clientHeight - CHROME_ESTIMATE.height),
  }
}

/** The renderer is not released here: the live canvas destroyed it when it unmounted. */
function releaseEngine(editor: Editor): void {
  editor.textEditor?.stop()
  setTextMeasurer(null)
  fontManager.setHostFontLoader(null)
}
