/*
 * Builds the routes of the layer service, along with functions that drive separations directly.
 * Most routes load a document, check its owner, apply a change from another module and answer with
 * the presented record. Routes and functions share one store, opened when the service is created.
 * The functions take no user and check no owner, so that is left to their callers.
 */
import type { LayerDocument } from '../../contract/layer-document'
import { notFound } from '../http/http-error'
import { jsonBody } from '../http/read-body'
import type { Route, ServiceRequest, ServiceResponse } from '../http/route'
import { addExport, repairBackground, replaceSource, saveBody } from './change-document'
import { findOrCreateDocument } from './create-document'
import type { LayerDocumentRecord } from './layer-document'
import { type LayerServiceDeps, type LayerStore, openLayerStore } from './layer-store'
import { presentDocument } from './present-document'
import { type LayerDocumentSeed, seedDocument } from './seed-document'
import {
  advanceIfDue,
  retrySeparation,
  setStatus,
  startSeparation,
  stepSeparation,
} from './separation'
import type { SeparationFlaws } from './separation-flaws'

export interface LayerService {
  routes: Route[]
  seedDocument(
    owner: { ownerId: string; projectId: string },
    seed: LayerDocumentSeed,
  ): Promise<LayerDocument>
  /** Advances the document's separation by one step: queued, running, succeeded. */
  stepSeparation(documentId: string): Promise<LayerDocument>
  /** Fails the document's separation, without a result. */
  failSeparation(documentId: string, status?: 'failed' | 'partial_failed'): LayerDocument
  spoilNextSeparation(flaws: SeparationFlaws): void
  /** The next source application is carried out, but its receipt says `is_current: false`. */
  expireNextSourceApplication(): void
  /** Returns undefined if the run is not a separation. */
  cancelSeparation(runId: string): { document: LayerDocument } | undefined
}

const DOCUMENT = '/api/v2/layer-documents/:id'

export function createLayerService(options: LayerServiceDeps): LayerService {
  const store = openLayerStore(options)
  // The project is looked up for each response, so a change to it shows without touching the
  // document.
  const present = (record: LayerDocumentRecord) =>
    presentDocument(record, record.projectId ? store.projects.get(record.projectId) : undefined)
  // Applies to one source application, after which it returns to true.
  let isNextApplicationCurrent = true

  return {
    expireNextSourceApplication() {
      isNextApplicationCurrent = false
    },
    routes: [
      {
        method: 'POST',
        pattern: '/api/v2/layer-documents',
        handle: async (request) =>
          documentResponse(
            await findOrCreateDocument(store, request.userId, jsonBody(request).source),
          ),
      },
      {
        method: 'GET',
        pattern: DOCUMENT,
        // This is more than a read: after the owner check the record goes through `advanceIfDue`,
        // and the record that returns is the one shown.
        handle: async (request) =>
          documentResponse(await advanceIfDue(store, ownDocument(request))),
      },
      mutationRoute('PATCH', DOCUMENT, saveBody),
      mutationRoute('POST', `${DOCUMENT}/separation`, startSeparation),
      mutationRoute('POST', `${DOCUMENT}/background-repairs`, repairBackground),
      {
        method: 'POST',
        pattern: `${DOCUMENT}/source-applications`,
        handle(request) {
          // If this throws, the flag below keeps its value for the next application that succeeds.
          const record = replaceSource(store, ownDocument(request), jsonBody(request))
          const application = { id: record.source.assetId, is_current: isNextApplicationCurrent }
          isNextApplicationCurrent = true
          return { data: { document: present(record), application } }
        },
      },
      {
        method: 'POST',
        pattern: `${DOCUMENT}/exports`,
        // Cannot use `mutationRoute`, because the response also contains the new export.
        handle(request) {
          const { record, added } = addExport(store, ownDocument(request), jsonBody(request))
          return { data: { document: present(record), export: added } }
        },
      },
      {
        method: 'POST',
        pattern: '/api/v2/layer-separations/:id/retry',
        handle({ params, userId }) {
          // The id here is that of a separation, not of a document. A record holds one separation
          // at a time, so the id of a replaced one finds nothing.
          const record = store.all().find(({ separation }) => separation?.id === params.id)
          // An unknown id and another user's separation get the same answer, which does not reveal
          // that the latter exists.
          if (record?.ownerId !== userId) throw notFound('这次图层分离')
          return documentResponse(retrySeparation(store, record))
        },
      },
      {
        method: 'GET',
        pattern: '/api/v2/layer-assets/:id/content',
        handle: (request) => fileResponse(store, request),
      },
    ],
    seedDocument: async (owner, seed) => present(await seedDocument(store, owner, seed)),
    stepSeparation: async (id) => present(await stepSeparation(store, store.get(id))),
    failSeparation: (id, status = 'failed') => present(setStatus(store, store.get(id), status)),
    spoilNextSeparation(flaws) {
      // Kept in the store, where the separation code can reach it.
      store.nextFlaws = flaws
    },
    cancelSeparation(runId) {
      // Matches `run_id`, whereas the retry route matches the separation's `id`. No match returns
      // undefined, so the caller can try other kinds of runs.
      const record = store.all().find(({ separation }) => separation?.run_id === runId)
      return record && { document: present(setStatus(store, record, 'canceled')) }
    },
  }

  function documentResponse(record: LayerDocumentRecord): ServiceResponse {
    return { data: { document: present(record) } }
  }

  // Answers not found rather than forbidden for another user's document, so its existence stays
  // hidden.
  function ownDocument({ params, userId }: ServiceRequest): LayerDocumentRecord {
    const record = store.get(params.id!)
    if (record.ownerId !== userId) throw notFound('这个图层文档')
    return record
  }

  // Builds a route for changes that return the stored record and need nothing else in the
  // response.
  function mutationRoute(
    method: 'POST' | 'PATCH',
    pattern: string,
    change: (
      store: LayerStore,
      record: LayerDocumentRecord,
      fields: Record<string, unknown>,
    ) => LayerDocumentRecord,
  ): Route {
    return {
      method,
      pattern,
      // The arguments are evaluated in order, so ownership is checked before the body is parsed.
      handle: (request) => documentResponse(change(store, ownDocument(request), jsonBody(request))),
    }
  }
}

async function fileResponse(
  { files, findSourceImage }: LayerStore,
  { params, query, userId }: ServiceRequest,
): Promise<ServiceResponse> {
  const id = params.id!
  const file = files.find(id)
  // Images added in the editor are ordinary uploaded assets.
  const isOwn = file?.ownerId === userId
  // Another user's layer file is treated like an unknown id: the lookup then covers just the
  // assets of the requesting user.
  const image = isOwn
    ? { ...file, bytes: files.read(id) }
    : await findSourceImage(userId, 'asset', id)
  if (!image) throw notFound('这张图片')
  // Any non-empty value asks for a download. Encoding keeps quotes and non-ASCII characters out of
  // the header: `柿.png` becomes `%E6%9F%BF.png`.
  const disposition = query.get('download')
    ? `attachment; filename="${encodeURIComponent(image.name ?? id)}"`
    : 'inline'
  // Caching is private because access depends on the user. Layer files do not change under their
  // id, so a copy kept for a day stays correct.
  return {
    headers: {
      'Content-Type': image.mimeType,
      'Content-Length': String(image.bytes.length),
      'Content-Disposition': disposition,
      'X-Content-Type-Options': 'nosniff',
      // An uploaded SVG may contain scripts.
      'Content-Security-Policy': 'sandbox',
      'Cache-Control': 'private, max-age=86400',
    },
    body: image.bytes,
  }
}
