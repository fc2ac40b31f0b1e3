import type { LayerFont } from '../../contract/font-manifest'
import type { LayerDocument, LayerDocumentBody } from '../../contract/layer-document'
import type { NodeId } from '../../engine/document/records/node-id'
import type { BoundsRect, Point } from '../../engine/document/records/point'
import type { EditorState, EditorTool } from '../../engine/document/records/state/editor-state'
import type { LayerDocumentAdapter } from '../document/adapter'
import { hasReconstruction } from '../document/document-status'
import type { RepairTool } from '../painting/brush'
import type { RasterPoint } from '../painting/raster'
import type { TextRange } from '../text-style/text-range'
import { mayHoldEditedResult } from './sync/unedited-revision'
import { readPanelVisible } from './workspace/panel-storage'

export type SaveState = 'saved' | 'dirty' | 'saving' | 'conflict' | 'error'
/** "clean" is the clean background alone, for painting. */
export type ViewMode = 'source' | 'reconstructed' | 'clean'
/** One of the two panels of the comparison workspace. */
export type Surface = 'source' | 'reconstructed'
/** An image that can be painted on, named after the view that shows it. */
export type RepairSurface = 'source' | 'clean'
export type RevealPhase = 'idle' | 'preparing' | 'revealing'

/** What a document from the service replaces. */
interface LoadedState {
  currentDocument: LayerDocument
  adapter: LayerDocumentAdapter
  /** The last body received. */
  savedBody: LayerDocumentBody
  /** The user's choices; the graph's own flags also reflect what the current view hides. */
  rememberedVisibility: ReadonlyMap<NodeId, boolean>
  viewMode: ViewMode
  saveState: SaveState
  saveErrorText: string
  /** The number of user edits since the last load. */
  editCounter: number
  /** Whether the recognized texts or the clean background may hold the user's changes. */
  isResultEdited: boolean
}

/** The part of the zoomed image that the live canvas covers, in CSS pixels. */
export interface ViewportCrop extends BoundsRect {
  cropped: boolean
}

interface WorkspaceState {
  workspaceZoom: number
  /** The workspace zoom for which the live canvas was last sized. */
  committedZoom: number
  /** A zoom is shown by CSS scaling and has not settled. */
  zoomPreviewing: boolean
  viewportCrop: ViewportCrop
  /** The workspace's offset from the stage's center, in CSS pixels. */
  workspaceOffset: Point
  /** The running pan, in client pixels. */
  workspacePan: { pointerId: number; start: Point; startOffset: Point } | null
  spaceHand: boolean
  sourcePanelVisible: boolean
  resultPanelVisible: boolean
  /** A surface's revision is incremented whenever its content changes. */
  previewRevisions: Record<Surface, number>
  stageResizeCount: number
  canvasMaximized: boolean
  layersCollapsed: boolean
  propertiesCollapsed: boolean
}

interface LayerListState {
  layerSearchText: string
  reviewOnly: boolean
  reviewBoxesVisible: boolean
  selectedCanvasRow: Surface | null
}

/** A choice in the font controls that waits for its font. It outlives the selection. */
export interface PendingFontChoice {
  field: 'fontFamily' | 'fontWeight' | 'italic'
  nodeId: NodeId
  wholeText: boolean
  /** Moves with its characters when the text is edited. */
  range: TextRange
  /** The text that `range` counts in. */
  text: string
  /** Styles the characters, whether the face has loaded or not. */
  apply(): void
}

interface FontState {
  /** In the order in which they were made. */
  pendingFontChoices: readonly PendingFontChoice[]
  fontSearchText: string
  localFontsEnabled: boolean
  localFontsLoading: boolean
  localFontEntries: LayerFont[]
  resolvingLocalFamily: string
}

/** The rectangle is in canvas pixels. */
export interface RegionSelection {
  surface: RepairSurface
  rect: BoundsRect
}

interface CopiedRegion extends RegionSelection {
  png: Blob
}

interface RepairState {
  /** A repair canvas takes the pointer input. */
  repairMode: boolean
  repairTool: RepairTool
  /**
   * The document is being saved and its layers rendered, before the source can be painted on.
   * Choosing another tool cancels this.
   */
  enteringRepairMode: boolean
  hasUnappliedBitmapEdit: boolean
  repairHistory: { canUndo: boolean; canRedo: boolean }
  /** The image whose paste into the clean background can still be undone as such. */
  pendingPaste: Blob | null
  applyingSourceBitmap: boolean
  applyingBackgroundRepair: boolean
  /** The source's URL on entering repair mode, kept so that a save can't reload the canvas. */
  pinnedSourceUrl: string
  /** The layers above the source image as a data URL, shown over its repair canvas. */
  overlayRaster: string
  regionSelectionMode: boolean
  regionSelection: RegionSelection | null
  regionDrag: { surface: RepairSurface; pointerId: number; start: RasterPoint } | null
  copiedRegion: CopiedRegion | null
  copyingRegion: boolean
  pastingRegion: boolean
}

export interface IslandState
  extends LoadedState,
    WorkspaceState,
    LayerListState,
    FontState,
    RepairState {
  /** Rises on graph, selection and viewport events, so that selectors reading the editor rerun. */
  viewTick: number
  noticeText: string
  isReloading: boolean
  activeTool: EditorTool
  /** Between a press on the canvas and its release. */
  isDragging: boolean
  uploading: boolean
  /** The text of the name field while the project is being renamed. */
  projectNameDraft: string | null
  renamePending: boolean
  /** The surface that the open export menu exports; null while it is closed. */
  exportMenuSurface: Surface | null
  exportingFormat: 'png' | 'jpg' | 'psd' | null
  separationRequestPending: boolean
  /** The separation whose retry the service rejected because its inputs have changed. */
  refusedRetryId: string | null
  revealPhase: RevealPhase
  colorChecking: boolean
}

export const REPAIR_MODE_OFF = {
  repairMode: false,
  pinnedSourceUrl: '',
  overlayRaster: '',
} satisfies Partial<IslandState>

export const REGION_SELECTION_OFF = {
  regionSelectionMode: false,
  regionSelection: null,
  regionDrag: null,
} satisfies Partial<IslandState>

export function loadedState(
  document: LayerDocument,
  adapter: LayerDocumentAdapter,
  preferredView = initialView(document.id),
): LoadedState {
  return {
    currentDocument: structuredClone(document),
    adapter,
    savedBody: structuredClone(document.document),
    rememberedVisibility: new Map(
      document.document.nodes.map(({ id, visible }) => [id, visible !== false]),
    ),
    viewMode: hasReconstruction(document) ? preferredView : 'source',
    saveState: 'saved',
    saveErrorText: '',
    editCounter: 0,
    isResultEdited: mayHoldEditedResult(document),
  }
}

/** The reconstructed view, unless only the source's panel is shown. */
function initialView(documentId: string): ViewMode {
  const showsOnlySource =
    readPanelVisible(documentId, 'source') && !readPanelVisible(documentId, 'result')
  return showsOnlySource ? 'source' : 'reconstructed'
}

export function initialState(
  document: LayerDocument,
  adapter: LayerDocumentAdapter,
  { activeTool, zoom }: EditorState,
): IslandState {
  return {
    ...loadedState(document, adapter),
    viewTick: 0,
    noticeText: '',
    isReloading: false,
    activeTool,
    isDragging: false,
    uploading: false,
    projectNameDraft: null,
    renamePending: false,
    exportMenuSurface: null,
    exportingFormat: null,
    separationRequestPending: false,
    refusedRetryId: null,
    revealPhase: 'idle',
    colorChecking: false,

    workspaceZoom: zoom,
    committedZoom: zoom,
    zoomPreviewing: false,
    viewportCrop: { x: 0, y: 0, width: 0, height: 0, cropped: false },
    workspaceOffset: { x: 0, y: 0 },
    workspacePan: null,
    spaceHand: false,
    sourcePanelVisible: readPanelVisible(document.id, 'source'),
    resultPanelVisible: readPanelVisible(document.id, 'result'),
    previewRevisions: { source: 0, reconstructed: 0 },
    stageResizeCount: 0,
    canvasMaximized: false,
    layersCollapsed: false,
    propertiesCollapsed: false,

    layerSearchText: '',
    reviewOnly: false,
    reviewBoxesVisible: true,
    selectedCanvasRow: null,

    pendingFontChoices: [],
    fontSearchText: '',
    localFontsEnabled: false,
    localFontsLoading: false,
    localFontEntries: [],
    resolvingLocalFamily: '',

    ...REPAIR_MODE_OFF,
    ...REGION_SELECTION_OFF,
    repairTool: 'heal',
    enteringRepairMode: false,
    copiedRegion: null,
    copyingRegion: false,
    pastingRegion: false,
    hasUnappliedBitmapEdit: false,
    repairHistory: { canUndo: false, canRedo: false },
    pendingPaste: null,
    applyingSourceBitmap: false,
    applyingBackgroundRepair: false,
  }
}

/** The panel that shows a view. */
export function surfaceOf(view: ViewMode): Surface {
  return view === 'source' ? 'source' : 'reconstructed'
}
