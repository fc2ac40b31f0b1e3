import type { Canvas, Surface } from 'canvaskit-wasm'
import { paintedBoundsOfNodes } from '../../document/geometry/visual-bounds'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { existingNodes, pageOf } from '../../document/graph/traversal'
import type { NodeId } from '../../document/records/node-id'
import type { BoundsRect } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { deleteAfter } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { readRgbaPixels, withRasterSurface } from '../library/raster-surface'
import { isNormalBlendMode } from '../paint/blend-mode'
import { drawExport, supersamplingFor } from './draw-export'
import type { encodeRasterFallback, RasterFormat } from './raster-fallback'

const MIN_TRIMMED_MARGIN = 2
/** Keeps rounding noise in the bounds from adding a row or column of pixels. */
const SIZE_EPSILON = 1e-6
const LIBRARY_FORMATS = { PNG: 'PNG', JPG: 'JPEG', WEBP: 'WEBP' } as const

export interface RasterExportOptions {
  /** Output pixels per page unit. */
  scale: number
  format: RasterFormat
  /** The encoder's quality from 0 to 100; by default 100 for PNG and 90 otherwise. */
  quality?: number
  trimTransparent?: boolean
}

/** What an export needs of a `CanvasRenderer`. */
interface RasterRenderer {
  renderSceneToCanvas(
    canvas: Canvas,
    graph: SceneGraph,
    pageId: NodeId,
    supersampling: number,
  ): void
  renderNodesToCanvas(
    canvas: Canvas,
    graph: SceneGraph,
    nodeIds: readonly NodeId[],
    supersampling: number,
  ): void
  encodeRasterFallback: typeof encodeRasterFallback
}

/**
 * Renders the nodes on a transparent background and encodes the image. Null when there is nothing
 * to draw, memory runs out or encoding fails. Throws when a node is not on the page.
 */
export function exportRaster(
  library: GraphicsLibrary,
  renderer: RasterRenderer,
  graph: SceneGraph,
  pageId: NodeId,
  nodeIds: readonly NodeId[],
  options: RasterExportOptions,
): Uint8Array | null {
  if (nodeIds.some((id) => pageOf(graph, id) !== pageId)) {
    throw new Error('Raster export selection must stay on a single page')
  }
  const nodes = existingNodes(graph, nodeIds)
  const bounds = paintedBoundsOfNodes(graph, nodeIds)
  if (!bounds) return null
  const width = Math.ceil((bounds.maxX - bounds.minX) * options.scale - SIZE_EPSILON)
  const height = Math.ceil((bounds.maxY - bounds.minY) * options.scale - SIZE_EPSILON)
  if (!(width > 0 && height > 0)) return null

  const supersampling = supersamplingFor({ width, height })
  const draw = (canvas: Canvas) => {
    if (nodes.some((node) => needsBackdrop(graph, node)))
      renderer.renderSceneToCanvas(canvas, graph, pageId, supersampling)
    else renderer.renderNodesToCanvas(canvas, graph, nodeIds, supersampling)
  }
  try {
    return withRasterSurface(
      library,
      width,
      height,
      (surface) =>
        drawExport(library, surface, { bounds, scale: options.scale, supersampling }, draw) &&
        encode(library, renderer, surface, options),
    )
  } catch (error) {
    // The library throws when it runs out of memory.
    console.warn('Raster export failed:', error)
    return null
  }
}

/** Whether the subtree's look depends on what lies behind it. */
function needsBackdrop(graph: SceneGraph, node: SceneNode): boolean {
  return (
    !isNormalBlendMode(node.blendMode) ||
    node.effects.some(({ type, visible }) => visible && type === 'BACKGROUND_BLUR') ||
    graph.getChildren(node.id).some((child) => needsBackdrop(graph, child))
  )
}

function encode(
  library: GraphicsLibrary,
  renderer: RasterRenderer,
  surface: Surface,
  options: RasterExportOptions,
): Uint8Array | null {
  const { format, quality = format === 'PNG' ? 100 : 90 } = options
  const whole = { x: 0, y: 0, width: surface.width(), height: surface.height() }
  const pixels = options.trimTransparent ? readRgbaPixels(library, surface) : null
  const kept = (pixels && trimmedRect(pixels, whole)) ?? whole
  const { x, y, width, height } = kept
  const bytes = deleteAfter(surface.makeImageSnapshot([x, y, x + width, y + height]), (image) =>
    image.encodeToBytes(library.ImageFormat[LIBRARY_FORMATS[format]], quality),
  )
  if (bytes || format === 'PNG') return bytes
  const keptPixels = readRgbaPixels(library, surface, kept)
  return keptPixels && renderer.encodeRasterFallback(keptPixels, width, height, format, quality)
}

/** The bounds of the pixels that are not transparent; null when trimming to them isn't worth it. */
function trimmedRect(rgba: Uint8Array, { width, height }: BoundsRect): BoundsRect | null {
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (rgba[(y * width + x) * 4 + 3] === 0) continue
      left = Math.min(left, x)
      top = Math.min(top, y)
      right = Math.max(right, x + 1)
      bottom = y + 1
    }
  }
  const widestMargin = Math.max(left, top, width - right, height - bottom)
  if (right === 0 || widestMargin < MIN_TRIMMED_MARGIN) return null
  return { x: left, y: top, width: right - left, height: bottom - top }
}
