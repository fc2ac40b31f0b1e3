import type { StoreApi } from 'zustand/vanilla'
import type { FontManifest } from '../../contract/font-manifest'
import type { LayerDocument } from '../../contract/layer-document'
import type { LayerEditorMountOptions } from '../../contract/layer-editor'
import type { NodeId } from '../../engine/document/records/node-id'
import type { BoundsRect, Point } from '../../engine/document/records/point'
import type { StyleRun } from '../../engine/document/records/text-style'
import type { Editor } from '../../engine/editor/create-editor'
import type { LayerDocumentAdapter } from '../document/adapter'
import type { LocalFontStore } from '../fonts/local-font-store'
import type { LoadFont } from '../fonts/preload-document-fonts'
import type { RepairCanvas } from '../painting/repair-canvas'
import type { IslandState, RepairSurface } from './state'

export interface IslandInputs
  extends Omit<
    LayerEditorMountOptions,
    'document' | 'signal' | 'onStage' | 'onCrash' | 'onLeaveQuestionChange'
  > {
  initialDocument: LayerDocument
  initialAdapter: LayerDocumentAdapter
  /** The source image's name, shown next to its project's. */
  sourceName: string | null
  fontManifest: FontManifest
  loadFont: LoadFont
  editor: Editor
}

/** The stage's measurements, in client pixels. */
export interface StageLayout {
  stage: BoundsRect
  toolbarRight: number
  /** The top-left corner of the current view's canvas host, if its panel is shown. */
  canvasHost: Point | null
  pixelRatio: number
}

/** What only a mounted screen can do. Without one, the island skips these steps. */
export interface IslandScreen {
  /** Resolves once the DOM shows the store's current state. */
  afterUpdate(): Promise<void>
  nextFrame(): Promise<void>
  confirm(message: string): Promise<boolean>
  measureStage(): StageLayout | null
  focusProjectName(): void
  /** Whether a text or number field has the focus. */
  isTyping(): boolean
  /** Covers the live canvas with a snapshot while it is resized for a new zoom. */
  captureZoomHandoff(): void
  /** Removes the snapshot once the live canvas has its new size. */
  releaseZoomHandoff(): void
  removeZoomHandoff(): void
}

/** Takes part in the island's life cycle, so that the island need not import it. */
export interface IslandFeature {
  /** The screen has mounted. */
  start?(): void
  /** The graph is about to be replaced. */
  beforeRebuild?(): void
  /** Runs once a loaded document is shown and its text fitted. A rebuild awaits this hook. */
  afterLoad?(): Promise<void>
  /** The user has changed or reparented a node. */
  nodeEdited?(id: NodeId): void
  /** The last save is about to be built: finish what the user is in the middle of. */
  beforeDispose?(): void
  dispose?(): void
}

interface LocalFonts {
  store: LocalFontStore
  /** The faces that the font manager has been given. */
  loadedFaceKeys: Set<string>
  stopWatching(): void
}

/** Where a fit put the image. */
export interface FittedView {
  zoom: number
  offset: Point
  pan: Point
}

/** One open document. Operations and selectors take it as their first argument. */
export interface Island extends Readonly<Omit<IslandInputs, 'initialDocument' | 'initialAdapter'>> {
  readonly store: StoreApi<IslandState>
  /** The same store, for React to subscribe to. */
  readonly screenStore: StoreApi<IslandState>
  /** Add features before `startIsland`. */
  readonly features: IslandFeature[]
  /** Run once by `disposeIsland`. */
  readonly cleanups: (() => void)[]
  screen: IslandScreen | null
  /** Empty until the repair feature loads them. */
  readonly repairCanvases: Record<RepairSurface, RepairCanvas>
  /** The waiting card of a separation, while it is mounted. */
  separationMotion: { reveal(): Promise<void> } | null

  /** Asynchronous steps check this after every wait. */
  disposed: boolean
  /** Above 0 while the island changes the graph itself, in `withoutTracking`. */
  trackingDepth: number
  runningSave: Promise<boolean> | null
  /** What the service holds if a save arrived that has failed since the last success. */
  unconfirmedSaves: Pick<LayerDocument, 'source_asset_id' | 'document'>[]
  /** Set while the service may hold a bitmap that the graph lacks. Rejects if it does not. */
  recoverBitmapResponse: (() => Promise<unknown>) | null
  /** The images that have decoded once, so that rebuilds and exports need not check them again. */
  readonly readableImageHashes: Set<string>
  /** The name that this window last gave the project. */
  renamedProjectName: string | null
  readonly separationPoll: {
    timer?: ReturnType<typeof setTimeout>
    inFlight?: boolean
    /** The failed attempt that the user was last notified of. */
    lastFailureKey?: string
  }
  /** Close the notification of the operation's last failure. */
  readonly closeFailure: { separation?: () => void; localFonts?: () => void }
  /** A zoom that was requested but is not shown yet. */
  pendingZoom: number | null
  zoomSettleTimer: ReturnType<typeof setTimeout> | undefined
  /** The view after the last fit. */
  fittedView: FittedView | null
  /** Null while machine fonts are off. */
  localFonts: LocalFonts | null
  /** What was last replaced in the properties panel, and the text after that. */
  textReplacement: { nodeId: NodeId; text: string; run: StyleRun } | null
  /** Settles once the machine faces that the document uses are loaded. Never rejects. */
  localFontsLoad: Promise<unknown>
  /** Rises whenever machine fonts are switched, and at teardown. */
  localFontEpoch: number
}
