import type { SceneGraph } from '../document/graph/scene-graph'
import { createEmitter, type Emitter } from '../document/records/emitter'
import type { EditorState } from '../document/records/state/editor-state'
import type { UndoManager } from '../document/undo/undo-manager'
import type { CanvasRenderer } from '../render/renderer/canvas-renderer'
import type { TextEditor } from '../render/text/editing/text-editor'
import type { EditorCommandContext } from './command-context'
import { createCommandContext, type EditorOptions } from './create-command-context'
import { editorCommands } from './editor-commands'
import type { EditorEvents } from './editor-events'

type Command = (context: EditorCommandContext, ...args: never[]) => unknown

/** The commands without their first argument. */
export type Bound<Commands> = {
  readonly [Name in keyof Commands]: Commands[Name] extends (
    context: EditorCommandContext,
    ...args: infer Args
  ) => infer Result
    ? (...args: Args) => Result
    : never
}

/**
 * The one object through which screens drive the engine. Its members may be passed around unbound.
 */
export interface Editor
  extends Bound<typeof editorCommands>,
    Pick<EditorCommandContext, 'requestRender' | 'requestRepaint' | 'subscribeToGraph'> {
  readonly graph: SceneGraph
  /** The renderer registered last. */
  readonly renderer: CanvasRenderer | null
  readonly canvasRenderers: CanvasRenderer[]
  /** Null until the first canvas registers. */
  readonly textEditor: TextEditor | null
  readonly undo: UndoManager
  readonly state: EditorState
  readonly onEditorEvent: Emitter<EditorEvents>['on']
  /** Binds the commands of an optional feature to this editor's context. */
  bindCommands<Commands extends Record<string, Command>>(commands: Commands): Bound<Commands>
}

function bindCommands<Commands extends Record<string, Command>>(
  context: EditorCommandContext,
  commands: Commands,
): Bound<Commands> {
  const entries = Object.entries(commands).map(([name, command]) => [
    name,
    command.bind(null, context),
  ])
  return Object.fromEntries(entries)
}

function preloadFigCodec(): void {
  import('../interchange/kiwi/fig-codec')
    .then(({ initFigCodec }) => initFigCodec())
    .catch(() => {
      // Only copying needs the codec; a copy retries the load and reports the failure then.
    })
}

export function createEditor(options: EditorOptions = {}): Editor {
  const bus = createEmitter<EditorEvents>()
  const context = createCommandContext(options, bus)
  if (!options.skipInitialGraphSetup) context.subscribeToGraph()
  preloadFigCodec()

  return {
    ...bindCommands(context, editorCommands),
    // Getters belong in this literal: a spread would freeze their values.
    get graph() {
      return context.graph
    },
    get renderer() {
      return context.getRenderer()
    },
    get canvasRenderers() {
      return [...context.canvases.renderers]
    },
    get textEditor() {
      return context.getTextEditor()
    },
    undo: context.undo,
    state: context.state,
    onEditorEvent: bus.on,
    bindCommands: (commands) => bindCommands(context, commands),
    requestRender: context.requestRender,
    requestRepaint: context.requestRepaint,
    subscribeToGraph: context.subscribeToGraph,
  }
}
