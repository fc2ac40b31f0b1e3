import { onTestFinished } from 'vitest'
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { SceneNode } from '../../document/records/scene-node'
import { closeTo, graphFixture } from '../../document/testing/graph-fixture'
import { setTextMeasurer } from '../../layout/text-measurer'
import { loadGraphicsLibrary } from '../../render/library/graphics-library'
import { CanvasRenderer } from '../../render/renderer/canvas-renderer'
import { createEditor } from '../create-editor'
import type { EditorEvents } from '../editor-events'

/** An editor on an empty page, in a view of 1000 × 800. */
export function editorFixture() {
  const editor = createEditor({ getViewportSize: () => ({ width: 1000, height: 800 }) })
  return {
    ...graphFixture(editor.graph),
    editor,
    state: editor.state,
    /** Collects the arguments of one editor event from now on. */
    listen<Name extends keyof EditorEvents>(name: Name) {
      const calls: EditorEvents[Name][] = []
      editor.onEditorEvent(name, (...args) => calls.push(args))
      return calls
    },
    /** Registers a renderer, which lives until the test ends. */
    async addRenderer() {
      const library = await loadGraphicsLibrary()
      const renderer = new CanvasRenderer(library, library.MakeSurface(1, 1)!)
      editor.setGraphicsLibrary(library, renderer)
      onTestFinished(() => {
        setTextMeasurer(null)
        renderer.destroy()
      })
      return renderer
    },
  }
}

/** All that undo must restore: a copy of every node, without its edit tracking. */
export function documentState(graph: SceneGraph): Record<string, SceneNode> {
  const nodes = [...graph.getAllNodes()].map((node) => [
    node.id,
    { ...node, source: { ...node.source, editedFields: [] } },
  ])
  return structuredClone(Object.fromEntries(nodes))
}

/**
 * Matches a `documentState`, but for the 32-bit rounding of the boxes that auto layout computes.
 */
export function withLayoutTolerance(state: Record<string, SceneNode>): object {
  const hasLayout = (id: string | null) => (state[id ?? '']?.layoutMode ?? 'NONE') !== 'NONE'
  const nodes = Object.values(state).map((node) => {
    const { id, parentId, x, y, width, height } = node
    const isComputed = hasLayout(id) || hasLayout(parentId)
    return [id, isComputed ? { ...node, ...closeTo({ x, y, width, height }, 2) } : node]
  })
  return Object.fromEntries(nodes)
}
