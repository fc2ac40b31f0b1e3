import type { LayerDocument, LayerDocumentBody, LayerNode } from '../../../contract/layer-document'
import { valuesEqual } from '../../../engine/document/records/plain-data'
import { saveLayerDocument } from '../../../renderer/layer-host/layer-documents'
import { findLayerNode, type LayerDocumentAdapter, toMetadata } from '../../document/adapter'
import { isSeparating } from '../gates'
import type { Island } from '../island'
import { describeError } from '../notice'
import { buildSaveBody } from './build-save-body'
import { CONFLICT, isConflictError, sameNodes } from './conflict'
import { refreshBackgrounds } from './load-backgrounds'
import { withRenamedProject } from './rename-project'
import { clearUnconfirmedChanges, sendChange } from './send-change'

export type BuildBody = (island: Island) => LayerDocumentBody

/** The metadata that the island itself changes. */
const LOCAL_FIELDS = ['color_check', 'needs_review', 'text_fit'] as const

/** Whether the save button is enabled. */
export function canSaveNow(island: Island): boolean {
  const { saveState, isReloading } = island.store.getState()
  return (saveState === 'dirty' || saveState === 'error') && !isSeparating(island) && !isReloading
}

/**
 * Saves unsaved edits, or joins the running save. Resolves with whether that succeeded, which
 * says nothing of edits made meanwhile: see `ensureSaved`. Never rejects.
 */
export function saveIfDirty(
  island: Island,
  buildBody: BuildBody = buildSaveBody,
): Promise<boolean> {
  if (island.runningSave !== null) return island.runningSave
  if (!canSaveNow(island)) return Promise.resolve(island.store.getState().saveState === 'saved')
  island.runningSave = save(island, buildBody).finally(() => {
    island.runningSave = null
  })
  return island.runningSave
}

export function saveNow(island: Island): void {
  void saveIfDirty(island)
}

async function save(island: Island, buildBody: BuildBody): Promise<boolean> {
  const { store } = island
  const editMark = store.getState().editCounter
  // An earlier error stays: removing the alert bar would shift the screen at every retry.
  store.setState({ saveState: 'saving' })
  try {
    const { nodes } = buildBody(island)
    const document = await sendChange(island, (base) => sendNodes(island, nodes, base))
    const { adapter, editCounter } = store.getState()
    mergeMetadata(adapter, nodes, document.document.nodes)
    store.setState({
      currentDocument: withRenamedProject(island, document),
      savedBody: structuredClone(document.document),
      saveState: editCounter === editMark ? 'saved' : 'dirty',
      saveErrorText: '',
    })
    refreshBackgrounds(island)
    return true
  } catch (error) {
    store.setState(
      isConflictError(error)
        ? CONFLICT
        : { saveState: 'error', saveErrorText: describeError(error) },
    )
    return false
  }
}

async function sendNodes(
  island: Island,
  layers: LayerNode[],
  base: LayerDocument,
): Promise<LayerDocument> {
  // `base` may hold a bitmap that we applied, which an older background record would revert.
  const background = findLayerNode(base.document, base.document.background.node_id)
  const nodes = layers.map((node) => (node.id === background?.id ? background : node))
  const sent = { ...base, document: { ...base.document, nodes } }
  try {
    const { document } = await saveLayerDocument(base.id, base.revision, sent.document)
    clearUnconfirmedChanges(island)
    return document
  } catch (error) {
    const isRecorded = island.unconfirmedSaves.some(
      ({ source_asset_id, document }) =>
        source_asset_id === sent.source_asset_id && sameNodes(document.nodes, nodes),
    )
    if (!isConflictError(error) && !isRecorded) island.unconfirmedSaves.push(sent)
    throw error
  }
}

/** Takes the service's records, but keeps what changed locally while the save was in flight. */
function mergeMetadata(
  { metadataByNodeId }: LayerDocumentAdapter,
  sent: LayerNode[],
  received: LayerNode[],
): void {
  const sentById = new Map(sent.map((node) => [node.id, node]))
  for (const node of received) {
    const record = toMetadata(node)
    const local = metadataByNodeId.get(node.id)
    const sentNode = sentById.get(node.id)
    for (const field of LOCAL_FIELDS) {
      if (local && sentNode && !valuesEqual(local[field], sentNode[field])) {
        Object.assign(record, { [field]: local[field] })
      }
    }
    metadataByNodeId.set(node.id, record)
  }
}
