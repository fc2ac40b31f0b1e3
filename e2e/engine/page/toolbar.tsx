/*
 * Renders a row of buttons that set the editor's tool or run one of its commands. The pressed tool
 * is never stored here: it is read from the editor's state and refreshed by its change event, so a
 * tool change made elsewhere shows too.
 */
import { StrictMode, useSyncExternalStore } from 'react'
import { createRoot } from 'react-dom/client'
import type { EditorTool } from '../../../engine/document/records/state/editor-state'
import type { Editor } from '../../../engine/editor/create-editor'

const TOOLS: Record<string, EditorTool> = {
  Select: 'SELECT',
  Pen: 'PEN',
  Frame: 'FRAME',
  Section: 'SECTION',
  Rectangle: 'RECTANGLE',
  Text: 'TEXT',
}

function Toolbar({ editor }: { editor: Editor }) {
  // React compares the tool string after each event and renders again only if it differs.
  const activeTool = useSyncExternalStore(
    (onChange) => editor.onEditorEvent('tool:changed', onChange),
    () => editor.state.activeTool,
  )
  // The last three are called without a receiver, so they must not rely on `this`. The click
  // handler calls them with no arguments, which keeps the mouse event from reaching them.
  const actions = {
    'Finish path': () => editor.penCommit(false),
    'Cancel path': editor.penCancel,
    Undo: editor.undoAction,
    Redo: editor.redoAction,
  }
  return (
    <div style={{ position: 'fixed', right: 8, bottom: 8, display: 'flex', gap: 4 }}>
      {Object.entries(TOOLS).map(([name, tool]) => (
        <button
          key={name}
          type="button"
          aria-pressed={tool === activeTool}
          style={{ fontWeight: tool === activeTool ? 'bold' : 'normal' }}
          onClick={() => editor.setTool(tool)}
        >
          {name}
        </button>
      ))}
      {Object.entries(actions).map(([name, act]) => (
        <button key={name} type="button" onClick={() => act()}>
          {name}
        </button>
      ))}
    </div>
  )
}

/** Buttons for what the engine leaves to its host, since it binds no keys. */
export function mountToolbar(editor: Editor): void {
  const host = document.body.appendChild(document.createElement('div'))
  createRoot(host).render(
    <StrictMode>
      <Toolbar editor={editor} />
    </StrictMode>,
  )
}
