/*
 * Mounts two buttons that act on the editor's renderer: one switches its profiler, the other draws
 * a single frame under capture and downloads the result. Both read the renderer at the time of the
 * click.
 */
import { createRoot } from 'react-dom/client'
import type { Editor } from '../../../engine/editor/create-editor'

/** Two buttons in the top-right corner: one toggles the profiler, one saves a frame's profile. */
export function mountProfilerPanel(editor: Editor, canvas: HTMLCanvasElement): void {
  function toggle(): void {
    editor.renderer?.profiler.toggle()
    editor.requestRepaint()
  }

  function saveProfile(): void {
    const { renderer, state, graph, textEditor } = editor
    const page = graph.getNode(state.currentPageId)
    // Without a renderer or a current page the click does nothing.
    if (!renderer || !page) return
    const { profiler, showRulers } = renderer
    const { clientWidth, clientHeight } = canvas
    // Without this, the frame would only replay a cached picture.
    renderer.invalidateAllPictures()
    profiler.drawCallCounter.reset()
    profiler.beginCapture()
    // The page is the outer span of the capture, so it must open before the draw and close before
    // the capture ends.
    profiler.beginNode(page.id, page.name, page.type, false)
    // Drawing directly, not through a requested repaint, keeps the whole frame between the begin
    // and end calls.
    renderer.renderFromEditorState(state, graph, textEditor, clientWidth, clientHeight, showRulers)
    profiler.endNode(0)
    profiler.endCapture()
    profiler.downloadSpeedscope()
  }

  createRoot(document.body.appendChild(document.createElement('div'))).render(
    <div style={{ position: 'fixed', top: 28, right: 8 }}>
      <button type="button" onClick={toggle}>
        Toggle profiler
      </button>
      <button type="button" onClick={saveProfile}>
        Save profile
      </button>
    </div>,
  )
}
