import type { ColorCheckRecord, LayerDocument, LayerNode } from '../../contract/layer-document'
import { descendantsOf } from '../../engine/document/graph/traversal'
import type { NodeId } from '../../engine/document/records/node-id'
import type { LayerDocumentAdapter } from '../document/adapter'

const SUPPORTED_VERSION = 'roi-color-v1'

/** The layer's record, if its color awaits a verdict. Don't keep it: a save replaces records. */
export function pendingRecord(adapter: LayerDocumentAdapter, id: NodeId): LayerNode | undefined {
  const record = adapter.metadataByNodeId.get(id)
  return record?.color_check?.status === 'pending' ? record : undefined
}

/** Whether the check is pending and was requested for the current image and separation. */
export function isColorCheckPending(
  { type, color_check: check }: LayerNode,
  document: LayerDocument,
): boolean {
  return (
    type === 'text' &&
    check?.version === SUPPORTED_VERSION &&
    check.status === 'pending' &&
    check.source_sha256 === document.source_sha256 &&
    check.separation_id === document.stable_separation_id
  )
}

/** Ends a pending check with an outcome. A check that has ended never changes again. */
export function settleColorCheck(
  adapter: LayerDocumentAdapter,
  id: NodeId,
  outcome: ColorCheckRecord,
): void {
  const record = pendingRecord(adapter, id)
  if (record) record.color_check = { ...record.color_check, ...outcome }
}

/** Ends the pending checks of a node and its descendants, because the user has changed it. */
export function skipColorCheck(adapter: LayerDocumentAdapter, id: NodeId): void {
  for (const node of [{ id }, ...descendantsOf(adapter.graph, id)]) {
    settleColorCheck(adapter, node.id, { status: 'skipped', reason: 'user_modified' })
  }
}
