/*
 * Answers the requests sent to a FIG worker: it parses an archive into a graph snapshot, or fills
 * in one page of a graph that an earlier parse left behind. The handler's closure holds that
 * graph, so a population request depends on a preceding "first-page" parse through the same
 * handler. Parsing posts its own reply because it chooses a transfer list, whereas population
 * returns its reply to the dispatcher. Failures in either path are caught in one place and become
 * an error reply of the matching kind.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import { buildPopulationDelta, type PopulationDelta, startChangeRecorder } from './change-recorder'
import { buildGraphSnapshot, type GraphSnapshot, snapshotTransferList } from './graph-snapshot'
import { type FigParseOptions, importFigDocument } from './import-document'
import { getLazyFigImportContext } from './lazy-context'
import { populateLazyFigPages } from './populate-lazy-pages'
import { readFigArchive } from './read-archive'

export type FigParseRequest = ArrayBuffer | { buffer: ArrayBuffer; options?: FigParseOptions }

export interface PopulationRequest {
  type: unknown
  pageId: NodeId
  /** The response echoes this id and `baseRevision` unchanged. */
  requestId?: unknown
  baseRevision?: unknown
}

export type FigParseReply = { graph: GraphSnapshot } | { error: string }

export type PopulationReply =
  | {
      type: 'population-result'
      requestId: unknown
      baseRevision: unknown
      populated: boolean
      delta: PopulationDelta
    }
  | { type: 'population-error'; error: string }

export type FigWorkerRequest = FigParseRequest | PopulationRequest
type FigWorkerReply = FigParseReply | PopulationReply

/**
 * Only the presence of `type` decides, not its value. The null check is needed because `typeof
 * null` is "object" and `in` throws on null; the error path calls this function again, so it must
 * not throw itself.
 */
export function isPopulationRequest(request: FigWorkerRequest): request is PopulationRequest {
  return typeof request === 'object' && request !== null && 'type' in request
}

/** Posts exactly one response for each request. After a "first-page" parse it keeps the graph. */
export function createFigRequestHandler(
  post: (reply: FigWorkerReply, transfer: ArrayBuffer[]) => void,
): (request: FigWorkerRequest) => void {
  let retainedGraph: SceneGraph | null = null

  function parse(request: FigParseRequest): void {
    const { buffer, options } = request instanceof ArrayBuffer ? { buffer: request } : request
    const archive = readFigArchive(buffer)
    const images = new Map(archive.images)
    const graph = importFigDocument(archive.nodeChanges, archive.blobs, images, options)
    graph.figKiwiVersion = archive.figKiwiVersion
    graph.figSchemaDeflated = archive.figSchemaDeflated
    // Assigned after the archive and the document have been read, so a failure in those steps
    // keeps the earlier graph. A successful parse without "first-page" drops it.
    retainedGraph = options?.populate === 'first-page' ? graph : null
    const snapshot = buildGraphSnapshot(graph)
    // A retained graph still needs its buffers.
    post({ graph: snapshot }, retainedGraph ? [] : snapshotTransferList(snapshot))
  }

  return (request) => {
    try {
      // `post` runs inside the `try`, so a reply that fails to post is answered with an error as
      // well.
      if (isPopulationRequest(request)) post(populate(retainedGraph, request), [])
      else parse(request)
    } catch (failure) {
      const error = failure instanceof Error ? failure.message : String(failure)
      post(isPopulationRequest(request) ? { type: 'population-error', error } : { error }, [])
    }
  }
}

function populate(
  graph: SceneGraph | null,
  { pageId, requestId, baseRevision }: PopulationRequest,
): PopulationReply {
  if (!graph) throw new Error('FIG parse worker has no retained graph')
  const context = getLazyFigImportContext(graph)
  if (!context) throw new Error('FIG population worker has no lazy import context')
  // The recorder has to be running before the pages are populated, because the delta is built from
  // what it observed.
  const recorder = startChangeRecorder(graph)
  try {
    const populated = populateLazyFigPages(graph, [pageId])
    const delta = buildPopulationDelta(graph, recorder, context.populatedRootIds)
    return { type: 'population-result', requestId, baseRevision, populated, delta }
  } finally {
    // Stops the recorder on failure too, since the graph outlives this request and may be
    // populated again.
    recorder.stop()
  }
}
