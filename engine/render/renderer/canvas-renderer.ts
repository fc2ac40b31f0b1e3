import type {
  Canvas,
  Font,
  Color as LibraryColor,
  Paragraph,
  Surface,
  TypefaceFontProvider,
} from 'canvaskit-wasm'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { defaultPageColor, type Rgb } from '../../document/records/color'
import { hasWindow } from '../../document/records/has-window'
import type { NodeId } from '../../document/records/node-id'
import type { PagePoint, Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import type { EditorState } from '../../document/records/state/editor-state'
import type { RulerTheme } from '../../document/records/state/overlay-hints'
import { loadNodeFonts } from '../../fonts/load-node-fonts'
import { computeAllLayouts } from '../../layout/auto-layout/compute-layout'
import { getTextMeasurer, setTextMeasurer } from '../../layout/text-measurer'
import { encodeRasterFallback } from '../export/raster-fallback'
import type { GraphicsLibrary } from '../library/graphics-library'
import { hitTestComponentLabel } from '../overlays/labels/component-labels'
import { hitTestFrameTitle } from '../overlays/labels/frame-title'
import { LabelCache } from '../overlays/labels/label-cache'
import type { LabelQuery } from '../overlays/labels/label-hit'
import { hitTestSectionTitle } from '../overlays/labels/section-titles'
import { NodeFlashes } from '../overlays/node-flashes'
import { pruneImageCache } from '../paint/image-cache'
import {
  resolveFillColor,
  resolveFillColorInfo,
  resolveStrokeColor,
  resolveStrokeColorInfo,
} from '../paint/paint-color'
import {
  createPaintResources,
  deletePaintResources,
  type PaintResources,
} from '../paint/paint-context'
import { clearPathCaches, invalidateVectorPath } from '../paths/path-cache'
import {
  createPictureCaches,
  invalidateAllPictures,
  invalidateNodePicture,
  invalidateScenePicture,
  type PictureCaches,
} from '../pictures/picture-caches'
import { RenderProfiler } from '../profiler/render-profiler'
import { type Camera, screenToCanvas, worldViewportOf } from '../scene/camera'
import { type OverlayState, toOverlayState } from '../scene/overlay-state'
import { createSceneStats, type ScenePass } from '../scene/scene-pass'
import type { TextEditor } from '../text/editing/text-editor'
import { type FontReadiness, nodeFontReadiness } from '../text/font-readiness'
import { buildTextPicture, measureTextNode } from '../text/measure-text'
import { buildParagraph, type ParagraphOptions } from '../text/paragraph/build-paragraph'
import { TextResources } from '../text/text-resources'
import { drawFrame, type FrameReport, type RenderLayer } from './frame'
import { renderNodesToCanvas } from './offscreen'

export interface RendererDeps {
  /** A monotonic clock in milliseconds. */
  now(): number
  pixelRatio(): number
  /** The surface's context; null draws on a raster surface. */
  gl: WebGL2RenderingContext | null
}

export function pagePixelRatio(): number {
  return (hasWindow && window.devicePixelRatio) || 1
}

/**
 * Draws one canvas when asked to; it never schedules frames. It owns its surface and every library
 * object in its records, until `destroy`.
 */
export class CanvasRenderer implements Camera {
  readonly resources: PaintResources
  readonly text: TextResources
  private readonly flashes: NodeFlashes
  readonly labelCache = new LabelCache()
  readonly profiler: RenderProfiler
  private readonly pictures: PictureCaches
  private readonly deps: RendererDeps
  private readonly maxTextureSide: number | undefined
  private destroyed = false

  // The view of the next `render`; `renderFromEditorState` sets all of it.
  panX = 0
  panY = 0
  zoom = 1
  dpr = 1
  viewportWidth = 0
  viewportHeight = 0
  showRulers = true
  /** Keeps its last value when the editor state has no theme. */
  rulerTheme: RulerTheme | undefined
  pageColor: Rgb = defaultPageColor
  /** Null draws the graph's root. */
  pageId: NodeId | null = null

  constructor(
    readonly graphicsLibrary: GraphicsLibrary,
    public surface: Surface,
    deps: Partial<RendererDeps> = {},
  ) {
    this.deps = { now: () => performance.now(), pixelRatio: pagePixelRatio, gl: null, ...deps }
    const { gl } = this.deps
    this.maxTextureSide = gl?.getParameter(gl.MAX_TEXTURE_SIZE) ?? undefined
    this.resources = createPaintResources(graphicsLibrary)
    this.text = new TextResources(graphicsLibrary)
    this.flashes = new NodeFlashes(this.deps.now)
    this.profiler = new RenderProfiler(graphicsLibrary, this.deps.gl, this.deps.now)
    this.pictures = createPictureCaches(this.deps.now)
  }

  renderFromEditorState(
    state: EditorState,
    graph: SceneGraph,
    textEditor: TextEditor | null,
    width: number,
    height: number,
    showRulers = true,
    layer: RenderLayer = 'full',
  ): FrameReport {
    this.dpr = this.deps.pixelRatio()
    this.panX = state.panX
    this.panY = state.panY
    this.zoom = state.zoom
    this.pageColor = state.pageColor
    this.pageId = state.currentPageId
    this.viewportWidth = width
    this.viewportHeight = height
    this.showRulers = showRulers
    this.rulerTheme = state.rulerTheme ?? this.rulerTheme
    return this.render(
      graph,
      state.selectedIds,
      toOverlayState(state, textEditor),
      state.sceneVersion,
      layer,
    )
  }

  /** Draws one frame. Without a scene version, edits don't show until the pictures are invalidated. */
  render(
    graph: SceneGraph,
    selectedIds: ReadonlySet<NodeId>,
    overlay: OverlayState = {},
    sceneVersion = -1,
    layer: RenderLayer = 'full',
  ): FrameReport {
    this.syncFontGeneration()
    const { surface, pictures, pageColor, showRulers, fontGeneration } = this
    const { positionPreviewVersion } = graph
    const keys = {
      pageId: this.pageId ?? graph.rootId,
      sceneVersion,
      positionPreviewVersion,
      fontGeneration,
    }
    const pass = this.framePass(graph, overlay)
    return drawFrame({
      pass,
      camera: this,
      keys,
      pageColor,
      surface,
      pictures,
      flashes: this.flashes,
      labelCache: this.labelCache,
      profiler: this.profiler,
      layer,
      selectedIds,
      showRulers,
      rulerTheme: this.rulerTheme,
    })
  }

  private framePass(graph: SceneGraph, overlay: OverlayState): ScenePass {
    return {
      ...this.resources,
      text: this.text,
      graph,
      deviceScale: null,
      maxTextureSide: this.maxTextureSide,
      overlay,
      worldViewport: worldViewportOf(this),
      zoom: this.zoom,
      nodePictureCache: this.pictures.nodePictureCache,
      stats: createSceneStats(),
    }
  }

  /** Draws a whole page on an offscreen canvas whose transform the caller has set up. */
  renderSceneToCanvas(
    canvas: Canvas,
    graph: SceneGraph,
    pageId: NodeId,
    supersampling?: number,
  ): void {
    this.renderNodesToCanvas(canvas, graph, graph.getNode(pageId)?.childIds ?? [], supersampling)
  }

  /** An export passes its `supersampling`, so that images on its pixel grid are copied exactly. */
  renderNodesToCanvas(
    canvas: Canvas,
    graph: SceneGraph,
    nodeIds: readonly NodeId[],
    supersampling?: number,
  ): void {
    renderNodesToCanvas(this.resources, this.text, canvas, graph, nodeIds, supersampling)
  }

  readonly encodeRasterFallback = encodeRasterFallback
  readonly resolveFillColor = resolveFillColor
  readonly resolveFillColorInfo = resolveFillColorInfo
  readonly resolveStrokeColor = resolveStrokeColor
  readonly resolveStrokeColorInfo = resolveStrokeColorInfo

  /**
   * Loads the nodes' fonts and lays out the root's subtree. Text is measured with this renderer
   * until the returned function is called.
   */
  async prepareForExport(
    graph: SceneGraph,
    rootId: NodeId | null,
    nodeIds: readonly NodeId[],
  ): Promise<() => void> {
    await loadNodeFonts(graph, nodeIds)
    this.syncFontGeneration()
    const previous = getTextMeasurer()
    setTextMeasurer((node, maxWidth) => this.measureTextNode(node, maxWidth))
    const restoreMeasurer = () => setTextMeasurer(previous)
    try {
      computeAllLayouts(graph, rootId ?? graph.rootId)
    } catch (error) {
      restoreMeasurer()
      throw error
    }
    return restoreMeasurer
  }

  screenToCanvas(x: number, y: number): PagePoint {
    return screenToCanvas(this, x, y)
  }

  // The label hit tests take a page point and see the labels of the last frame.

  hitTestSectionTitle(graph: SceneGraph, x: number, y: number): SceneNode | null {
    const query = this.labelQuery(graph, x, y, this.text.sectionTitleFont)
    return hitTestSectionTitle(query, this.labelCache)
  }

  hitTestComponentLabel(graph: SceneGraph, x: number, y: number): SceneNode | null {
    const query = this.labelQuery(graph, x, y, this.text.componentLabelFont)
    return hitTestComponentLabel(query, this.labelCache, this.pageId ?? graph.rootId)
  }

  hitTestFrameTitle(
    graph: SceneGraph,
    x: number,
    y: number,
    selectedIds: ReadonlySet<NodeId>,
  ): SceneNode | null {
    const query = this.labelQuery(graph, x, y, this.text.labelFont)
    return hitTestFrameTitle(query, selectedIds)
  }

  private labelQuery(graph: SceneGraph, x: number, y: number, font: Font | null): LabelQuery {
    return { graph, point: { x, y }, zoom: this.zoom, text: this.text, font }
  }

  // The engine starts no flashes: they are for its host.

  get hasActiveFlashes(): boolean {
    return this.flashes.hasActiveFlashes
  }

  flashNode(nodeId: NodeId): void {
    this.flashes.flashNode(nodeId)
  }

  aiMarkActive(nodeIds: readonly NodeId[]): void {
    this.flashes.aiMarkActive(nodeIds)
  }

  aiMarkDone(nodeIds: readonly NodeId[]): void {
    this.flashes.aiMarkDone(nodeIds)
  }

  aiFlashDone(nodeIds: readonly NodeId[]): void {
    this.flashes.aiFlashDone(nodeIds)
  }

  aiClearActive(): void {
    this.flashes.aiClearActive()
  }

  aiClearAll(): void {
    this.flashes.aiClearAll()
  }

  /** The last "scene" frame showed a scaled image; draw again at `sceneBackingPreviewUntil`. */
  get sceneBackingNeedsCrispRender(): boolean {
    return this.pictures.backing.needsCrispRender
  }

  get sceneBackingPreviewUntil(): number {
    return this.pictures.backing.preview.until
  }

  /** Calls `redraw` whenever a font that text was waiting for has arrived or was not found. */
  async loadFonts(redraw?: () => void): Promise<void> {
    await this.text.loadFonts(() => {
      // A demand can settle without a new face, and so without a new font generation.
      this.invalidateAllPictures()
      redraw?.()
    })
    if (this.text.uiTypeface && !this.destroyed) this.profiler.setTypeface(this.text.uiTypeface)
    this.invalidateAllPictures()
  }

  get fontsLoaded(): boolean {
    return this.text.fontsLoaded
  }

  get fontGeneration(): number {
    return this.text.fontGeneration
  }

  syncFontGeneration(): void {
    this.text.syncFontGeneration()
  }

  getFontProvider(): TypefaceFontProvider | null {
    return this.text.fontProvider
  }

  measureTextNode(node: SceneNode, maxWidth?: number | null): Size | null {
    return measureTextNode(this.text, node, maxWidth)
  }

  nodeFontReadiness(node: SceneNode): FontReadiness {
    return nodeFontReadiness(this.text, node)
  }

  isNodeFontLoaded(node: SceneNode): boolean {
    return this.nodeFontReadiness(node) === 'ready'
  }

  buildTextPicture(node: SceneNode): Uint8Array | null {
    return buildTextPicture(this.text, node)
  }

  /** The caller deletes the paragraph. */
  buildParagraph(node: SceneNode, color?: LibraryColor, options?: ParagraphOptions): Paragraph {
    return buildParagraph(this.text, node, color, options)
  }

  invalidateScenePicture(): void {
    invalidateScenePicture(this.pictures)
  }

  invalidateAllPictures(): void {
    invalidateAllPictures(this.pictures)
  }

  invalidateNodePicture(nodeId: NodeId): void {
    invalidateNodePicture(this.pictures, nodeId)
  }

  invalidateVectorPath(nodeId: NodeId): void {
    invalidateVectorPath(this.resources.paths, nodeId)
  }

  /** Forgets what is cached by node id, and the images that the new graph doesn't have. */
  invalidateGraph(newGraph: SceneGraph): void {
    this.invalidateAllPictures()
    pruneImageCache(this.resources.images, newGraph.images)
    clearPathCaches(this.resources.paths)
    this.labelCache.invalidate()
  }

  /** Takes over a surface of a new size and deletes the old one. */
  replaceSurface(surface: Surface): void {
    this.invalidateScenePicture()
    this.pictures.backing.sceneBackingAllocationFailed = false
    this.surface.dispose()
    this.surface = surface
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  destroy(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.invalidateAllPictures()
    deletePaintResources(this.resources)
    this.profiler.destroy()
    this.text.destroy()
    this.surface.dispose()
  }
}
