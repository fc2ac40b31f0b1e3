/*
 * Runs the color check feature on a test island with a fake worker and image decoder. Most tests
 * answer requests with a canned correction to green, so they exercise eligibility, records, undo
 * and saving; the poster test plugs in the real request handler to cover the image analysis as
 * well. The last group leaves one request unanswered, so that edits, failures and teardown can
 * happen in the middle of a run.
 */
import { PNG } from 'pngjs'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { LayerDocument, LayerNode } from '../../contract/layer-document'
import { formatLayerColor } from '../document/layer-color'
import { disposeIsland } from '../island/dispose-island'
import { applyServerDocument } from '../island/sync/apply-server-document'
import { ensureSaved } from '../island/sync/ensure-saved'
import { requestSeparation } from '../separation/request-separation'
import { layerDocument, layerNode, recognizedText } from '../testing/layer-documents'
import { openIsland } from '../testing/open-island'
import { separatedPoster } from '../testing/separated-poster'
import { colorCheckFeature } from './color-check-feature'
import type { ColorCheckReply, ColorCheckRequest } from './color-check-protocol'
import { createRequestHandler } from './request-handler'
import { REQUEST_TIMEOUT_MS, type TextColorCheckWorker } from './text-color-check-client'

/**
 * Returning undefined leaves the request unanswered.
 */
type Respond = (request: ColorCheckRequest) => ColorCheckReply | undefined

const FILL = '#AA2233'
const BOX = { x: 10, y: 20, width: 300, height: 100 }
/**
 * The version, hash and separation must match those of the test document, or the check doesn't
 * count as pending for it. The table below changes them one at a time.
 */
const CHECK = {
  version: 'roi-color-v1',
  status: 'pending',
  original_fill: FILL,
  source_sha256: 'source-sha256',
  separation_id: 'separation',
}

// Restores real timers even after a failed test, so fake ones can't leak into the next.
afterEach(() => void vi.useRealTimers())

/**
 * The reply depends only on the request's id and type, never on the box or color.
 */
const correctToGreen: Respond = ({ id, type }) => ({
  id,
  result:
    type === 'initialize'
      ? { status: 'passed', confidence: 1, reason: 'source_ready' }
      : { status: 'corrected', confidence: 0.9, reason: 'from-worker', color: '#00FF00' },
})

/**
 * `fields` come last and replace whole values: passing `recognition` drops the default `bbox`
 * unless it is given again.
 */
function pendingText(id: string, fields: Partial<LayerNode> = {}): LayerNode {
  return recognizedText(id, '秋日', {
    fill: FILL,
    recognition: { bbox: BOX },
    color_check: CHECK,
    ...fields,
  })
}

/**
 * Carries only a size, which is enough when the canned replies never look at pixels.
 */
function bitmapOf(image: { width: number; height: number }): ImageBitmap {
  return { ...image, close: () => {} }
}

/** An island whose color check has not started; `respond` stands in for the worker's script. */
async function open(
  document: LayerDocument,
  { respond = correctToGreen, image = document.canvas } = {},
) {
  const opened = await openIsland(document)
  const worker = {
    postMessage(request: ColorCheckRequest) {
      const data = respond(request)
      if (data) queueMicrotask(() => this.onmessage?.(new MessageEvent('message', { data })))
    },
    terminate: vi.fn(),
    onmessage: null as ((event: MessageEvent) => void) | null,
    onerror: null as (() => void) | null,
    onmessageerror: null,
  } satisfies TextColorCheckWorker
  // Every start returns the same worker object, so tests can drive its handlers and inspect
  // `terminate` directly.
  const startWorker = vi.fn(() => worker)
  const feature = colorCheckFeature(opened.island, {
    startWorker,
    decodeImage: async () => bitmapOf(image),
  })
  // Registered only after the island has opened, so loading doesn't start a run and each test
  // chooses when to call `run`. Edits, rebuilds and disposal reach the feature through this list.
  opened.island.features.push(feature)
  return {
    ...opened,
    worker,
    startWorker,
    run: () => feature.afterLoad!(),
    check: (id: string) => opened.state().adapter.metadataByNodeId.get(id)?.color_check,
    fill: (id: string) => formatLayerColor(opened.node(id).fills[0]?.color, false),
  }
}

it('corrects the wrong colors of a poster in one undo step, and saves the verdicts', async () => {
  const { document, source } = await separatedPoster(
    { poster: 'persimmon-cover' },
    { fill: '#2050FF' },
  )
  // The handler gets real pixels here, so the expected color below has to be found by the
  // analysis.
  const image = PNG.sync.read(source)
  const { island, editor, service, state, run, check, fill, worker } = await open(document, {
    respond: createRequestHandler(() => image),
  })
  const ids = document.document.nodes.filter((node) => node.color_check).map(({ id }) => id)
  const running = run()
  // A second request during a run must join it instead of starting another.
  expect(run()).toBe(running)
  expect(state().colorChecking).toBe(true)
  await running
  expect(state().colorChecking).toBe(false)
  expect(worker.terminate).toHaveBeenCalled()

  // The assertions below read the nodes from the service, so the corrections must be saved first.
  await ensureSaved(island)
  const corrected = {
    fill: '#F4E6C6',
    color_check: { status: 'corrected', original_fill: '#2050FF', corrected_fill: '#F4E6C6' },
  }
  expect(ids.map((id) => service.node(id))).toMatchObject([corrected, corrected])

  expect(editor.undo.undoLabel).toBe('按原图校正字色')
  // One undo restores both layers. The records still say "corrected", because undo covers the
  // fills and not the outcome of the check.
  editor.undo.undo()
  expect(ids.map(fill)).toEqual(['#2050FF', '#2050FF'])
  expect(ids.map((id) => check(id)?.status)).toEqual(['corrected', 'corrected'])
  // Nothing is left to undo, which shows that both corrections were a single step. The restored
  // fills differ from the saved ones, so the document is dirty again.
  expect([editor.undo.canUndo, state().saveState]).toEqual([false, 'dirty'])
})

// The first two rows are accepted: case doesn't matter in the original fill, and `render_bbox`
// wins over a misplaced `bbox`. Of the two region rows, a width of 4 is below the minimum side of
// 5, while 992 by 100 is only 99,200 pixels, within the area limit, and fails because the box
// overhangs the image.
it.each<[string, Partial<LayerNode>]>([
  ['from-worker', { color_check: { ...CHECK, original_fill: FILL.toLowerCase() } }],
  ['from-worker', { text: '秋 日', recognition: { bbox: { ...BOX, x: 500 }, render_bbox: BOX } }],
  ['user_modified', { fill: '#000000' }],
  ['user_modified', { color_check: { ...CHECK, version: 'roi-color-v2' } }],
  ['user_modified', { color_check: { ...CHECK, source_sha256: 'other' } }],
  ['user_modified', { color_check: { ...CHECK, separation_id: 'other' } }],
  ['unsupported_geometry', { writing_mode: 'vertical_columns' }],
  ['unsupported_geometry', { recognition: {} }],
  ['unsupported_style', { fill: `${FILL}80` }],
  ['unsupported_style', { stroke: { enabled: true, color: '#000000' } }],
  ['unsupported_style', { style_runs: [{ start: 0, end: 1, fill: '#000000' }] }],
  ['unsupported_transform', { parent_id: 'rotated' }],
  ['geometry_changed', { x: 13 }],
  ['insufficient_or_large_region', { recognition: { bbox: { ...BOX, width: 4, height: 40 } } }],
  ['insufficient_or_large_region', { recognition: { bbox: { ...BOX, width: 992 } } }],
  ['single_character_region', { text: ' 𠮷\n' }],
])('ends with %s for %j', async (reason, fields) => {
  // The rotated group is present for every row but matters only where `parent_id` points to it.
  const nodes = [layerNode('rotated', 'group', { rotation: 5 }), pendingText('text', fields)]
  const { run, check, editor } = await open(layerDocument({ nodes }))
  await run()
  expect(check('text')?.reason).toBe(reason)
  // Only a correction adds an undo step; the other outcomes change nothing but the record.
  expect(editor.undo.canUndo).toBe(reason === 'from-worker')
})

it.each<Partial<LayerDocument>>([{ clean_background_url: null }, { status: 'separating' }])(
  'does not run for %j',
  async (fields) => {
    // The fields are spread over the finished document, so each row changes one condition of an
    // otherwise checkable document.
    const document = { ...layerDocument({ nodes: [pendingText('text')] }), ...fields }
    const { run, check, startWorker } = await open(document)
    await run()
    expect(startWorker).not.toHaveBeenCalled()
    // The check stays pending instead of ending as uncertain, so a later run can still take it.
    expect(check('text')?.status).toBe('pending')
  },
)

it('gives up when the source image does not have the size of the canvas', async () => {
  const { run, check, state } = await open(layerDocument({ nodes: [pendingText('text')] }), {
    image: { width: 500, height: 500 },
  })
  await run()
  // The outcome is merged into the record, so the original fill, version and hash survive next to
  // the new status.
  expect(check('text')).toEqual({
    ...CHECK,
    status: 'uncertain',
    confidence: 0,
    reason: 'source_unavailable',
  })
  // Giving up is a verdict too and has to be saved.
  expect(state().saveState).toBe('dirty')
})

it('responds to a check before the source image with a failure', () => {
  // No "initialize" request comes first, so the handler has no image. It must still reply with the
  // same id instead of throwing.
  const handle = createRequestHandler(() => new PNG())
  expect(handle({ id: 7, type: 'check', input: { box: BOX, currentColor: FILL } })).toEqual({
    id: 7,
    result: { status: 'uncertain', confidence: 0, reason: 'check_failed' },
  })
})

describe('while the worker is busy with the second layer', () => {
  // The id of the check of "b". The "initialize" request and the check of "a" come before it.
  const SECOND_CHECK_ID = 3

  async function openBusy() {
    const nodes = [pendingText('a'), pendingText('b'), pendingText('c')]
    const asked = vi.fn()
    const opened = await open(layerDocument({ nodes }), {
      // `asked` returns undefined, so the worker stays silent on this request and the run waits.
      respond: (request) => (request.id === SECOND_CHECK_ID ? asked() : correctToGreen(request)),
    })
    const running = opened.run()
    // Once this passes, "a" has its answer, "b" is waiting for one and "c" has not been sent.
    await vi.waitFor(() => expect(asked).toHaveBeenCalled())
    return { ...opened, running, reasons: () => nodes.map(({ id }) => opened.check(id)?.reason) }
  }

  it('edits and drags are never overwritten', async () => {
    const { editor, worker, running, reasons, fill } = await openBusy()
    // The worker has already answered for "a", but its verdict isn't applied yet, so even this
    // preview of a drag must win over it.
    editor.graph.updateNodePreview('a', { x: 11 })
    editor.updateNodeWithUndo('b', { text: '冬日' })
    const input = { box: BOX, currentColor: FILL }
    const data = correctToGreen({ id: SECOND_CHECK_ID, type: 'check', input })
    // Delivers the withheld reply by hand, after the edits, so that it arrives out of date for
    // "b".
    worker.onmessage?.(new MessageEvent('message', { data }))
    await running
    expect(reasons()).toEqual(['user_modified', 'user_modified', 'from-worker'])
    expect(['a', 'b', 'c'].map(fill)).toEqual([FILL, FILL, '#00FF00'])
  })

  it('a separation request leaves no unsaved verdicts that would block navigation', async () => {
    const { island, service, worker, running } = await openBusy()
    const start = 'POST /api/v2/layer-documents/document/separation'
    service.routes.set(start, () => ({ document: { ...service.document, status: 'separating' } }))
    // Holds back the service's response, so the worker can fail while the separation request is
    // still open.
    const release = service.holdNext(start)
    const requested = requestSeparation(island)
    await vi.waitFor(() => expect(service.requests).toContain(start))
    worker.onerror?.()
    await running
    release()
    await requested
    expect(await ensureSaved(island)).toBe(true)
  })

  it.each(['timeout', 'error'])('a worker %s interrupts the remaining checks', async (failure) => {
    // Fake timers must be in place before the run starts, or the request timeout would be a real
    // one.
    vi.useFakeTimers()
    const { worker, running, reasons } = await openBusy()
    if (failure === 'error') worker.onerror?.()
    // The error case advances only 10 ms, so it can't pass by way of the timeout.
    await vi.advanceTimersByTimeAsync(failure === 'error' ? 10 : REQUEST_TIMEOUT_MS + 10)
    await running
    // The verdict already received for "a" is kept; only the unanswered "b" and the unsent "c" are
    // interrupted.
    expect(reasons()).toEqual(['from-worker', 'check_interrupted', 'check_interrupted'])
  })

  it.each(['teardown', 'rebuild'])('a %s ends the run without verdicts', async (ending) => {
    const { island, worker, running, state } = await openBusy()
    // Taken before the ending, because a rebuild replaces the adapter and the old records would be
    // out of reach.
    const { metadataByNodeId } = state().adapter
    await (ending === 'teardown'
      ? disposeIsland(island)
      : applyServerDocument(island, layerDocument()))
    await running
    expect(worker.terminate).toHaveBeenCalled()
    // "a" was already answered, so a pending status shows that an aborted run drops even the
    // verdicts it has.
    expect(metadataByNodeId.get('a')?.color_check?.status).toBe('pending')
    expect(state()).toMatchObject({ colorChecking: false, saveState: 'saved' })
  })
})
