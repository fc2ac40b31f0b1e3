import type { LayerDocumentBody, LayerExport } from '../../contract/layer-editor'
import { Refusal } from '../http/refusal'
import { newId } from '../records/new-id'
import { isSeparating, type LayerDocumentRecord } from './layer-document'
import type { LayerStore } from './layer-store'
import { withBackground } from './new-body'
import { assetPath } from './present-document'
import { pictureOfDataUrl } from './read-picture'

type Fields = Record<string, unknown>

export function saveBody(
  store: LayerStore,
  record: LayerDocumentRecord,
  fields: Fields,
): LayerDocumentRecord {
  refuseOutdated(record, fields)
  return nextRevision(store, record, { body: readBody(fields.document, record.body) })
}

/** Takes the repainted background in place of the one that the separation made. */
export function repairBackground(
  store: LayerStore,
  record: LayerDocumentRecord,
  fields: Fields,
): LayerDocumentRecord {
  refuseOutdated(record, fields)
  if (!record.cleanBackground) throw new Refusal(400, 'NOT_SEPARATED', '请先分离图层。')
  const cleanBackground = addPicture(store, record, fields.data_url)
  return nextRevision(store, record, {
    cleanBackground,
    body: withBackground(record.body, cleanBackground.assetId),
  })
}

/** Takes the repainted picture as the source of all later work. */
export function replaceSource(
  store: LayerStore,
  record: LayerDocumentRecord,
  fields: Fields,
): LayerDocumentRecord {
  refuseOutdated(record, fields)
  const source = addPicture(store, record, fields.data_url)
  return nextRevision(store, record, {
    source,
    sourceIsEdited: true,
    // Until the first separation the source itself lies behind the layers.
    body: record.cleanBackground ? record.body : withBackground(record.body, source.assetId),
  })
}

export function addExport(
  store: LayerStore,
  record: LayerDocumentRecord,
  fields: Fields,
): { record: LayerDocumentRecord; added: LayerExport } {
  const { format } = fields
  if (format !== 'png' && format !== 'jpg') {
    throw new Refusal(400, 'FORMAT_INVALID', '不支持这种导出格式。')
  }
  const id = newId('layer-export')
  const picture = pictureOfDataUrl(fields.data_url)
  const name = `orvanta-layer-${id}.${format}`
  const { assetId } = store.files.add({ ownerId: record.ownerId, name, ...picture })
  const added: LayerExport = {
    id,
    format,
    download_url: `${assetPath(assetId)}?download=1`,
    document_revision: record.revision,
  }
  return { record: store.keep({ ...record, exports: [...record.exports, added] }), added }
}

function refuseOutdated(record: LayerDocumentRecord, { base_revision }: Fields): void {
  // A separation replaces the layers when it ends, so nothing may change under it.
  if (base_revision === record.revision && !isSeparating(record)) return
  throw new Refusal(409, 'CONFLICT', '文档已在其他窗口更新，请刷新后继续。')
}

export function nextRevision(
  store: LayerStore,
  record: LayerDocumentRecord,
  changes: Partial<LayerDocumentRecord>,
): LayerDocumentRecord {
  const revision = record.revision + 1
  const body = { ...(changes.body ?? record.body), revision }
  return store.keep({ ...record, ...changes, revision, body })
}

function addPicture(store: LayerStore, { ownerId, body }: LayerDocumentRecord, dataUrl: unknown) {
  const picture = pictureOfDataUrl(dataUrl, body.canvas)
  return store.files.add({ ownerId, name: 'layer-picture', ...picture })
}

function readBody(value: unknown, current: LayerDocumentBody): LayerDocumentBody {
  const body = value as LayerDocumentBody | undefined
  const nodes = Array.isArray(body?.nodes) ? body.nodes : []
  const ids = new Set(nodes.map((node) => node?.id))
  const isWhole =
    ids.size === nodes.length &&
    nodes.every((node) => typeof node?.id === 'string' && typeof node.type === 'string') &&
    nodes.every((node) => !node.parent_id || ids.has(node.parent_id)) &&
    ids.has(current.background.node_id)
  if (!body || !isWhole) throw new Refusal(400, 'DOCUMENT_INVALID', '图层文档内容不完整。')
  // The fixed structure is the service's own.
  const { canvas, groups, background } = current
  return { ...body, canvas, groups, background }
}
