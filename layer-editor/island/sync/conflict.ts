import type { LayerNode } from '../../../contract/layer-document'
import { isRecord, valuesEqual } from '../../../engine/document/records/plain-data'

/** Whether the service rejected a change because its base revision is outdated. */
export function isConflictError(error: unknown): boolean {
  return isRecord(error) && error.status === 409
}

/** Compares as JSON does: a field that is `undefined` counts as absent. */
export function sameNodes(a: readonly LayerNode[], b: readonly LayerNode[]): boolean {
  return valuesEqual(JSON.parse(JSON.stringify(a)), JSON.parse(JSON.stringify(b)))
}
