import type { SceneGraph } from '../document/graph/scene-graph'
import type { Color } from '../document/records/color'
import type { Emitter } from '../document/records/emitter'
import type { NodeId } from '../document/records/node-id'
import type { Point, Size } from '../document/records/point'
import type { SceneNode } from '../document/records/scene-node'
import type { EditorState, EditorTool, Viewport } from '../document/records/state/editor-state'
import type { VectorNetwork } from '../document/records/vector-network'
import type { UndoEntry, UndoManager } from '../document/undo/undo-manager'
import type { FontLoader } from '../fonts/load-node-fonts'
import type { PopulationClient } from '../interchange/fig/file/lazy-context'
import type { GraphicsLibrary } from '../render/library/graphics-library'
import type { CanvasRenderer } from '../render/renderer/canvas-renderer'
import type { TextEditor } from '../render/text/editing/text-editor'
import type { DerivedChangeRecorder } from './derived-change-recorder'
import type { EditorEvents } from './editor-events'
import type { InstanceEdits } from './instance-edits'

/** Fetches, by hash, the images that pasted .fig content refers to. */
export type ClipboardImageResolver = (
  fileKey: string,
  hashes: string[],
) => Promise<ReadonlyMap<string, Uint8Array>>

interface CanvasRegistry {
  library: GraphicsLibrary | null
  /** The renderers in registration order. */
  renderers: Set<CanvasRenderer>
  current: CanvasRenderer | null
  /** Created when the first canvas registers. */
  textEditor: TextEditor | null
}

/** How each page looked when it was last left. */
type PageViewportStore = Map<NodeId, Viewport & { pageColor: Color }>

interface PageSession {
  viewports: PageViewportStore
  /** Incremented by every page switch and reset; a pending switch stops when it has changed. */
  switchToken: number
  /** Incremented only by a reset. */
  resetEpoch: number
  populationClient: PopulationClient | null
}

interface ComponentSyncState {
  /** The nodes that changed since the last sync. */
  readonly changedIds: Set<NodeId>
  /** The nodes created since the last sync. */
  readonly createdIds: Set<NodeId>
  /** Instances that lie inside their own component, until another edit takes them out of it. */
  readonly blockedIds: Set<NodeId>
  isQueued: boolean
  isRunning: boolean
  isPaused: boolean
}

/** Nudges in quick succession, which share one undo entry. */
export interface NudgeRun {
  entry: UndoEntry
  before: Map<NodeId, Point>
  after: Map<NodeId, Point>
  timer?: ReturnType<typeof setTimeout>
}

/** The nodes of the last paste. The next one goes beside these, but into any other container. */
interface PasteRecord {
  copyKey: string
  copyIds: ReadonlySet<NodeId>
}

/** The fields that a text edit changes, as they were at its start or its last checkpoint. */
export type TextEditSnapshot = Pick<
  SceneNode,
  | 'text'
  | 'styleRuns'
  | 'textAutoResize'
  | 'textAlignHorizontal'
  | 'x'
  | 'y'
  | 'width'
  | 'height'
  | 'figmaDerivedTextGlyphs'
>

/** The undo history within one vector edit. Its networks are in page coordinates. */
interface NodeEditHistory {
  /** The network when the edit began. */
  original: VectorNetwork
  undoStack: VectorNetwork[]
  redoStack: VectorNetwork[]
  /** The network that the last undo or redo restored. A change to it clears the redo stack. */
  restored: VectorNetwork
}

/**
 * The first argument of every command. Read `graph` from it each time: the graph can be replaced.
 */
export interface EditorCommandContext {
  graph: SceneGraph
  readonly undo: UndoManager
  readonly state: EditorState

  // These members hold what commands keep between calls and the UI does not read.
  readonly canvases: CanvasRegistry
  readonly pages: PageSession
  readonly componentSync: ComponentSyncState
  readonly instanceEdits: InstanceEdits
  readonly derivedChanges: DerivedChangeRecorder
  nudgeRun: NudgeRun | null
  lastPaste: PasteRecord | null
  textEditSnapshot: TextEditSnapshot | null
  /** The text being edited, if it is new and has never had content. */
  newTextId: NodeId | null
  nodeEditHistory: NodeEditHistory | null

  readonly loadFont: FontLoader
  readonly resolveFigmaClipboardImages: ClipboardImageResolver | null
  /** The canvas size in CSS pixels. */
  getViewportSize(): Size
  getGraphicsLibrary(): GraphicsLibrary | null
  getRenderer(): CanvasRenderer | null
  getTextEditor(): TextEditor | null

  /** Call it after a change of the document. */
  requestRender(): void
  /** Call it after a change of only the overlays or the viewport. */
  requestRepaint(): void
  readonly emitEditorEvent: Emitter<EditorEvents>['emit']
  /** Stores the set itself, so pass a new one. */
  setSelectedIds(ids: ReadonlySet<NodeId>): void
  setActiveTool(tool: EditorTool): void
  /** Lays out the node's subtree, then its auto layout ancestors. */
  runLayoutForNode(id: NodeId): void
  /** Forwards the current graph's node events, in place of the previous graph's. */
  subscribeToGraph(): void
}
