/*
 * Runs the separation of a document into background and text layers as a small state machine
 * stored on the record. Starting and retrying both queue a run through enqueue; stepSeparation
 * moves it to running and, on a further call, to its result. No timer drives it: advanceIfDue
 * steps it when called, judging by `moved_at`. Each queued run gets a new `run_id`, by which a
 * finished recognition checks that it is still wanted.
 */
import { HttpError } from '../http/http-error'
import { newId } from '../records/new-id'
import { nextRevision } from './change-document'
import { withBackground, withTexts } from './document-body'
import { isSeparating, type LayerDocumentRecord, type Separation } from './layer-document'
import type { LayerStore } from './layer-store'
import { recognizeLayers } from './recognize-layers'
import { textNode } from './text-node'

/**
 * Milliseconds that a state lasts before an automatic step, so queued and running together take at
 * least 3000.
 */
const STEP_MS = 1500

/**
 * Starting again during a run returns the record as it is, so a repeated request does not queue a
 * second run.
 */
export function startSeparation(
  store: LayerStore,
  record: LayerDocumentRecord,
): LayerDocumentRecord {
  if (isSeparating(record)) return record
  return enqueue(store, record, { id: newId('separation'), attempt_count: 1 })
}

/**
 * Without a separation, or during one, the record comes back unchanged. The source hash must still
 * match the one taken when the run was queued, so a retry never continues with a different image.
 */
export function retrySeparation(
  store: LayerStore,
  record: LayerDocumentRecord,
): LayerDocumentRecord {
  const { separation } = record
  if (!separation || isSeparating(record)) return record
  if (separation.status === 'succeeded') {
    throw new HttpError(400, 'SEPARATION_DONE', '图层已经分离完成。')
  }
  if (separation.input_source_sha256 !== record.source.sha256) {
    // Clients match this error by its exact message.
    throw new HttpError(409, 'CONFLICT', '模型、提示词或原图已变化，请重新发起完整分离。')
  }
  // Clients recognize a new result by its id, and a partial failure may have used this one.
  const id = separation.id === record.stableSeparationId ? newId('separation') : separation.id
  return enqueue(store, record, { id, attempt_count: separation.attempt_count + 1 })
}

/**
 * Replaces the whole separation but keeps the document's revision, as its content has not changed
 * yet.
 */
function enqueue(
  store: LayerStore,
  record: LayerDocumentRecord,
  attempt: Pick<Separation, 'id' | 'attempt_count'>,
): LayerDocumentRecord {
  const separation: Separation = {
    ...attempt,
    status: 'queued',
    run_id: newId('separation-run'),
    input_document_revision: record.revision,
    input_source_sha256: record.source.sha256,
    moved_at: Date.now(),
  }
  return store.save({ ...record, separation })
}

/** Advances queued to running and running to its result. Other states are unchanged. */
export async function stepSeparation(
  store: LayerStore,
  record: LayerDocumentRecord,
): Promise<LayerDocumentRecord> {
  const { separation } = record
  if (separation?.status === 'queued') return setStatus(store, record, 'running')
  if (separation?.status !== 'running') return record

  const source = store.files.read(record.source.assetId)
  const { background, texts } = await recognizeLayers(record, source)
  // Read again after the wait, so that the result builds on the latest body and not on the one
  // from before recognition.
  const current = store.get(record.id)
  // The run may have been canceled, or finished by another request, while the layers rendered.
  if (current.separation?.run_id !== separation.run_id || !isSeparating(current)) return current

  // Taken only after the check above, so a dropped run leaves the flaws for the next one. Nothing
  // is awaited between reading and clearing them, so two runs cannot both take them.
  const flaws = store.nextFlaws
  store.nextFlaws = {}
  const cleanBackground = store.files.add({
    ownerId: record.ownerId,
    mimeType: store.files.find(record.source.assetId)!.mimeType,
    name: 'layer-background',
    bytes: background,
  })
  const body = withTexts(withBackground(current.body, cleanBackground.assetId), (groupId) =>
    texts.map((text, index) =>
      textNode(text, index, groupId, {
        separationId: separation.id,
        sourceSha256: record.source.sha256,
        canvas: current.body.canvas,
        flaws,
      }),
    ),
  )
  return nextRevision(store, current, {
    body,
    cleanBackground,
    stableSeparationId: separation.id,
    separation: { ...separation, status: flaws.partialFailure ? 'partial_failed' : 'succeeded' },
  })
}

/** In automatic mode, advances the separation once its step time has elapsed. */
export async function advanceIfDue(
  store: LayerStore,
  record: LayerDocumentRecord,
): Promise<LayerDocumentRecord> {
  // Without a separation the wait counts from 0 and is long over; stepSeparation then returns the
  // record unchanged.
  const waited = Date.now() - (record.separation?.moved_at ?? 0)
  return store.automatic && waited >= STEP_MS ? stepSeparation(store, record) : record
}

/**
 * Also restarts the step time. A separation that has already ended keeps its status, so a late
 * call cannot overwrite a result.
 */
export function setStatus(
  store: LayerStore,
  record: LayerDocumentRecord,
  status: Separation['status'],
): LayerDocumentRecord {
  if (!record.separation || !isSeparating(record)) return record
  const separation = { ...record.separation, status, moved_at: Date.now() }
  return store.save({ ...record, separation })
}
