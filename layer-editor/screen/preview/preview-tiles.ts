import type { BoundsRect, Size } from '../../../engine/document/records/point'
import type { Island } from '../../island/island'
import { buildViewGraph } from '../../island/preview/build-view-graph'
import {
  baseTileFor,
  type PreviewTile,
  previewScaleFor,
  previewTileFor,
  tileCovers,
} from '../../island/preview/preview-tile'
import type { Surface } from '../../island/state'
import { discardCanvas } from './discard-canvas'
import { createTileCanvas, renderPreviewRegion } from './render-preview-region'

/** The browser shrinks a canvas without mipmaps, so text from a finer tile would look ragged. */
const MAX_OVERSAMPLING = 2

/** What the tiles on display were drawn from. */
interface Drawn {
  tile: PreviewTile
  baseScale: number
  revision: number
  fontGeneration: number
}

/** A preview's layers on a transparent ground: a detail tile, and a coarse base tile around it. */
export class PreviewTiles {
  private base: HTMLCanvasElement | null = null
  private detail: HTMLCanvasElement | null = null
  private drawn: Drawn | null = null
  private renderCount = 0

  constructor(
    private readonly island: Island,
    private readonly surface: Surface,
    private readonly element: HTMLElement,
  ) {}

  /** Redraws only if the view has changed or the tiles don't cover the part inside `viewport`. */
  update(viewport: DOMRect, { coarse }: { coarse: boolean }): void {
    const { editor, store } = this.island
    const { adapter, currentDocument, workspaceZoom, previewRevisions } = store.getState()
    const size = currentDocument.canvas
    const visible = visiblePart(this.element.getBoundingClientRect(), viewport, workspaceZoom)
    if (!editor.renderer || !visible) return

    const scale = previewScaleFor(workspaceZoom, devicePixelRatio)
    const detailTile = previewTileFor(size.width, size.height, scale, visible)
    const baseTile = baseTileFor(size.width, size.height, detailTile)
    const tile = coarse ? baseTile : detailTile
    const revision = previewRevisions[this.surface]
    const { fontGeneration } = editor.renderer
    const { drawn } = this
    const isCurrent = drawn?.revision === revision && drawn.fontGeneration === fontGeneration
    if (isCurrent && canStandIn(drawn.tile, tile)) return

    const { graph, pageId } = buildViewGraph(this.island, this.surface)
    // `PreviewBackground` shows the background.
    graph.updateNode(adapter.protectedNodeId, { visible: false })
    const detail = renderPreviewRegion(editor, graph, pageId, tile)
    if (!detail) return
    if (!isCurrent || !this.base || drawn.baseScale !== baseTile.scale) {
      const isWhole = tile.width === size.width && tile.height === size.height
      const base = isWhole
        ? scaleDown(detail, baseTile)
        : renderPreviewRegion(editor, graph, pageId, baseTile)
      this.base = this.replace(this.base, base, baseTile, size)
    }
    this.detail = this.replace(this.detail, detail, tile, size)
    if (this.base) this.base.style.clipPath = clipAround(tile, size)
    this.drawn = { tile, baseScale: baseTile.scale, revision, fontGeneration }
    Object.assign(this.element.dataset, {
      previewScale: tile.scale,
      previewPixels: detail.width * detail.height,
      previewRenders: ++this.renderCount,
    })
  }

  dispose(): void {
    for (const canvas of [this.base, this.detail]) if (canvas) discardCanvas(canvas)
  }

  private replace(
    previous: HTMLCanvasElement | null,
    next: HTMLCanvasElement | null,
    tile: PreviewTile,
    size: Size,
  ): HTMLCanvasElement | null {
    if (previous) discardCanvas(previous)
    if (!next) return null
    // The bounds are in percent, so that the tile scales with the panel during a zoom preview.
    Object.assign(next.style, {
      left: `${(100 * tile.x) / size.width}%`,
      top: `${(100 * tile.y) / size.height}%`,
      width: `${(100 * tile.width) / size.width}%`,
      height: `${(100 * tile.height) / size.height}%`,
    })
    return this.element.appendChild(next)
  }
}

function canStandIn(tile: PreviewTile, wanted: PreviewTile): boolean {
  return tileCovers(tile, wanted) && tile.scale <= wanted.scale * MAX_OVERSAMPLING
}

/** The part of the image inside the viewport, in canvas units; null when there is none. */
function visiblePart(image: DOMRect, viewport: DOMRect, zoom: number): BoundsRect | null {
  const left = Math.max(image.left, viewport.left)
  const top = Math.max(image.top, viewport.top)
  const width = Math.min(image.right, viewport.right) - left
  const height = Math.min(image.bottom, viewport.bottom) - top
  if (width <= 0 || height <= 0) return null
  return {
    x: (left - image.left) / zoom,
    y: (top - image.top) / zoom,
    width: width / zoom,
    height: height / zoom,
  }
}

/** The base tile must not show through the detail tile, where it would blur every edge. */
function clipAround({ x, y, width, height }: PreviewTile, size: Size): string {
  const point = (px: number, py: number) =>
    `${(100 * px) / size.width}% ${(100 * py) / size.height}%`
  const ring = (left: number, top: number, right: number, bottom: number) =>
    [
      point(left, top),
      point(right, top),
      point(right, bottom),
      point(left, bottom),
      point(left, top),
    ].join()
  return `polygon(evenodd, ${ring(0, 0, size.width, size.height)}, ${ring(x, y, x + width, y + height)})`
}

function scaleDown(source: HTMLCanvasElement, tile: PreviewTile): HTMLCanvasElement {
  const canvas = createTileCanvas(tile)
  canvas.getContext('2d')?.drawImage(source, 0, 0, canvas.width, canvas.height)
  return canvas
}
