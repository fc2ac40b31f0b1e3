/*
 * Builds the context that the editor's commands get as their first argument, holding graph, state,
 * undo history, sync queues and canvases in one mutable object. The graph is settled first, since
 * a default state needs its first page. Several members are closures that read the context when
 * called, so they see what was registered or replaced later. Graph events reach the editor only
 * once `subscribeToGraph` has run, which is left to the caller.
 */
import { SceneGraph } from '../document/graph/scene-graph'
import type { Emitter, Unsubscribe } from '../document/records/emitter'
import { hasWindow } from '../document/records/has-window'
import { valuesEqual } from '../document/records/plain-data'
import type { Size } from '../document/records/point'
import { createEditorState, type EditorState } from '../document/records/state/editor-state'
import { UndoManager } from '../document/undo/undo-manager'
import { fontManager } from '../fonts/font-manager'
import type { FontLoader } from '../fonts/load-node-fonts'
import { computeLayoutAround } from '../layout/auto-layout/compute-layout'
import type { ClipboardImageResolver, EditorCommandContext } from './command-context'
import { withDerivedChanges } from './commands/history/derived-changes-entry'
import { DerivedChangeRecorder } from './derived-change-recorder'
import type { EditorEvents } from './editor-events'
import { bridgeGraphEvents } from './graph-bridge'
import { InstanceEdits } from './instance-edits'

export interface EditorOptions {
  graph?: SceneGraph
  /** Mutated in place. By default a new state on the graph's first page. */
  state?: EditorState
  /** Leaves calling `subscribeToGraph` to the owner. */
  skipInitialGraphSetup?: boolean
  loadFont?: FontLoader
  /** The canvas size in CSS pixels; by default the window's. */
  getViewportSize?: () => Size
  resolveFigmaClipboardImages?: ClipboardImageResolver | null
}

const HEADLESS_VIEWPORT_SIZE: Size = { width: 800, height: 600 }

function windowSize(): Size {
  return hasWindow
    ? { width: window.innerWidth, height: window.innerHeight }
    : HEADLESS_VIEWPORT_SIZE
}

/**
 * Used only when no state was given. A graph without pages throws here, because a state needs a
 * page id to start from.
 */
function stateOnFirstPage(graph: SceneGraph): EditorState {
  const [page] = graph.getPages()
  if (!page) throw new Error('createEditor needs a state or a graph with a page, but got neither')
  return createEditorState(page.id)
}

export function createCommandContext(
  options: EditorOptions,
  bus: Emitter<EditorEvents>,
): EditorCommandContext {
  const graph = options.graph ?? new SceneGraph()
  const state = options.state ?? stateOnFirstPage(graph)
  // A function rather than an object, so that each event carries the counts as they are after its
  // own increment.
  const versions = () => ({ renderVersion: state.renderVersion, sceneVersion: state.sceneVersion })
  let unsubscribeFromGraph: Unsubscribe | undefined

  const context: EditorCommandContext = {
    graph,
    state,
    undo: new UndoManager({
      // `context` is still unassigned while this literal is evaluated, so the callback may read it
      // only once an entry is recorded.
      decorate: (entry) => withDerivedChanges(context, entry),
      onRecorded: () => bus.emit('history:recorded'),
    }),
    canvases: { library: null, renderers: new Set(), current: null, textEditor: null },
    pages: { viewports: new Map(), switchToken: 0, resetEpoch: 0, populationClient: null },
    componentSync: {
      changedIds: new Set(),
      createdIds: new Set(),
      blockedIds: new Set(),
      isQueued: false,
      isRunning: false,
      isPaused: false,
    },
    instanceEdits: new InstanceEdits(),
    derivedChanges: new DerivedChangeRecorder(),
    nudgeRun: null,
    lastPaste: null,
    textEditSnapshot: null,
    newTextId: null,
    nodeEditHistory: null,
    loadFont: options.loadFont ?? ((...request) => fontManager.loadFont(...request)),
    resolveFigmaClipboardImages: options.resolveFigmaClipboardImages ?? null,
    getViewportSize: options.getViewportSize ?? windowSize,
    getGraphicsLibrary: () => context.canvases.library,
    getRenderer: () => context.canvases.current,
    getTextEditor: () => context.canvases.textEditor,
    emitEditorEvent: bus.emit,
    // Raises both counters before emitting. From render 3 and scene 3 this gives 4 and 4; a
    // repaint after it gives 5 and 4.
    requestRender() {
      state.renderVersion++
      state.sceneVersion++
      bus.emit('render:requested', versions())
    },
    requestRepaint() {
      state.renderVersion++
      bus.emit('repaint:requested', versions())
    },
    // Stores the caller's set itself, so changing that set later alters the selection without an
    // event. Equal ids still replace the set but emit nothing.
    setSelectedIds(ids) {
      const oldIds = [...state.selectedIds]
      const newIds = [...ids]
      state.selectedIds = ids
      if (!valuesEqual(newIds, oldIds)) bus.emit('selection:changed', newIds, oldIds)
    },
    setActiveTool(tool) {
      const oldTool = state.activeTool
      state.activeTool = tool
      if (tool !== oldTool) bus.emit('tool:changed', tool, oldTool)
    },
    // Reads `context.graph`, not the local `graph`, which would still be the old one after
    // `replaceGraph`.
    runLayoutForNode: (id) => computeLayoutAround(context.graph, id),
    // Drops the former bridge first, so that a repeated call doesn't deliver each graph event
    // twice.
    subscribeToGraph() {
      unsubscribeFromGraph?.()
      unsubscribeFromGraph = bridgeGraphEvents(context)
    },
  }
  return context
}
