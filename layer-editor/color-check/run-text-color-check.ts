/*
 * Takes the text layers whose color check is pending, sends them one at a time to a worker that
 * holds the source image, and hands the collected verdicts to `applyVerdicts` in one go. A `Run`
 * fixes the adapter and document at the start, and `isValid` compares them with the store after
 * the waits, so a run whose document was replaced ends without writing verdicts. Fingerprints
 * taken before decoding show whether a layer changed while it waited for its turn.
 */
import type { LayerDocument, LayerNode } from '../../contract/layer-document'
import { existingNodes } from '../../engine/document/graph/traversal'
import type { NodeId } from '../../engine/document/records/node-id'
import type { SceneNode } from '../../engine/document/records/scene-node'
import type { LayerDocumentAdapter } from '../document/adapter'
import { formatLayerColor } from '../document/layer-color'
import { inConflict, isSeparated, isSeparating } from '../island/gates'
import type { Island } from '../island/island'
import { bumpViewTick, markDocumentDirty } from '../island/tracking'
import { applyVerdicts, type LayerVerdict } from './apply-verdicts'
import { colorCheckEligibility } from './color-check-eligibility'
import { type ColorCheckResult, uncertainColorCheck } from './color-check-protocol'
import {
  isColorCheckPending,
  pendingRecord,
  settleColorCheck,
  skipColorCheck,
} from './color-check-record'
import { TextColorCheckClient, type TextColorCheckWorker } from './text-color-check-client'
import { textLayerFingerprint } from './text-layer-fingerprint'

export interface ColorCheckDeps {
  decodeImage(bytes: Uint8Array): Promise<ImageBitmap>
  startWorker(): TextColorCheckWorker
}

interface Run {
  island: Island
  adapter: LayerDocumentAdapter
  /** The document as it was when the run began. */
  document: LayerDocument
  nodeIds: NodeId[]
  signal: AbortSignal
}

/**
 * Five minutes. A longer measurement is recorded as exactly this value.
 */
const MAX_DURATION_MS = 300_000

/**
 * Verifies every pending text color against the source image. Never rejects. Verdicts are written
 * at the end, and not at all if `signal` aborts or the document changes under the run.
 */
export async function runTextColorCheck(
  island: Island,
  deps: ColorCheckDeps,
  signal: AbortSignal,
): Promise<void> {
  const { adapter, currentDocument: document } = island.store.getState()
  // The ids are fixed here, so a layer that becomes pending later is not part of this run. Records
  // outlive their nodes, so ids of deleted layers may be among them.
  const nodeIds = [...adapter.metadataByNodeId.keys()].filter((id) => pendingRecord(adapter, id))
  const run: Run = { island, adapter, document, nodeIds, signal }
  if (nodeIds.length === 0 || !isSeparated(island) || !isValid(run)) return

  island.store.setState({ colorChecking: true })
  try {
    const verdicts = await collectVerdicts(run, deps)
    // `collectVerdicts` returns a partial list when the run goes stale midway, and this check
    // discards it.
    if (!isValid(run)) return
    applyVerdicts(island, verdicts)
  } catch {
    if (!isValid(run)) return
    // The layers keep the service's colors, so there is nothing to tell the user.
    for (const id of nodeIds)
      settleColorCheck(adapter, id, { ...uncertainColorCheck('source_unavailable') })
  } finally {
    // After an abort the flag may already belong to the next run.
    if (!signal.aborted) island.store.setState({ colorChecking: false })
  }
  // Reached after the verdicts were applied and also after the fallback in `catch`, since both
  // touch the records. The early returns skip it.
  bumpViewTick(island)
  markDocumentDirty(island)
}

/**
 * Compares the source hash and separation id instead of the document object, so a store update
 * that keeps both does not end the run.
 */
function isValid({ island, adapter, document, signal }: Run): boolean {
  const state = island.store.getState()
  return (
    !signal.aborted &&
    !island.disposed &&
    state.adapter === adapter &&
    state.currentDocument.source_sha256 === document.source_sha256 &&
    state.currentDocument.stable_separation_id === document.stable_separation_id &&
    // Verdicts written after a separation was requested could not be saved until it ends.
    !state.separationRequestPending &&
    !isSeparating(island) &&
    !inConflict(island)
  )
}

async function collectVerdicts(run: Run, deps: ColorCheckDeps): Promise<LayerVerdict[]> {
  const { graph } = run.adapter
  // Computed before the image is decoded and the worker starts, so an edit made during either
  // shows up as a mismatch in `checkLayer`.
  const startFingerprints = existingNodes(graph, run.nodeIds).map(
    (node) => [node.id, textLayerFingerprint(node, graph)] as const,
  )
  const verdicts: LayerVerdict[] = []
  await withClient(run, deps, async (client) => {
    for (const [id, fingerprint] of startFingerprints) {
      // Yields to the event loop between layers, so that input and drawing are not held up. The
      // document may change in that gap, hence the check that follows.
      await new Promise((resolve) => setTimeout(resolve))
      if (!isValid(run)) return
      const verdict = await checkLayer(run, client, id, fingerprint)
      if (verdict) verdicts.push(verdict)
    }
  })
  return verdicts
}

/** Runs `action` while a worker holds the source image. */
async function withClient(
  run: Run,
  { decodeImage, startWorker }: ColorCheckDeps,
  action: (client: TextColorCheckClient) => Promise<void>,
): Promise<void> {
  const { adapter, document, signal } = run
  const hash = adapter.imageHashByAssetId.get(document.source_asset_id)
  const bytes = hash && adapter.graph.images.get(hash)
  if (!bytes) throw new Error('Source unavailable')
  const source = await decodeImage(bytes)
  let client: TextColorCheckClient | undefined
  try {
    if (!isValid(run)) return
    // Throwing here ends in the `catch` of `runTextColorCheck`, which settles the listed layers as
    // uncertain.
    if (source.width !== document.canvas.width || source.height !== document.canvas.height) {
      throw new Error('Source dimensions changed')
    }
    client = new TextColorCheckClient(startWorker())
    // Stopping resolves the request in flight at once, so an aborted run does not sit out the
    // timeout.
    signal.addEventListener('abort', () => client?.stop())
    // A failed initialization resolves with another status instead of rejecting, so it has to be
    // turned into an exception here.
    if ((await client.initialize(source)).status !== 'passed') throw new Error('Source unavailable')
    await action(client)
  } finally {
    // Once transferred, the bitmap is detached and closing it does nothing. On the exits before
    // that, this call is what frees it.
    source.close()
    client?.stop()
  }
}

async function checkLayer(
  run: Run,
  client: TextColorCheckClient,
  nodeId: NodeId,
  fingerprint: string,
): Promise<LayerVerdict | null> {
  const { adapter, document } = run
  const node = adapter.graph.getNode(nodeId)
  const record = pendingRecord(adapter, nodeId)
  if (!node || !record) return null
  // A layer that was edited or recolored since the run began is skipped, because a verdict would
  // describe a look it no longer has.
  if (
    !isColorCheckPending(record, document) ||
    !hasOriginalFill(node, record) ||
    textLayerFingerprint(node, adapter.graph) !== fingerprint
  ) {
    skipColorCheck(adapter, nodeId)
    return null
  }
  const start = performance.now()
  // `judge` is async, so even an exception thrown while it prepares the input arrives here as a
  // rejection and costs only this layer its verdict.
  const result = await judge(run, client, node, record).catch(() =>
    uncertainColorCheck('check_failed'),
  )
  // Rounded to two decimals: 12.3456 becomes 12.35.
  const durationMs = Math.min(MAX_DURATION_MS, Number((performance.now() - start).toFixed(2)))
  return { nodeId, fingerprint, result, durationMs }
}

function hasOriginalFill(node: SceneNode, { color_check }: LayerNode): boolean {
  return formatLayerColor(node.fills[0]?.color, false) === color_check?.original_fill?.toUpperCase()
}

async function judge(
  { island, adapter, document }: Run,
  client: TextColorCheckClient,
  node: SceneNode,
  record: LayerNode,
): Promise<ColorCheckResult> {
  const input = colorCheckEligibility(island.editor, node, record, adapter.frameId, document.canvas)
  // Eligibility yields either the worker's input or a finished result, told apart by `status`. A
  // layer with a finished result never reaches the worker.
  return 'status' in input ? input : client.check(input)
}
