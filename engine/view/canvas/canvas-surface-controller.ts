import type { Surface } from 'canvaskit-wasm'
import type { Editor } from '../../editor/create-editor'
import { type GraphicsLibrary, loadGraphicsLibrary } from '../../render/library/graphics-library'
import { textureBytes } from '../../render/paint/image-cache'
import { CanvasRenderer, pagePixelRatio } from '../../render/renderer/canvas-renderer'
import type { RenderLayer } from '../../render/renderer/frame'
import {
  createGpuContext,
  deleteGpuContext,
  type GpuContext,
  makeOnScreenSurface,
  reserveTextureCache,
} from './gl-surface'
import { RenderScheduler } from './render-scheduler'

export interface CanvasSurfaceOptions {
  layer: RenderLayer
  preserveDrawingBuffer: boolean
  /** Called at every draw. */
  showsRulers(): boolean
  /** Called at every draw, which is skipped while this returns true. */
  isPaused(): boolean
  /** Called once, after the first draw. It is never called if the canvas gets no surface. */
  onReady(): void
}

/** Owns the GPU context, surface and renderer of one canvas element, from `start` to `destroy`. */
export class CanvasSurfaceController {
  private library: GraphicsLibrary | null = null
  private gpu: GpuContext | null = null
  private renderer: CanvasRenderer | null = null
  private readonly scheduler: RenderScheduler
  private readonly resizeObserver = new ResizeObserver(() => this.scheduleResize())
  private readonly listeners = new AbortController()
  private resizeFrame: number | null = null
  private crispTimer: ReturnType<typeof setTimeout> | undefined
  /** The pixel ratio that the canvas was last sized for. */
  private pixelRatio = 1
  private isReady = false
  private destroyed = false

  constructor(
    private readonly editor: Editor,
    private readonly canvas: HTMLCanvasElement,
    private readonly options: CanvasSurfaceOptions,
  ) {
    this.scheduler = new RenderScheduler(editor, options.layer, () => this.renderNow())
  }

  async start(): Promise<void> {
    const library = await loadGraphicsLibrary()
    if (this.destroyed) return
    this.library = library
    // In device pixels, the size also changes when the window moves to a display with another scale.
    this.resizeObserver.observe(this.canvas, { box: 'device-pixel-content-box' })
    this.recoverFromContextLoss()
    await this.createSurface()
  }

  getRenderer(): CanvasRenderer | null {
    return this.renderer
  }

  markDirty(): void {
    if (!this.destroyed) this.scheduler.markDirty()
  }

  renderNow(): void {
    const { renderer, editor, canvas, options } = this
    if (!renderer || options.isPaused()) return
    // Moving the window to another screen changes the ratio without resizing the element.
    if (this.pixelRatio !== pagePixelRatio()) {
      this.resizeCanvas()
      return
    }
    this.scheduler.markRendered()
    renderer.renderFromEditorState(
      editor.state,
      editor.graph,
      editor.textEditor,
      canvas.clientWidth,
      canvas.clientHeight,
      options.showsRulers(),
      options.layer,
    )
    if (this.gpu) reserveTextureCache(this.gpu, textureBytes(renderer.resources.images))
    clearTimeout(this.crispTimer)
    if (renderer.sceneBackingNeedsCrispRender) {
      const delayMs = Math.max(0, renderer.sceneBackingPreviewUntil - performance.now())
      this.crispTimer = setTimeout(() => this.markDirty(), delayMs)
    }
  }

  destroy(): void {
    this.destroyed = true
    this.resizeObserver.disconnect()
    this.listeners.abort()
    if (this.resizeFrame !== null) cancelAnimationFrame(this.resizeFrame)
    clearTimeout(this.crispTimer)
    this.scheduler.pause()
    this.releaseSurface()
  }

  /** Creates context, surface and renderer anew; resolves once the renderer has its fonts. */
  private async createSurface(): Promise<void> {
    const { library, canvas } = this
    if (!library) return
    this.releaseSurface()
    this.sizeCanvas()
    this.gpu = createGpuContext(library, canvas, this.options.preserveDrawingBuffer)
    const surface = this.makeSurface()
    if (!surface) {
      canvas.dataset.surfaceError = 'webgl'
      return
    }
    const renderer = new CanvasRenderer(library, surface, { gl: canvas.getContext('webgl2') })
    this.renderer = renderer
    // `loadFonts` sets the font provider synchronously; call it before anything draws or measures.
    const fontsLoaded = renderer.loadFonts(this.editor.requestRender)
    this.editor.setGraphicsLibrary(library, renderer)
    delete canvas.dataset.surfaceError
    canvas.dataset.ready = '1'

    await fontsLoaded
    if (this.renderer !== renderer) return
    // This notifies the editor's listeners, which may be waiting for the fonts to measure text.
    this.editor.requestRender()
    this.renderNow()
    if (this.isReady) return
    this.isReady = true
    this.options.onReady()
  }

  /** The browser takes the context away when the GPU is reset, as on waking from sleep. */
  private recoverFromContextLoss(): void {
    const { signal } = this.listeners
    // Without `preventDefault` the context is never restored.
    this.canvas.addEventListener('webglcontextlost', (event) => event.preventDefault(), { signal })
    this.canvas.addEventListener(
      'webglcontextrestored',
      () => void this.createSurface().catch(reportError),
      { signal },
    )
  }

  private scheduleResize(): void {
    this.resizeFrame ??= requestAnimationFrame(() => {
      this.resizeFrame = null
      this.resizeCanvas()
    })
  }

  private resizeCanvas(): void {
    if (this.renderer) {
      this.sizeCanvas()
      const surface = this.makeSurface()
      if (surface) {
        this.renderer.replaceSurface(surface)
        this.renderNow()
        return
      }
      console.warn('Falling back to full surface recreation after resize')
    }
    this.createSurface().catch(reportError)
  }

  private sizeCanvas(): void {
    const { canvas } = this
    this.pixelRatio = pagePixelRatio()
    // A hidden canvas still needs a surface, since its renderer also measures text.
    canvas.width = Math.max(1, Math.round(canvas.clientWidth * this.pixelRatio))
    canvas.height = Math.max(1, Math.round(canvas.clientHeight * this.pixelRatio))
  }

  private makeSurface(): Surface | null {
    return this.gpu && makeOnScreenSurface(this.gpu, this.editor.graph.documentColorSpace)
  }

  private releaseSurface(): void {
    const { renderer, gpu } = this
    this.renderer = null
    this.gpu = null
    if (renderer) {
      this.editor.removeCanvasRenderer(renderer)
      renderer.destroy()
    }
    if (gpu) deleteGpuContext(gpu)
  }
}
