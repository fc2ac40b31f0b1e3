import type { LayerDocument } from '../../contract/layer-editor'
import { jsonBody } from '../http/read-body'
import { notFound } from '../http/refusal'
import type { Route, ServiceAnswer, ServiceRequest } from '../http/route'
import { addExport, repairBackground, replaceSource, saveBody } from './change-document'
import { openPicture } from './create-document'
import type { LayerDocumentRecord } from './layer-document'
import { type LayerOptions, type LayerStore, openLayerStore } from './layer-store'
import { presentDocument } from './present-document'
import {
  moveOnInTime,
  retrySeparation,
  setStatus,
  startSeparation,
  stepSeparation,
} from './separation'

export interface LayerService {
  routes: Route[]
  /** Moves the document's separation on by one step: queued, running, done. */
  stepSeparation(documentId: string): Promise<LayerDocument>
  /** Lets the document's separation fail. */
  failSeparation(documentId: string, status?: 'failed' | 'partial_failed'): LayerDocument
  /** Nothing when the run is no separation. */
  cancelSeparation(runId: string): { document: LayerDocument } | undefined
}

const DOCUMENT = '/api/v2/layer-documents/:id'

export function layerRoutes(options: LayerOptions): LayerService {
  const store = openLayerStore(options)
  const present = (record: LayerDocumentRecord) =>
    presentDocument(record, record.projectId ? store.projects.get(record.projectId) : undefined)

  return {
    routes: [
      {
        method: 'POST',
        pattern: '/api/v2/layer-documents',
        handle: async (request) =>
          answer(await openPicture(store, request.userId, jsonBody(request).source)),
      },
      {
        method: 'GET',
        pattern: DOCUMENT,
        handle: async (request) => answer(await moveOnInTime(store, own(request))),
      },
      changing('PATCH', DOCUMENT, saveBody),
      changing('POST', `${DOCUMENT}/separation`, startSeparation),
      changing('POST', `${DOCUMENT}/background-repairs`, repairBackground),
      {
        method: 'POST',
        pattern: `${DOCUMENT}/source-applications`,
        handle(request) {
          const record = replaceSource(store, own(request), jsonBody(request))
          const application = { id: record.source.assetId, is_current: true }
          return { data: { document: present(record), application } }
        },
      },
      {
        method: 'POST',
        pattern: `${DOCUMENT}/exports`,
        handle(request) {
          const { record, added } = addExport(store, own(request), jsonBody(request))
          return { data: { document: present(record), export: added } }
        },
      },
      {
        method: 'POST',
        pattern: '/api/v2/layer-separations/:id/retry',
        handle({ params, userId }) {
          const record = store.all().find(({ separation }) => separation?.id === params.id)
          if (record?.ownerId !== userId) throw notFound('这次图层分离')
          return answer(retrySeparation(store, record))
        },
      },
      {
        method: 'GET',
        pattern: '/api/v2/layer-assets/:id/content',
        handle: (request) => answerFile(store, request),
      },
    ],
    stepSeparation: async (id) => present(await stepSeparation(store, store.get(id))),
    failSeparation: (id, status = 'failed') => present(setStatus(store, store.get(id), status)),
    cancelSeparation(runId) {
      const record = store.all().find(({ separation }) => separation?.run_id === runId)
      return record && { document: present(setStatus(store, record, 'canceled')) }
    },
  }

  function answer(record: LayerDocumentRecord): ServiceAnswer {
    return { data: { document: present(record) } }
  }

  function own({ params, userId }: ServiceRequest): LayerDocumentRecord {
    const record = store.get(params.id!)
    if (record.ownerId !== userId) throw notFound('这个图层文档')
    return record
  }

  function changing(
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
      handle: (request) => answer(change(store, own(request), jsonBody(request))),
    }
  }
}

async function answerFile(
  { files, findPicture }: LayerStore,
  { params, query, userId }: ServiceRequest,
): Promise<ServiceAnswer> {
  const id = params.id!
  const file = files.find(id)
  // Pictures that the user adds in the editor are ordinary uploads.
  const isOwn = file?.ownerId === userId
  const picture = isOwn
    ? { ...file, bytes: files.read(id) }
    : await findPicture(userId, 'asset', id)
  if (!picture) throw notFound('这张图片')
  const disposition = query.get('download')
    ? `attachment; filename="${encodeURIComponent(picture.name ?? id)}"`
    : 'inline'
  return {
    headers: {
      'Content-Type': picture.mimeType,
      'Content-Length': String(picture.bytes.length),
      'Content-Disposition': disposition,
      'X-Content-Type-Options': 'nosniff',
      // An uploaded picture may carry scripts.
      'Content-Security-Policy': 'sandbox',
      'Cache-Control': 'private, max-age=86400',
    },
    body: picture.bytes,
  }
}
