import type { PathEffect } from 'canvaskit-wasm'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { deleteAll } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { clearPathCaches, createPathCaches, type PathCaches } from '../paths/path-cache'
import type { TextResources } from '../text/text-resources'
import { clearFilterCaches, createFilterCaches, type FilterCaches } from './filter-cache'
import { clearImageCache, createImageCache, type ImageCache } from './image-cache'
import { createScenePaints, type ScenePaints } from './paints'

const OUTLINE_DASH_INTERVALS = [4, 4]

/** The library objects that one renderer reuses across frames. */
export interface PaintResources {
  readonly graphicsLibrary: GraphicsLibrary
  readonly paints: ScenePaints
  readonly paths: PathCaches
  readonly images: ImageCache
  readonly filters: FilterCaches
  /** The dash of the overlays' dashed outlines. */
  readonly outlineDash: PathEffect
}

/** What drawing a node's fills, strokes and effects needs. */
export interface PaintContext extends PaintResources {
  readonly text: TextResources
  readonly graph: SceneGraph
  /** Device pixels per page unit; null when recording a picture that may be replayed at any scale. */
  readonly deviceScale: number | null
  /** Device pixels per pixel of the exported image, along each axis. Only exports set it. */
  readonly supersampling?: number
  /** The longest side of a texture. Only the frames of a GPU canvas set it. */
  readonly maxTextureSide?: number
}

export function createPaintResources(graphicsLibrary: GraphicsLibrary): PaintResources {
  return {
    graphicsLibrary,
    paints: createScenePaints(graphicsLibrary),
    paths: createPathCaches(graphicsLibrary),
    images: createImageCache(graphicsLibrary),
    filters: createFilterCaches(graphicsLibrary),
    outlineDash: graphicsLibrary.PathEffect.MakeDash(OUTLINE_DASH_INTERVALS, 0),
  }
}

export function deletePaintResources({
  paints,
  paths,
  images,
  filters,
  outlineDash,
}: PaintResources): void {
  clearImageCache(images)
  clearPathCaches(paths)
  deleteAll(Object.values(paints))
  clearFilterCaches(filters)
  outlineDash.delete()
}
