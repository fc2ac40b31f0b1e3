/*
 * Wraps the layer service's endpoints for documents, separation, export, repair and fonts in typed
 * calls. Requests go through `layerApiRequest`, which picks the installed host or the web client,
 * and replies pass `parseResponse` with a valibot schema before a caller sees them. Saving and
 * everything sent by `post` carry an idempotency key that the caller may supply. Saving,
 * background repair and source replacement also send the revision the caller started from.
 */
import * as v from 'valibot'
import type { FontManifest } from '../../contract/font-manifest'
import { FontManifestSchema } from '../../contract/font-manifest'
import type { LayerDocumentBody, LayerExportRecord } from '../../contract/layer-document'
import {
  LayerDocumentSchema,
  LayerExportRecordSchema,
  layerNodeToSend,
} from '../../contract/layer-document'
import { maybe, maybeBoolean } from '../../contract/tolerant-schema'
import { parseResponse } from '../api/client/parse-response'
import { layerApiRequest, layerIdempotencyKey } from './layer-api-request'
import type { LayerDocumentSource } from './layer-host'

const DocumentResponseSchema = v.object({ document: LayerDocumentSchema })
export type LayerDocumentResponse = v.InferOutput<typeof DocumentResponseSchema>

/** On creation the service may return just the document's id. */
export const CreatedLayerDocumentSchema = v.object({
  document: v.union([LayerDocumentSchema, v.object({ id: v.string() })]),
})
/**
 * Accepts a null or absent document, so that `getLayerDocument` can report it with its own message
 * instead of a schema error.
 */
const OptionalDocumentResponseSchema = v.object({ document: v.nullish(LayerDocumentSchema) })
const ExportResponseSchema = v.object({
  document: LayerDocumentSchema,
  export: LayerExportRecordSchema,
})
const ApplicationResponseSchema = v.object({
  document: LayerDocumentSchema,
  application: maybe(v.object({ is_current: maybeBoolean })),
})
const RenameResponseSchema = v.object({ project: v.object({ name: v.string() }) })

export async function getLayerDocument(documentId: string): Promise<LayerDocumentResponse> {
  const data = await layerApiRequest(documentPath(documentId))
  const { document } = parseResponse(OptionalDocumentResponseSchema, data)
  if (!document) throw new Error('图层文档不存在。')
  return { document }
}

/** Returns the image's document, creating it on first use. */
export function createLayerDocument(
  source: LayerDocumentSource,
  key = layerIdempotencyKey('create'),
) {
  // The default key is made anew on each call. To repeat an attempt without risking a second
  // effect, pass the key of the first attempt again; this holds for the other calls with a `key`
  // parameter too.
  return post(CreatedLayerDocumentSchema, '/api/v2/layer-documents', { source }, key)
}

/** Rejects with status 409 if the document has changed elsewhere since `baseRevision`. */
export async function saveLayerDocument(
  documentId: string,
  baseRevision: number,
  document: LayerDocumentBody,
  key = layerIdempotencyKey('save'),
): Promise<LayerDocumentResponse> {
  // Calls the API directly because `post` fixes the method to POST, so the key header has to be
  // set here. Each node passes through `layerNodeToSend`, while the document's other fields are
  // sent as they are.
  const data = await layerApiRequest(documentPath(documentId), {
    method: 'PATCH',
    headers: { 'Idempotency-Key': key },
    body: {
      base_revision: baseRevision,
      document: { ...document, nodes: document.nodes.map(layerNodeToSend) },
    },
  })
  return parseResponse(DocumentResponseSchema, data)
}

/**
 * Sends no idempotency key; repeating the call just sends the same name again.
 */
export async function renameProject(
  projectId: string,
  name: string,
): Promise<{ project: { name: string } }> {
  // Encoding keeps an id within its path segment: `a/b` becomes `a%2Fb`.
  const path = `/api/projects/${encodeURIComponent(projectId)}`
  return parseResponse(
    RenameResponseSchema,
    await layerApiRequest(path, { method: 'PATCH', body: { name } }),
  )
}

/** Starts splitting the image into its background, texts and other layers. */
export function startLayerSeparation(
  documentId: string,
  key = layerIdempotencyKey('separate'),
): Promise<LayerDocumentResponse> {
  return post(DocumentResponseSchema, `${documentPath(documentId)}/separation`, {}, key)
}

/**
 * Addresses the separation by its own id rather than the document's, yet resolves to the whole
 * document, just as starting a separation does.
 */
export function retryLayerSeparation(
  separationId: string,
  key = layerIdempotencyKey('retry'),
): Promise<LayerDocumentResponse> {
  return post(
    DocumentResponseSchema,
    `/api/v2/layer-separations/${encodeURIComponent(separationId)}/retry`,
    {},
    key,
  )
}

/**
 * `v.unknown()` accepts a reply of any shape, so callers can wait for the promise but should not
 * rely on its value.
 */
export function cancelJob(jobId: string, key = layerIdempotencyKey('cancel')): Promise<unknown> {
  return post(v.unknown(), `/api/v2/jobs/${encodeURIComponent(jobId)}/cancel`, {}, key)
}

/**
 * The format is part of the default key, for example `layer-editor:export-png:` followed by a
 * UUID. It is sent separately from the data URL and not compared with it here, so the caller must
 * keep the two in agreement.
 */
export function createLayerExport(
  documentId: string,
  format: 'png' | 'jpg',
  dataUrl: string,
  key = layerIdempotencyKey(`export-${format}`),
): Promise<LayerDocumentResponse & { export: LayerExportRecord }> {
  return post(
    ExportResponseSchema,
    `${documentPath(documentId)}/exports`,
    { format, data_url: dataUrl },
    key,
  )
}

/** Replaces the separated background with a retouched one. */
export function submitBackgroundRepair(
  documentId: string,
  baseRevision: number,
  dataUrl: string,
  key = layerIdempotencyKey('background-repair'),
): Promise<LayerDocumentResponse> {
  const body = { base_revision: baseRevision, data_url: dataUrl }
  return post(DocumentResponseSchema, `${documentPath(documentId)}/background-repairs`, body, key)
}

/** Replaces the source image with a retouched one. */
export function applyLayerSourceBitmap(
  documentId: string,
  baseRevision: number,
  dataUrl: string,
  key = layerIdempotencyKey('source-application'),
): Promise<v.InferOutput<typeof ApplicationResponseSchema>> {
  const body = {
    base_revision: baseRevision,
    data_url: dataUrl,
    application_scope: 'working_source_bitmap',
  }
  return post(
    ApplicationResponseSchema,
    `${documentPath(documentId)}/source-applications`,
    body,
    key,
  )
}

export async function getLayerFontManifest(): Promise<FontManifest> {
  return parseResponse(FontManifestSchema, await layerApiRequest('/api/v2/layer-fonts/manifest'))
}

/**
 * The base path of one document, to which callers append parts such as `/exports`. The id is
 * encoded here, so pass it raw: an already encoded `%2F` would become `%252F`.
 */
function documentPath(documentId: string): string {
  return `/api/v2/layer-documents/${encodeURIComponent(documentId)}`
}

/**
 * The resolved type is inferred from the schema argument, so a caller's type and its runtime check
 * cannot drift apart. If the request rejects, parsing is skipped and the error reaches the caller
 * unchanged.
 */
async function post<const Schema extends v.GenericSchema>(
  responseSchema: Schema,
  path: string,
  body: unknown,
  key: string,
): Promise<v.InferOutput<Schema>> {
  const headers = { 'Idempotency-Key': key }
  return parseResponse(
    responseSchema,
    await layerApiRequest(path, { method: 'POST', headers, body }),
  )
}
