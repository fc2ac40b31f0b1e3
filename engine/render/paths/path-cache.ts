/*
 * Keeps the library paths built for a node, so that they are rebuilt only when the data behind
 * them is replaced. Each getter passes its source object and a build function to `cachedPaths`,
 * which returns the stored paths or evicts and rebuilds them. Eviction deletes the paths in
 * library memory, so a path from an earlier call must not be kept across a change, an invalidation
 * or a clear.
 */
import type { Path } from 'canvaskit-wasm'
import type { GeometryPath } from '../../document/records/geometry-path'
import type { NodeId } from '../../document/records/node-id'
import type { SceneNode } from '../../document/records/scene-node'
import { deleteAll } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { commandsBlobToPath } from './commands-blob'
import { vectorNetworkToPaths } from './network-paths'
import { vectorStrokePath } from './stroke-path'

/** An entry remembers the field value it was built from: copies of a graph share its node ids. */
type PathCache = Map<string, { source: object; paths: Path[] }>

/** Paths by node id. They belong to the cache; callers must not delete them. */
export interface PathCaches {
  readonly graphicsLibrary: GraphicsLibrary
  readonly vectorPathCache: PathCache
  readonly vectorStrokePathCache: PathCache
  readonly fillGeometryCache: PathCache
  readonly strokeGeometryCache: PathCache
}

export function createPathCaches(graphicsLibrary: GraphicsLibrary): PathCaches {
  return {
    graphicsLibrary,
    vectorPathCache: new Map(),
    vectorStrokePathCache: new Map(),
    fillGeometryCache: new Map(),
    strokeGeometryCache: new Map(),
  }
}

function cachedPaths(cache: PathCache, key: string, source: object, build: () => Path[]): Path[] {
  const entry = cache.get(key)
  // Sources are compared by identity. A network or geometry array that is mutated in place keeps
  // its old paths until `invalidateVectorPath` runs, while an equal copy causes a rebuild.
  if (entry?.source === source) return entry.paths
  // The old entry goes before the build, so a build that throws leaves no entry behind.
  evict(cache, key)
  const paths = build()
  cache.set(key, { source, paths })
  return paths
}

function evict(cache: PathCache, key: string): void {
  deleteAll(cache.get(key)?.paths ?? [])
  cache.delete(key)
}

function evictAll(cache: PathCache): void {
  // A map allows the current key to be deleted while its keys are iterated.
  for (const key of cache.keys()) evict(cache, key)
}

export function getVectorPaths(
  caches: PathCaches,
  { id, vectorNetwork }: SceneNode,
): Path[] | null {
  if (!vectorNetwork) return null
  return cachedPaths(caches.vectorPathCache, id, vectorNetwork, () =>
    vectorNetworkToPaths(caches.graphicsLibrary, vectorNetwork),
  )
}

/** The one path that the strokes of the node's network follow. */
export function getVectorStrokePath(
  caches: PathCaches,
  { id, vectorNetwork }: SceneNode,
): Path | null {
  if (!vectorNetwork) return null
  // The cache stores arrays, so the single path is wrapped in one and taken out again; the element
  // is present because the build returns exactly one.
  return cachedPaths(caches.vectorStrokePathCache, id, vectorNetwork, () => [
    vectorStrokePath(caches.graphicsLibrary, vectorNetwork),
  ])[0]!
}

export function getFillGeometry(caches: PathCaches, node: SceneNode): Path[] | null {
  return geometryPaths(caches.graphicsLibrary, caches.fillGeometryCache, node.id, node.fillGeometry)
}

export function getStrokeGeometry(caches: PathCaches, node: SceneNode): Path[] | null {
  return geometryPaths(
    caches.graphicsLibrary,
    caches.strokeGeometryCache,
    node.id,
    node.strokeGeometry,
  )
}

function geometryPaths(
  library: GraphicsLibrary,
  cache: PathCache,
  nodeId: NodeId,
  geometry: readonly GeometryPath[],
): Path[] | null {
  // Null means that nothing is stored, and no entry is made for it.
  if (geometry.length === 0) return null
  return cachedPaths(cache, nodeId, geometry, () =>
    geometry.map((entry) => commandsBlobToPath(library, entry.commandsBlob, entry.windingRule)),
  )
}

function cachesByNodeId(caches: PathCaches): PathCache[] {
  // Invalidation and clearing both go through this list. A cache that is added to `PathCaches` but
  // not here would keep its paths in library memory.
  return [
    caches.vectorPathCache,
    caches.vectorStrokePathCache,
    caches.fillGeometryCache,
    caches.strokeGeometryCache,
  ]
}

export function invalidateVectorPath(caches: PathCaches, nodeId: NodeId): void {
  for (const cache of cachesByNodeId(caches)) evict(cache, nodeId)
}

export function clearPathCaches(caches: PathCaches): void {
  for (const cache of cachesByNodeId(caches)) evictAll(cache)
}
