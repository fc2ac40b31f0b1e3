/*
 * Builds the paths and bodies of the calls that read and change layer documents, separations,
 * exports, fonts and project names, and hands them to `layerApiRequest`, which goes through the
 * installed host or else the web API. POSTs pass through `post`, which puts a key in the
 * `Idempotency-Key` header. A default key is made anew on each call, so a caller that sends a
 * change again has to pass the first key itself. Saves, background repairs and source applications
 * also carry the revision they started from as `base_revision`.
 */
import type {
  FontManifest,
  LayerDocument,
  LayerDocumentBody,
  LayerExport,
} from '../../../contract/layer-editor'
import { layerApiRequest, layerIdempotencyKey } from './layer-api-request'
import type { LayerDocumentSource } from './layer-host'

/**
 * Shared by the calls that return a document; an export or a source application adds its own field
 * by intersection.
 */
export interface LayerDocumentAnswer {
  document: LayerDocument
}

export function getLayerDocument(documentId: string): Promise<LayerDocumentAnswer> {
  return layerApiRequest(documentPath(documentId))
}

/** The picture's document, made when the picture is opened for the first time. */
export function createLayerDocument(
  source: LayerDocumentSource,
  key = layerIdempotencyKey('create'),
): Promise<LayerDocumentAnswer> {
  return post('/api/v2/layer-documents', { source }, key)
}

/** Fails with status 409 when the document has changed elsewhere since `baseRevision`. */
export function saveLayerDocument(
  documentId: string,
  baseRevision: number,
  document: LayerDocumentBody,
  key = layerIdempotencyKey('save'),
): Promise<LayerDocumentAnswer> {
  // Sets the key header itself, because `post` is fixed to the POST method.
  return layerApiRequest(documentPath(documentId), {
    method: 'PATCH',
    headers: { 'Idempotency-Key': key },
    body: { base_revision: baseRevision, document },
  })
}

export function renameProject(
  projectId: string,
  name: string,
): Promise<{ project: { name: string } }> {
  const path = `/api/projects/${encodeURIComponent(projectId)}`
  // Carries neither an idempotency key nor a base revision, unlike a document save.
  return layerApiRequest(path, { method: 'PATCH', body: { name } })
}

/** Splits the picture into its background, texts and other layers. */
export function startLayerSeparation(
  documentId: string,
  key = layerIdempotencyKey('separate'),
): Promise<LayerDocumentAnswer> {
  // The empty object is sent as `{}` on the web path; an undefined body would become null there.
  return post(`${documentPath(documentId)}/separation`, {}, key)
}

/**
 * Takes the id of the separation, not of its document, yet answers with the document.
 */
export function retryLayerSeparation(
  separationId: string,
  key = layerIdempotencyKey('retry'),
): Promise<LayerDocumentAnswer> {
  return post(`/api/v2/layer-separations/${encodeURIComponent(separationId)}/retry`, {}, key)
}

export function cancelJob(jobId: string, key = layerIdempotencyKey('cancel')): Promise<unknown> {
  return post(`/api/v2/jobs/${encodeURIComponent(jobId)}/cancel`, {}, key)
}

/**
 * The format is part of the default key, so a PNG export gets `layer-editor:export-png:` followed
 * by a random UUID.
 */
export function createLayerExport(
  documentId: string,
  format: 'png' | 'jpg',
  dataUrl: string,
  key = layerIdempotencyKey(`export-${format}`),
): Promise<LayerDocumentAnswer & { export: LayerExport }> {
  return post(`${documentPath(documentId)}/exports`, { format, data_url: dataUrl }, key)
}

/** Replaces the background that a separation made by a repainted one. */
export function submitBackgroundRepair(
  documentId: string,
  baseRevision: number,
  dataUrl: string,
  key = layerIdempotencyKey('background-repair'),
): Promise<LayerDocumentAnswer> {
  const body = { base_revision: baseRevision, data_url: dataUrl }
  return post(`${documentPath(documentId)}/background-repairs`, body, key)
}

/** Replaces the picture that all layers came from by a repainted one. */
export function applyLayerSourceBitmap(
  documentId: string,
  baseRevision: number,
  dataUrl: string,
  key = layerIdempotencyKey('source-application'),
): Promise<LayerDocumentAnswer & { application: { is_current: boolean } }> {
  // The scope is fixed here, so callers choose only the revision and the picture.
  const body = {
    base_revision: baseRevision,
    data_url: dataUrl,
    application_scope: 'working_source_bitmap',
  }
  return post(`${documentPath(documentId)}/source-applications`, body, key)
}

export function getLayerFontManifest(): Promise<FontManifest> {
  return layerApiRequest('/api/v2/layer-fonts/manifest')
}

/**
 * Encoding keeps an id within one path segment: `a/b` becomes `a%2Fb`.
 */
function documentPath(documentId: string): string {
  return `/api/v2/layer-documents/${encodeURIComponent(documentId)}`
}

/**
 * The key has no default here, so a new POST helper can't leave it out unnoticed.
 */
function post<Answer>(path: string, body: unknown, key: string): Promise<Answer> {
  return layerApiRequest(path, { method: 'POST', headers: { 'Idempotency-Key': key }, body })
}
