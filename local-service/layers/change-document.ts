/*
 * Applies client changes to a stored layer document. Edits to the body, background or source first
 * check the client's revision, then store new images, and finally go through `nextRevision`, which
 * saves the record under a higher revision. Exports skip the check and keep the revision, because
 * they leave the layers untouched.
 */
import type { LayerDocumentBody, LayerExportRecord } from '../../contract/layer-document'
import { HttpError } from '../http/http-error'
import { newId } from '../records/new-id'
import { withBackground } from './document-body'
import { isSeparating, type LayerDocumentRecord } from './layer-document'
import type { LayerStore } from './layer-store'
import { assetPath } from './present-document'
import { decodeImageDataUrl } from './read-image'

type Fields = Record<string, unknown>

export function saveBody(
  store: LayerStore,
  record: LayerDocumentRecord,
  fields: Fields,
): LayerDocumentRecord {
  assertCurrentRevision(record, fields)
  return nextRevision(store, record, { body: readBody(fields.document, record.body) })
}

/** Replaces the separated background with the repainted one. */
export function repairBackground(
  store: LayerStore,
  record: LayerDocumentRecord,
  fields: Fields,
): LayerDocumentRecord {
  assertCurrentRevision(record, fields)
  if (!record.cleanBackground) throw new HttpError(400, 'NOT_SEPARATED', '请先分离图层。')
  // `addImage` stores a file at once, so the checks above must come first; a rejected request then
  // leaves no file behind.
  const cleanBackground = addImage(store, record, fields.data_url)
  return nextRevision(store, record, {
    cleanBackground,
    body: withBackground(record.body, cleanBackground.assetId),
  })
}

/** Replaces the source image with the repainted one. */
export function replaceSource(
  store: LayerStore,
  record: LayerDocumentRecord,
  fields: Fields,
): LayerDocumentRecord {
  assertCurrentRevision(record, fields)
  const source = addImage(store, record, fields.data_url)
  return nextRevision(store, record, {
    source,
    sourceIsEdited: true,
    // Until the first separation, the source image is also the background.
    body: record.cleanBackground ? record.body : withBackground(record.body, source.assetId),
  })
}

/**
 * Takes no `base_revision`: the export notes the stored revision instead of raising it, so open
 * editors can go on saving.
 */
export function addExport(
  store: LayerStore,
  record: LayerDocumentRecord,
  fields: Fields,
): { record: LayerDocumentRecord; added: LayerExportRecord } {
  const { format } = fields
  if (format !== 'png' && format !== 'jpg') {
    throw new HttpError(400, 'FORMAT_INVALID', '不支持这种导出格式。')
  }
  // Created before the file is stored, because the download name contains it.
  const id = newId('layer-export')
  const image = decodeImageDataUrl(fields.data_url)
  const name = `orvanta-layer-${id}.${format}`
  const { assetId } = store.files.add({ ownerId: record.ownerId, name, ...image })
  const added: LayerExportRecord = {
    id,
    format,
    download_url: `${assetPath(assetId)}?download=1`,
    document_revision: record.revision,
  }
  return { record: store.save({ ...record, exports: [...record.exports, added] }), added }
}

/**
 * The comparison is strict, so a missing `base_revision` or one sent as a string is a conflict
 * too.
 */
function assertCurrentRevision(record: LayerDocumentRecord, { base_revision }: Fields): void {
  // A separation replaces the layers when it finishes, so edits are rejected while it runs.
  if (base_revision === record.revision && !isSeparating(record)) return
  throw new HttpError(409, 'CONFLICT', '文档已在其他窗口更新，请刷新后继续。')
}

export function nextRevision(
  store: LayerStore,
  record: LayerDocumentRecord,
  changes: Partial<LayerDocumentRecord>,
): LayerDocumentRecord {
  // Record and body carry the same number. From revision 4 both become 5, whatever revision the
  // client's body contained. Callers that apply client edits must check the base revision
  // beforehand.
  const revision = record.revision + 1
  const body = { ...(changes.body ?? record.body), revision }
  return store.save({ ...record, ...changes, revision, body })
}

function addImage(store: LayerStore, { ownerId, body }: LayerDocumentRecord, dataUrl: unknown) {
  const image = decodeImageDataUrl(dataUrl, body.canvas)
  return store.files.add({ ownerId, name: 'layer-image', ...image })
}

function readBody(value: unknown, current: LayerDocumentBody): LayerDocumentBody {
  const body = value as LayerDocumentBody | undefined
  // A missing or malformed list counts as empty and is then rejected, since the background node is
  // not in it.
  const nodes = Array.isArray(body?.nodes) ? body.nodes : []
  // Duplicate ids collapse in the set: two nodes with the same id give size 1 against length 2,
  // and the body is refused. Parents must exist among the nodes, but their order is not checked.
  const ids = new Set(nodes.map((node) => node?.id))
  const isComplete =
    ids.size === nodes.length &&
    nodes.every((node) => typeof node?.id === 'string' && typeof node.type === 'string') &&
    nodes.every((node) => !node.parent_id || ids.has(node.parent_id)) &&
    ids.has(current.background.node_id)
  if (!body || !isComplete) throw new HttpError(400, 'DOCUMENT_INVALID', '图层文档内容不完整。')
  // Clients cannot change the canvas, the groups or the background node.
  const { canvas, groups, background } = current
  return { ...body, canvas, groups, background }
}
