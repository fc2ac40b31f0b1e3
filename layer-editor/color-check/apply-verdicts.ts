/*
 * Writes finished color checks back to the document. Each verdict first has to match a node that
 * still exists, has a pending record and has the fingerprint it was checked with; then the record
 * is settled, and a correction also changes the node's fill. Fill changes register their own undo
 * entries inside one batch, while the records stay outside undo.
 */
import type { NodeId } from '../../engine/document/records/node-id'
import { copyPaints, type FillPaint } from '../../engine/document/records/paint'
import type { SceneNode } from '../../engine/document/records/scene-node'
import { parseLayerColor } from '../document/layer-color'
import type { Island } from '../island/island'
import { markDocumentDirty, withoutTracking } from '../island/tracking'
import type { ColorCheckResult } from './color-check-protocol'
import { pendingRecord, settleColorCheck, skipColorCheck } from './color-check-record'
import { textLayerFingerprint } from './text-layer-fingerprint'

export interface LayerVerdict {
  nodeId: NodeId
  /** The layer's fingerprint when it was checked. */
  fingerprint: string
  result: ColorCheckResult
  durationMs: number
}

const UNDO_LABEL = '按原图校正字色'

/** Records the verdicts of layers unchanged since their check. Corrections are one undo step. */
export function applyVerdicts(island: Island, verdicts: readonly LayerVerdict[]): void {
  island.editor.undo.runBatch(UNDO_LABEL, () => {
    for (const verdict of verdicts) applyVerdict(island, verdict)
  })
}

function applyVerdict(
  island: Island,
  { nodeId, fingerprint, result, durationMs }: LayerVerdict,
): void {
  const { adapter } = island.store.getState()
  const node = adapter.graph.getNode(nodeId)
  // The layer may have been deleted or its check already ended, for example by an edit, since the
  // verdict was requested.
  if (!node || !pendingRecord(adapter, nodeId)) return
  // A different fingerprint means the verdict describes an older state of the layer, so the check
  // ends as skipped and the fill is left alone.
  if (textLayerFingerprint(node, adapter.graph) !== fingerprint) {
    skipColorCheck(adapter, nodeId)
    return
  }
  const { status, reason, confidence } = result
  const correctedFill = status === 'corrected' ? result.color : undefined
  settleColorCheck(adapter, nodeId, {
    status,
    reason,
    confidence,
    duration_ms: durationMs,
    ...(correctedFill && { corrected_fill: correctedFill }),
  })
  if (correctedFill) correctFill(island, node, correctedFill)
}

function correctFill(island: Island, node: SceneNode, color: string): void {
  const { editor, store } = island
  const { adapter } = store.getState()
  const setFills = (fills: readonly FillPaint[]) => {
    // Undo entries can outlive the document they were made for. After the adapter has been
    // replaced, `forward` and `inverse` do nothing.
    if (store.getState().adapter !== adapter) return
    withoutTracking(island, () => editor.graph.updateNode(node.id, { fills: copyPaints(fills) }))
    editor.requestRender()
    markDocumentDirty(island, node.id)
  }
  const before = copyPaints(node.fills)
  // Spreading the fill keeps its other properties and replaces only the color. An empty list stays
  // empty.
  const after = before.slice(0, 1).map((fill) => ({ ...fill, color: parseLayerColor(color) }))
  setFills(after)
  editor.undo.push({
    label: UNDO_LABEL,
    forward: () => setFills(after),
    inverse: () => setFills(before),
  })
}
