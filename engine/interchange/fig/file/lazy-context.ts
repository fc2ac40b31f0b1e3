import type { SceneGraph } from '../../../document/graph/scene-graph'
import { pageOf } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { GuidText } from '../../kiwi/guid'
import type { Blobs } from '../../kiwi/node-change'
import type { ChangeMap } from '../import/change-maps'

// The editor imports this file up front, so it must not pull in the importer.

/** What a graph keeps of its import to fill the instances of further pages later. */
export interface LazyFigImportContext {
  changeMap: ChangeMap
  guidToNodeId: ReadonlyMap<GuidText, NodeId>
  blobs: Blobs
  populatedRootIds: Set<NodeId>
  /** Fills the pages that are not populated yet, on the main thread. */
  populateAll(): void
}

/** Fills a page of the graph in a worker. */
export interface PopulationClient {
  /** Whether the page changed; null when the client cannot serve the request. */
  populate(pageId: NodeId): Promise<boolean | null>
  terminate(): void
}

const contexts = new WeakMap<SceneGraph, LazyFigImportContext>()
const clients = new WeakMap<SceneGraph, PopulationClient>()

export function setLazyFigImportContext(graph: SceneGraph, context: LazyFigImportContext): void {
  contexts.set(graph, context)
}

export function getLazyFigImportContext(graph: SceneGraph): LazyFigImportContext | undefined {
  return contexts.get(graph)
}

/** Whether the instances on the node's page are yet to be filled. */
export function isOnUnpopulatedPage(graph: SceneGraph, id: NodeId): boolean {
  const context = contexts.get(graph)
  return context !== undefined && !context.populatedRootIds.has(pageOf(graph, id) ?? '')
}

/** Passing null removes the graph's client. */
export function setFigPopulationWorker(graph: SceneGraph, client: PopulationClient | null): void {
  if (client) clients.set(graph, client)
  else clients.delete(graph)
}

/** Always false in release builds, which populate pages without a worker. */
export function hasFigPopulationWorker(graph: SceneGraph): boolean {
  return import.meta.env.DEV && clients.has(graph) && contexts.has(graph)
}

export function getFigPopulationWorker(graph: SceneGraph): PopulationClient | null {
  return (hasFigPopulationWorker(graph) && clients.get(graph)) || null
}
