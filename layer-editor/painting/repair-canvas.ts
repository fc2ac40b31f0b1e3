import { createStore, type StoreApi } from 'zustand/vanilla'
import type { BoundsRect, Size } from '../../engine/document/records/point'
import { type BrushSettings, defaultPatchSize, INITIAL_BRUSH, type RepairTool } from './brush'
import { decodeImage } from './decode-image'
import { cropToPng, encodePng } from './encode-png'
import {
  clampToPixels,
  createRaster,
  isSameSize,
  type Raster,
  type RasterPoint,
  releaseRaster,
} from './raster'
import { type HistoryStatus, RepairHistory } from './repair-history'
import { extendStroke, type Stroke, startStroke } from './stroke'
import { TileBackup } from './tile-backup'

interface RepairCanvasState extends BrushSettings, HistoryStatus {
  /** The element that shows the raster. During a load it is still the previous image's. */
  element: HTMLCanvasElement | null
  ready: boolean
  /** The canvas takes pointer input. */
  active: boolean
  /** The owner forbids painting and pasting. */
  disabled: boolean
  /** Where clone strokes start copying. */
  samplePoint: RasterPoint | null
  /** The image whose paste was the last one, until that is undone. */
  pendingPaste: Blob | null
}

const NOT_LOADED = {
  ready: false,
  dirty: false,
  canUndo: false,
  canRedo: false,
  pendingPaste: null,
  samplePoint: null,
} satisfies Partial<RepairCanvasState>

export function acceptsInput({ ready, active, disabled }: RepairCanvasState): boolean {
  return ready && active && !disabled
}

/** An image that can be painted on. It and its painting outlive the component that shows it. */
export class RepairCanvas {
  readonly store: StoreApi<RepairCanvasState> = createStore<RepairCanvasState>(() => ({
    ...INITIAL_BRUSH,
    ...NOT_LOADED,
    element: null,
    active: false,
    disabled: false,
  }))
  private raster: Raster | null = null
  /** Null until the newest load has completed. */
  private history: RepairHistory | null = null
  private stroke: Stroke | null = null
  /** The size for which the heal brush got its default size. */
  private defaultBrushFor: Size | null = null
  private loadGeneration = 0

  /** Whether there is painting that a load would discard, including a stroke in progress. */
  get hasPainting(): boolean {
    return this.stroke !== null || this.store.getState().dirty
  }

  /** Loads an image, scaled to `size`. A superseded load has no effect and never rejects. */
  async load(image: Promise<Blob>, size: Size): Promise<void> {
    const generation = this.discardImage()
    let bitmap: ImageBitmap | undefined
    try {
      bitmap = await decodeImage(await image)
      if (generation === this.loadGeneration) this.show(bitmap, size)
    } catch (error) {
      if (generation === this.loadGeneration) throw error
    } finally {
      bitmap?.close()
    }
  }

  /** Frees the image and its history. The brush settings stay. */
  unload(): void {
    this.discardImage()
    this.replaceRaster(null)
  }

  setAccess(access: Pick<RepairCanvasState, 'active' | 'disabled'>): void {
    const { active, disabled } = this.store.getState()
    if (active === access.active && disabled === access.disabled) return
    this.abandonStroke()
    this.store.setState(access)
  }

  /** Starts a stroke and returns true, or sets the clone stamp's sample point. */
  press(tool: RepairTool, point: RasterPoint, resample: boolean): boolean {
    const state = this.store.getState()
    if (!this.raster || this.stroke || !acceptsInput(state)) return false
    if (tool === 'clone' && (resample || !state.samplePoint)) {
      this.store.setState({ samplePoint: point })
    } else {
      this.stroke = startStroke(this.raster, point, { ...state, tool })
    }
    return this.stroke !== null
  }

  extendStroke(points: readonly RasterPoint[]): void {
    if (this.stroke) extendStroke(this.stroke, points)
  }

  finishStroke(): void {
    if (!this.stroke) return
    this.history?.record(this.stroke.backup)
    this.stroke = null
    this.publishHistory()
  }

  abandonStroke(): void {
    this.stroke?.backup.restore()
    this.stroke = null
  }

  undo(): void {
    // The shortcut also works in the middle of a stroke.
    this.finishStroke()
    const isPaste = this.history?.undo()?.pasted
    this.publishHistory(isPaste ? { pendingPaste: null } : {})
  }

  redo(): void {
    this.finishStroke()
    const pendingPaste = this.history?.redo()?.pasted
    this.publishHistory(pendingPaste ? { pendingPaste } : {})
  }

  reset(): void {
    this.abandonStroke()
    this.history?.reset()
    this.publishHistory({ pendingPaste: null })
  }

  /** The whole raster as PNG; null when nothing has changed. */
  async applyRepair(): Promise<Blob | null> {
    const { element, dirty } = this.store.getState()
    return element && dirty ? encodePng(element) : null
  }

  /** A part of the raster as PNG, with what was painted on it. */
  async copyRegion(rect: BoundsRect): Promise<Blob | null> {
    const { element, ready } = this.store.getState()
    const box = element && ready ? clampToPixels(rect, element) : null
    return element && box ? cropToPng(element, box, box) : null
  }

  /** Draws an image into the rectangle as one undo step. False when the canvas can't take it. */
  async pasteRegion(png: Blob, rect: BoundsRect): Promise<boolean> {
    const { raster, history } = this
    const box = raster && clampToPixels(rect, raster.canvas)
    if (!box || !history) return false
    const bitmap = await createImageBitmap(png)
    try {
      if (history !== this.history || this.store.getState().disabled) return false
      this.finishStroke()
      const backup = new TileBackup(raster)
      backup.keep(box)
      raster.drawImage(bitmap, box.x, box.y, box.width, box.height)
      history.record(backup, png)
      this.publishHistory({ pendingPaste: png })
      return true
    } finally {
      bitmap.close()
    }
  }

  /** Undoes a paste, unless something was painted after it. */
  deletePaste(): boolean {
    const isPaste = !this.stroke && Boolean(this.history?.newest?.pasted)
    if (isPaste) this.undo()
    return isPaste
  }

  /** Returns the new load generation. */
  private discardImage(): number {
    this.stroke = null
    this.history = null
    this.store.setState(NOT_LOADED)
    return ++this.loadGeneration
  }

  private show(bitmap: ImageBitmap, size: Size): void {
    const raster = createRaster(size)
    if (!raster) throw new Error('浏览器无法创建背景修复画布。')
    raster.drawImage(bitmap, 0, 0, size.width, size.height)
    this.replaceRaster(raster)
    this.history = new RepairHistory(raster)
    this.store.setState({ ready: true })
    if (this.defaultBrushFor && isSameSize(this.defaultBrushFor, size)) return
    this.defaultBrushFor = size
    this.store.setState({ patchSize: defaultPatchSize(size) })
  }

  private replaceRaster(raster: Raster | null): void {
    if (this.raster) releaseRaster(this.raster)
    this.raster = raster
    this.store.setState({ element: raster?.canvas ?? null })
  }

  private publishHistory(changes: Partial<RepairCanvasState> = {}): void {
    this.store.setState({ ...this.history?.status, ...changes })
  }
}
