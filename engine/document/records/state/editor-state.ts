import { type Color, defaultPageColor } from '../color'
import type { NodeId } from '../node-id'
import type { BoundsRect } from '../point'
import type {
  AutoLayoutHover,
  LayoutInsertIndicator,
  RemoteCursor,
  RotationPreview,
  RulerTheme,
  SelectionTheme,
  SnapGuide,
} from './overlay-hints'
import type { NodeEditState, PenState } from './vector-editing'

export type EditorTool =
  | 'SELECT'
  | 'HAND'
  | 'PEN'
  | 'TEXT'
  | 'FRAME'
  | 'SECTION'
  | 'RECTANGLE'
  | 'ELLIPSE'
  | 'LINE'
  | 'POLYGON'
  | 'STAR'

/** screen = page × zoom + pan */
export interface Viewport {
  panX: number
  panY: number
  zoom: number
}

/** Mutated in place by the editor, which emits an event after every change. */
export interface EditorState extends Viewport {
  activeTool: EditorTool
  currentPageId: NodeId
  /** The ids in selection order. Each change replaces the set. */
  selectedIds: ReadonlySet<NodeId>
  /** The marquee's bounds in page coordinates. */
  marquee: BoundsRect | null
  snapGuides: SnapGuide[]
  rotationPreview: RotationPreview | null
  dropTargetId: NodeId | null
  layoutInsertIndicator: LayoutInsertIndicator | null
  hoveredNodeId: NodeId | null
  editingTextId: NodeId | null
  penState: PenState | null
  penCursorX: number | null
  penCursorY: number | null
  remoteCursors: RemoteCursor[]
  autoLayoutHover: AutoLayoutHover | null
  documentName: string
  pageColor: Color
  /** Incremented by every render or repaint request. */
  renderVersion: number
  /** Incremented by render requests only. */
  sceneVersion: number
  /** Whether a page switch is populating the page. */
  loading: boolean
  /** Clicks select inside this container. */
  enteredContainerId: NodeId | null
  /**
   * The host's structural nodes, such as its canvas frame, background and groups. They can be
   * selected, but are not dragged or entered and get no handles.
   */
  protectedNodeIds: ReadonlySet<NodeId>
  nodeEditState?: NodeEditState | null
  rulerTheme?: RulerTheme
  selectionTheme?: SelectionTheme
}

export function createEditorState(pageId: NodeId): EditorState {
  return {
    activeTool: 'SELECT',
    currentPageId: pageId,
    selectedIds: new Set(),
    marquee: null,
    snapGuides: [],
    rotationPreview: null,
    dropTargetId: null,
    layoutInsertIndicator: null,
    hoveredNodeId: null,
    editingTextId: null,
    penState: null,
    penCursorX: null,
    penCursorY: null,
    remoteCursors: [],
    autoLayoutHover: null,
    documentName: 'Untitled',
    panX: 0,
    panY: 0,
    zoom: 1,
    pageColor: { ...defaultPageColor },
    renderVersion: 0,
    sceneVersion: 0,
    loading: false,
    enteredContainerId: null,
    protectedNodeIds: new Set(),
  }
}
