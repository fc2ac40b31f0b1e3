// The engine's test page: an editor with a canvas that fills the window. Tests drive it through
// `window.engine`. With `?tools` in its URL it also shows rulers and a toolbar.
import chineseFontUrl from '@expo-google-fonts/noto-sans-sc/400Regular/NotoSansSC_400Regular.ttf?url'
import { type CSSProperties, StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { nodeHandlePoints } from '../../../engine/document/geometry/node-transform'
import { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { DocumentColorSpace } from '../../../engine/document/records/color'
import { hashImageBytes } from '../../../engine/document/records/image-hash'
import { solidFill } from '../../../engine/document/records/paint'
import type { SceneNode, SceneNodeType } from '../../../engine/document/records/scene-node'
import { createEditor, type Editor } from '../../../engine/editor/create-editor'
import { withNodeEditing } from '../../../engine/editor/with-node-editing'
import { fontManager } from '../../../engine/fonts/font-manager'
import { exportRaster } from '../../../engine/render/export/export-raster'
import {
  CanvasRoot,
  type CanvasRootProps,
  useCanvasContext,
} from '../../../engine/view/canvas/canvas-root'
import { provideEditor } from '../../../engine/view/editor-context'
import {
  useCanvasInput,
  useCursorOverride,
  useTextEditInput,
} from '../../../engine/view/use-canvas-input'
import { mountLayerPanel } from './layer-panel'
import { mountProfilerPanel } from './profiler-panel'
import { mountToolbar } from './toolbar'

const CHINESE_FAMILY = 'Noto Sans SC'

function Canvas({ style }: { style: CSSProperties }) {
  const { canvasRef } = useCanvasContext()
  const cursor = useCursorOverride(useCanvasInput()) ?? undefined
  useTextEditInput()
  return (
    <canvas
      ref={canvasRef}
      tabIndex={0}
      style={{ position: 'fixed', left: 0, top: 0, outline: 0, cursor, ...style }}
    />
  )
}

function newEditor(colorSpace: DocumentColorSpace = 'srgb'): Editor {
  const graph = new SceneGraph()
  graph.documentColorSpace = colorSpace
  return createEditor({ graph })
}

/** Puts one more canvas of the editor on the page; resolves once it is ready. */
async function mount(
  editor: Editor,
  props: CanvasRootProps = {},
  style: CSSProperties = { width: '100%', height: '100%' },
) {
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  await new Promise<void>((onReady) => {
    const view = (
      <CanvasRoot preserveDrawingBuffer {...props} onReady={onReady}>
        <Canvas style={style} />
      </CanvasRoot>
    )
    root.render(<StrictMode>{provideEditor(editor, view)}</StrictMode>)
  })
  return {
    canvas: host.querySelector('canvas')!,
    unmount() {
      root.unmount()
      host.remove()
    },
  }
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

async function start() {
  const editor = withNodeEditing(newEditor())
  const showTools = new URLSearchParams(location.search).has('tools')
  const { canvas } = await mount(editor, { showRulers: showTools })
  if (showTools) mountToolbar(editor)
  return {
    editor,
    canvas,
    fontManager,
    exportRaster,
    solidFill,
    newEditor,
    mount,
    mountLayerPanel: () => mountLayerPanel(editor),
    mountProfilerPanel: () => mountProfilerPanel(editor, canvas),
    handlesOf: (id: string) => nodeHandlePoints(editor.graph.getNode(id)!, editor.graph),
    /** Creates a node, by default on the current page, and returns its id. */
    add: (type: SceneNodeType, fields: Partial<SceneNode>, parentId = editor.state.currentPageId) =>
      editor.graph.createNode(type, parentId, fields).id,
    /** Stores an encoded image and returns its hash. */
    addImage(bytes: ArrayLike<number>) {
      const data = Uint8Array.from(bytes)
      const hash = hashImageBytes(data)
      editor.graph.images.set(hash, data)
      return hash
    },
    async loadChineseFont() {
      const data = await (await fetch(chineseFontUrl)).arrayBuffer()
      fontManager.markLoaded(CHINESE_FAMILY, 'Regular', new Uint8Array(data))
      fontManager.setCJKFallbackFamily(CHINESE_FAMILY)
      editor.requestRender()
    },
    /** Resolves after the draws that are scheduled now. */
    drawn: () => nextFrame().then(nextFrame),
  }
}

export type EngineTestApi = Awaited<ReturnType<typeof start>>

declare global {
  var engine: EngineTestApi
}

// No top-level await: chunks that are imported on demand import this one and would wait for it.
start().then((api) => Object.assign(window, { engine: api }), reportError)
