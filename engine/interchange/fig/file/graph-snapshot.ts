/*
 * Flattens a graph into arrays and plain values for posting between threads, together with the
 * lazy import context if the graph has one. `snapshotTransferList` then picks the buffers that can
 * be moved instead of copied. As the snapshot shares its byte arrays with the graph, a transfer
 * also detaches them from the graph on the sending side.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import { getLazyFigImportContext } from './lazy-context'

/** A graph as plain lists that can be posted. It refers to the graph's own records. */
export type GraphSnapshot = ReturnType<typeof buildGraphSnapshot>

export function buildGraphSnapshot(graph: SceneGraph) {
  const lazy = getLazyFigImportContext(graph)
  return {
    rootId: graph.rootId,
    nodes: [...graph.nodes],
    images: [...graph.images],
    variables: [...graph.variables],
    variableCollections: [...graph.variableCollections],
    activeMode: [...graph.activeMode],
    instanceIndex: listInstanceIndex(graph),
    figKiwiVersion: graph.figKiwiVersion,
    figSchemaDeflated: graph.figSchemaDeflated,
    documentColorSpace: graph.documentColorSpace,
    ...(lazy && {
      lazyFigImport: {
        changeMap: [...lazy.changeMap],
        guidToNodeId: [...lazy.guidToNodeId],
        blobs: lazy.blobs,
        populatedRootIds: [...lazy.populatedRootIds],
      },
    }),
  }
}

/**
 * Copies each set of instance ids into an array, so later changes of the index do not reach the
 * list.
 */
export function listInstanceIndex(graph: SceneGraph): [NodeId, NodeId[]][] {
  return Array.from(graph.instanceIndex, ([componentId, ids]) => [componentId, [...ids]])
}

/** The buffers to transfer: only those that a byte array of the snapshot spans completely. */
export function snapshotTransferList(snapshot: GraphSnapshot): ArrayBuffer[] {
  const byteArrays = [
    ...snapshot.images.map(([, bytes]) => bytes),
    ...(snapshot.lazyFigImport?.blobs ?? []),
    ...(snapshot.figSchemaDeflated ? [snapshot.figSchemaDeflated] : []),
  ]
  // A transfer moves a whole buffer. A view of 10 bytes on a buffer of 100 is left out, because
  // moving it would also detach the other 90.
  const buffers = byteArrays.flatMap(({ buffer, byteLength }) =>
    buffer instanceof ArrayBuffer && byteLength === buffer.byteLength ? [buffer] : [],
  )
  // Byte arrays may share a buffer, and `postMessage` throws when one is listed twice.
  return [...new Set(buffers)]
}
