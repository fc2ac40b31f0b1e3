/*
 * Runs the separation feature against a fake service, mostly to check what happens when responses
 * are lost, another window interferes or the user keeps editing. `open` prepares an island and the
 * service's routes; a test then changes the service's document with `setStatus` or `finish`, moves
 * the fake clock to the next poll and looks at both sides. Whether a window has rebuilt a result
 * shows in the node 'found', which `finish` adds. The lists and counts of requests matter as much
 * as the state, since a repeated start would be charged again.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { LayerDocument, LayerSeparation } from '../../contract/layer-document'
import type { Editor } from '../../engine/editor/create-editor'
import { DesktopApiError } from '../../renderer/api/client/desktop-api-error'
import { assetContentUrl } from '../document/layer-asset-url'
import { disposeIsland } from '../island/dispose-island'
import { editingLocked } from '../island/gates'
import type { IslandScreen } from '../island/island'
import { alertText } from '../island/notice'
import type { IslandState } from '../island/state'
import { adoptDocumentRecord } from '../island/sync/adopt-document-record'
import { ensureSaved } from '../island/sync/ensure-saved'
import { refreshDocument } from '../island/sync/refresh-document'
import { addQuickText } from '../island/tools/add-quick-text'
import { deleteSelection } from '../island/tools/delete-selection'
import { undoInIsland } from '../island/tools/undo-redo'
import { FETCH, NETWORK_FAILURE, SAVE } from '../testing/fake-service'
import {
  layerDocument,
  layerNode,
  OVERLAY_GROUP,
  recognizedText,
  TEXT_GROUP,
  textLayer,
} from '../testing/layer-documents'
import { fakeScreen, openIsland } from '../testing/open-island'
import { cancelSeparation } from './cancel-separation'
import { FAILED_POLL_INTERVAL_MS, POLL_INTERVAL_MS, pollSeparation } from './poll-separation'
import { requestSeparation } from './request-separation'
import { separationButtonLabel, showsWaitingCard } from './separation-controls'
import { separationFeature } from './separation-feature'

/**
 * The ids in these paths belong to the fixtures: `separation` below returns the id 'next' and the
 * run id 'run'.
 */
const START = 'POST /api/v2/layer-documents/document/separation'
const RETRY = 'POST /api/v2/layer-separations/next/retry'
const CANCEL = 'POST /api/v2/jobs/run/cancel'
const FAILURE_NOTICE = ['分离图层失败，积分已退回', 'error']
const RESULT = {
  stable_separation_id: 'next',
  clean_background_url: assetContentUrl('clean'),
  clean_background_asset_id: 'clean',
}

// Polls are timers, so the tests move a fake clock instead of waiting 1200 ms or more for each.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The async variant lets promises settle as well, which a poll needs to fetch and rebuild.
 */
const nextPoll = () => vi.advanceTimersByTimeAsync(POLL_INTERVAL_MS)

/**
 * The id and `attempt_count` together identify an attempt: `poll-separation.ts` reports a failure
 * once for each such pair.
 */
function separation(status: LayerSeparation['status'], attempt_count = 1): LayerSeparation {
  return { id: 'next', run_id: 'run', status, attempt_count }
}

function unseparated(active_separation: LayerSeparation | null = null): LayerDocument {
  return { ...layerDocument({ separated: false }), active_separation }
}

async function open(document = unseparated(), screen?: IslandScreen) {
  const opened = await openIsland(document, {
    screen,
    // Without the feature nothing would poll a separation that was already running at opening, or
    // that another window starts.
    prepare: (island) => island.features.push(separationFeature(island)),
  })
  const { service } = opened
  // Changes the separation's record but not the layers. A start or retry passes 1 for
  // `newAttempts`, progress of the same attempt passes none: a first start goes from 0 to 1, its
  // failure stays at 1, and a retry makes it 2.
  const setStatus = (status: LayerSeparation['status'], newAttempts = 0) => {
    const attempts = (service.document.active_separation?.attempt_count ?? 0) + newAttempts
    service.document = { ...service.document, active_separation: separation(status, attempts) }
    return { document: service.document }
  }
  service.routes.set(START, () => setStatus('queued', 1))
  service.routes.set(RETRY, () => setStatus('queued', 1))
  service.routes.set(CANCEL, () => setStatus('canceled'))
  // Ends the current attempt and adds the node 'found' to the layers that the service has at that
  // moment.
  const finish = (status: LayerSeparation['status'] = 'succeeded') => {
    setStatus(status)
    const found = layerNode('found', 'ellipse', { parent_id: TEXT_GROUP })
    service.write([...service.nodes, found], RESULT)
  }
  /** The separation starts, but the connection fails before this window learns of it. */
  const startUnnoticed = () => {
    service.dropNext(START)
    // The first fetch is the check before the start, the second the one that looks for a lost
    // start. As the second fails, the window can learn of the separation from the poll 2500 ms
    // later.
    service.passNext(FETCH)
    service.failNext(FETCH)
    return requestSeparation(opened.island)
  }
  return { ...opened, setStatus, finish, startUnnoticed }
}

// No case expects a FETCH: preparing the layers leaves the document unsaved, so the save replaces
// the check for an unknown separation.
it.each([
  { separated: false, last: null, requests: [SAVE, START], parentId: 'group-source-edits' },
  { separated: false, last: 'canceled', requests: [SAVE, RETRY], parentId: 'group-source-edits' },
  { separated: true, last: null, requests: [SAVE, START], parentId: OVERLAY_GROUP },
])('starts once, and moves overlays until the first result (%o)', async (expected) => {
  const { separated, last, requests, parentId } = expected
  const { island, service, state } = await open({
    ...layerDocument({ separated, nodes: [layerNode('mark', 'rectangle')] }),
    active_separation: last ? separation(last) : null,
  })
  // The second call returns at once because `separationRequestPending` is already set, so the
  // requests appear once.
  await Promise.all([requestSeparation(island), requestSeparation(island)])
  expect(service.requests).toEqual(requests)
  expect(service.node('mark')?.parent_id).toBe(parentId)
  expect([showsWaitingCard(island), editingLocked(island)]).toEqual([true, true])
  expect(state().activeTool).toBe('HAND')
})

it.each([
  ['repeated', null],
  ['retried', separation('partial_failed')],
])(
  'keeps the overlays on the rebuilt image when a %s separation ends after leaving',
  async (_, last) => {
    const { island, service, finish } = await open({
      ...layerDocument({ nodes: [layerNode('mark', 'rectangle')] }),
      active_separation: last,
    })
    await requestSeparation(island)
    await disposeIsland(island)
    // Read before `finish` writes the result, so that it is the revision that the separation began
    // with.
    const input_document_revision = service.document.revision
    finish()
    const active_separation = { ...separation('succeeded'), input_document_revision }
    const reopened = await open({ ...service.document, active_separation })
    expect(reopened.node('mark').parentId).toBe('group-user-overlay')
  },
)

it('moves layers made after a canceled first separation to those made before it', async () => {
  const { island, editor, service } = await open(
    layerDocument({ separated: false, nodes: [layerNode('mark', 'rectangle')] }),
  )
  editor.select(['mark'])
  deleteSelection(island)
  // The quick text gives the first separation a layer to move while `mark` is deleted. The first
  // undo below takes back this text, the second the deletion.
  addQuickText(island)
  await requestSeparation(island)
  await cancelSeparation(island)
  await nextPoll()
  // The deleted layer returns to the group that it was in.
  for (const _ of [1, 2]) undoInIsland(island)
  // `mark` was missing when the first request moved the layers, so this one has to move it.
  await requestSeparation(island)
  expect(service.node('mark')?.parent_id).toBe('group-source-edits')
})

it('asks before it replaces changes of the last result, and keeps copies of its texts', async () => {
  const screen = fakeScreen()
  const document = layerDocument({
    nodes: [recognizedText('title', '标题'), textLayer('copy', '标题', { parent_id: TEXT_GROUP })],
  })
  const fresh = { ...separation('succeeded'), id: 'separation', input_document_revision: 4 }
  const { island, editor, service } = await open({ ...document, active_separation: fresh }, screen)
  // Set to refuse from the beginning, although the first request must not ask: only an own copy
  // was moved, which has no recognition record to lose.
  screen.confirm.mockResolvedValue(false)
  editor.updateNodeWithUndo('copy', { x: 99 })
  await requestSeparation(island)
  expect([screen.confirm.mock.calls.length, service.count(START)]).toEqual([0, 1])
  expect(service.node('copy')?.parent_id).toBe(OVERLAY_GROUP)
  // A canceled separation can be retried, so from here on the requests count as RETRY, no longer
  // as START.
  await cancelSeparation(island)
  await nextPoll()

  editor.updateNodeWithUndo('title', { text: '新标题' })
  await requestSeparation(island)
  // Asked once and refused, so nothing was sent.
  expect([screen.confirm.mock.calls.length, service.count(RETRY)]).toEqual([1, 0])
  expect(editingLocked(island)).toBe(false)
  screen.confirm.mockResolvedValue(true)
  await requestSeparation(island)
  expect(service.count(RETRY)).toBe(1)
})

it.each<[string, number, (editor: Editor) => void]>([
  ['moved an own layer', 0, (editor) => editor.updateNodeWithUndo('mark', { x: 99 })],
  ['edited a recognized text', 1, (editor) => editor.updateNodeWithUndo('title', { x: 99 })],
  ['deleted a recognized text', 1, (editor) => editor.graph.deleteNode('title')],
])('asks after reopening only if the result was changed: %s', async (_, questions, edit) => {
  // What a window remembers of an unedited result has to outlast it. The map lets the second
  // island read what the first one stored.
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: stored.get.bind(stored),
    setItem: stored.set.bind(stored),
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  const nodes = [recognizedText('title', '标题'), layerNode('mark', 'rectangle')]
  const fresh = { ...separation('succeeded'), id: 'separation', input_document_revision: 4 }
  const opened = await open({ ...layerDocument({ nodes }), active_separation: fresh })
  edit(opened.editor)
  // Disposal saves the edit as a new revision. The feature still listens then, and remembers that
  // revision as unedited unless a recognized text was changed, hence no question for the own layer
  // and one for the others.
  await disposeIsland(opened.island)

  const screen = fakeScreen()
  const { island } = await open(opened.service.document, screen)
  await requestSeparation(island)
  expect(screen.confirm).toHaveBeenCalledTimes(questions)
})

it.each(['holds the result', 'is lost'])(
  'builds the layers when the start response %s',
  async (outcome) => {
    const { island, service, state, node, finish } = await open()
    // The separation is over before its start is answered. If the answer is lost,
    // `recoverLostResponse` fetches the document and finds the same result there.
    service.routes.set(START, () => {
      finish()
      return { document: service.document }
    })
    if (outcome === 'is lost') service.dropNext(START)
    await requestSeparation(island)
    // Adopting the response locks the editor but doesn't build the layers yet. That is left to the
    // poll 300 ms later.
    expect([editingLocked(island), state().noticeText]).toEqual([true, ''])
    await nextPoll()
    expect([node('found')?.id, editingLocked(island)]).toEqual(['found', false])
  },
)

it.each(['is canceled', 'succeeds', 'has succeeded before the first save'])(
  'keeps edits made after a start whose response was lost, if the separation %s',
  async (outcome) => {
    const { island, editor, service, state, node, finish } = await open(
      layerDocument({ separated: false, nodes: [layerNode('mark', 'rectangle')] }),
    )
    service.dropNext(START)
    // Unlike in `startUnnoticed`, no fetch has to pass first: moving `mark` leaves the document
    // unsaved, so the check before the start is skipped and this is the fetch that looks for the
    // lost start.
    service.failNext(FETCH)
    await requestSeparation(island)
    expect([alertText(island), editingLocked(island)]).toEqual([NETWORK_FAILURE, false])
    // This save sends the layers that the service already has.
    editor.updateNodeWithUndo('mark', { x: 98 })
    undoInIsland(island)
    service.failNext(SAVE)
    await ensureSaved(island)

    editor.updateNodeWithUndo('mark', { x: 99 })
    addQuickText(island)
    if (outcome.startsWith('has')) finish()
    // The service refuses the save because of the separation. The window must then lock and wait
    // for the end, not report a conflict.
    expect(await ensureSaved(island)).toBe(false)
    expect([showsWaitingCard(island), editingLocked(island)]).toEqual([true, true])

    if (outcome === 'is canceled') await cancelSeparation(island)
    else if (outcome === 'succeeds') finish()
    await nextPoll()
    expect(Boolean(node('found'))).toBe(outcome !== 'is canceled')
    expect(await ensureSaved(island)).toBe(true)
    expect(service.node('mark')).toMatchObject({ x: 99, parent_id: 'group-source-edits' })
    // The quick text was added while the separation was unknown; it must arrive, and not twice.
    expect(service.nodes.filter(({ type }) => type === 'text')).toHaveLength(1)
    expect([state().saveState, alertText(island)]).toEqual(['saved', ''])
  },
)

it.each(['runs', 'never started'])(
  'goes on asking after a start whose outcome is unknown, if the separation %s',
  async (outcome) => {
    const { island, service, state, onNotify, setStatus } = await open(
      unseparated({ ...separation('failed'), id: 'old' }),
    )
    // The handler of START also serves the retry of 'old'. It turns attempt 1 of 'old' into
    // attempt 2 of 'next', so a later failure has a key of its own.
    service.routes.set('POST /api/v2/layer-separations/old/retry', service.routes.get(START)!)
    // A dropped request reaches the service and loses its response; a failed one never takes
    // effect. The window sees the same error for both.
    service[outcome === 'runs' ? 'dropNext' : 'failNext'](
      'POST /api/v2/layer-separations/old/retry',
    )
    service.passNext(FETCH)
    // One fetch passes, the check before the retry. The two that fail are the search for the lost
    // retry and the first poll.
    for (const _ of ['check', 'poll']) service.failNext(FETCH)
    await requestSeparation(island)
    expect([alertText(island), editingLocked(island)]).toEqual([NETWORK_FAILURE, false])
    // The first poll comes after 2500 ms and fails, so the next waits as long again.
    for (const _ of ['failed', 'successful']) {
      await vi.advanceTimersByTimeAsync(FAILED_POLL_INTERVAL_MS)
    }
    expect(showsWaitingCard(island)).toBe(outcome === 'runs')
    if (outcome === 'runs') setStatus('failed')
    await nextPoll()
    // If the retry never arrived, the poll finds the old failure, which `pollUnknownSeparation`
    // has marked as reported.
    expect(onNotify.mock.calls).toEqual(outcome === 'runs' ? [FAILURE_NOTICE] : [])
    expect([state().noticeText, vi.getTimerCount()]).toEqual(['', 1])
  },
)

it.each(['its response was lost', 'another window started it'])(
  'does not repeat, and charge again, a separation that ended unnoticed because %s',
  async (reason) => {
    const { island, service, node, finish, startUnnoticed } = await open()
    if (reason === 'its response was lost') await startUnnoticed()
    // Is 1 after the lost start and 0 if another window made it. The request below must not add to
    // it, because its check finds the new result first.
    const starts = service.count(START)
    finish()
    await requestSeparation(island)
    await nextPoll()
    expect([service.count(START), node('found')?.id]).toEqual([starts, 'found'])
  },
)

it('does not repeat a separation whose result a poll shows during the check', async () => {
  const { island, service, node, finish, startUnnoticed } = await open()
  await startUnnoticed()
  finish()
  // Holds the check inside the request while the scheduled poll fetches and builds the result. The
  // check compares with the document as it was before its fetch, so the released response still
  // counts as a new result. Compared with the current document it would not, and a second start
  // would follow.
  const release = service.holdNext(FETCH)
  const request = requestSeparation(island)
  await vi.advanceTimersByTimeAsync(FAILED_POLL_INTERVAL_MS)
  expect(node('found')).toBeDefined()
  release()
  await request
  await nextPoll()
  expect([service.count(START), editingLocked(island)]).toEqual([1, false])
})

it("shows another window's running separation instead of an error about unsaved edits", async () => {
  const { island, service, setStatus } = await open()
  // Changes the service alone, so this window learns of it from the check before its start.
  setStatus('running')
  await requestSeparation(island)
  expect([service.count(START), showsWaitingCard(island), alertText(island)]).toEqual([0, true, ''])
})

it.each<[string, Partial<IslandState>, Partial<IslandState>]>([
  [
    'the painting is applied or reset',
    { hasUnappliedBitmapEdit: true },
    { hasUnappliedBitmapEdit: false },
  ],
  ['the export ends', { exportingFormat: 'psd' }, { exportingFormat: null }],
])('shows a result that it did not wait for only once %s', async (_, begun, ended) => {
  const { island, service, node, finish, startUnnoticed } = await open()
  await startUnnoticed()
  finish()
  // The held poll has already passed its first `resultMustWait` test. The state set below has to
  // be noticed by the second one, after the response.
  const release = service.holdNext(FETCH)
  await vi.advanceTimersByTimeAsync(FAILED_POLL_INTERVAL_MS)
  island.store.setState(begun)
  release()
  await nextPoll()
  expect(node('found')).toBeUndefined()
  island.store.setState(ended)
  // Waiting polls are repeated every 1200 ms, so the result appears at the next one without a
  // further event.
  await nextPoll()
  expect(node('found')).toBeDefined()
})

it('keeps a painting that begins while a result waits for a save', async () => {
  const { island, editor, service, node, finish } = await open(
    layerDocument({ separated: false, nodes: [layerNode('mark', 'rectangle')] }),
  )
  service.dropNext(START)
  service.failNext(FETCH)
  await requestSeparation(island)
  finish()
  editor.updateNodeWithUndo('mark', { x: 99 })
  // The save is rejected, and asks why.
  const release = service.holdNext(FETCH)
  void ensureSaved(island)
  await vi.advanceTimersByTimeAsync(FAILED_POLL_INTERVAL_MS)
  // The painting begins after the save has been sent and the result exists, so neither the
  // released fetch nor the following poll may rebuild the layers beneath it.
  island.store.setState({ hasUnappliedBitmapEdit: true })
  release()
  await nextPoll()
  expect(node('found')).toBeUndefined()
})

it('keeps edits when another window starts a separation after a save whose response was lost', async () => {
  const { island, editor, service, node, setStatus, finish } = await open(
    layerDocument({ nodes: [layerNode('mark', 'rectangle')] }),
  )
  const move = (x: number) => editor.updateNodeWithUndo('mark', { x })
  move(1)
  // The service stores x = 1, but this window doesn't learn the new revision. Later it must not
  // take its own save for a change by another window.
  service.dropNext(SAVE)
  await ensureSaved(island)
  setStatus('running')
  move(2)
  expect([await ensureSaved(island), showsWaitingCard(island)]).toEqual([false, true])
  finish()
  await nextPoll()
  // The unsaved x = 2 has to survive the rebuild and reach the service afterwards.
  expect([node('found')?.id, await ensureSaved(island), service.node('mark')?.x]).toEqual([
    'found',
    true,
    2,
  ])
})

it.each(['is canceled', 'succeeds', 'succeeds, and that window is the first to save the result'])(
  "adds unsaved layers to another window's separation that %s",
  async (outcome) => {
    const { island, editor, service, node, setStatus, finish } = await open(
      layerDocument({ nodes: [layerNode('mark', 'rectangle')] }),
    )
    editor.updateNodeWithUndo('mark', { x: 1 })
    // Shares the fake service, so its request moves layers and saves them while the first window
    // still holds x = 1 unsaved.
    const other = await openIsland(service.document, { service })
    await requestSeparation(other.island)
    expect(service.node('group-source-edits')).toBeDefined()
    // In the plain 'succeeds' case the first window doesn't try to save until the result exists,
    // and so never sees the separation running.
    if (outcome !== 'succeeds') {
      expect([await ensureSaved(island), showsWaitingCard(island)]).toEqual([false, true])
    }
    if (outcome === 'is canceled') setStatus('canceled')
    else finish()
    const afterLoad = vi.fn(async () => {})
    if (outcome.endsWith('result')) {
      // Lets the other window load the result, move 'found' to 2 and save just after this window
      // has loaded it, before it can save its own layers. Runs once, or each reload would bring
      // another change.
      afterLoad.mockImplementationOnce(async () => {
        await refreshDocument(other.island, true)
        other.editor.updateNodeWithUndo('found', { x: 2 })
        await ensureSaved(other.island)
      })
    }
    island.features.push({ afterLoad })
    island.separationMotion = { reveal: async () => {} }
    await ensureSaved(island)
    for (const _ of ['first', 'second']) await nextPoll()
    expect(await ensureSaved(island)).toBe(true)
    // The changes of both windows must survive: 'found' is where the service has it, and `mark` is
    // at 1.
    expect([node('found')?.x, service.node('mark')?.x]).toEqual([service.node('found')?.x, 1])
  },
)

it('stops with a conflict if another window changes the layers before a result could be shown', async () => {
  const { island, editor, service, state, node, setStatus, finish } = await open(
    layerDocument({ nodes: [layerNode('mark', 'rectangle')] }),
  )
  setStatus('running')
  editor.updateNodeWithUndo('mark', { x: 1 })
  await ensureSaved(island)
  finish()
  // The layers now differ from the result by a change that this window can't account for. It must
  // stop and keep its own x = 1 on screen, not overwrite the new layer.
  service.write([...service.nodes, layerNode('theirs', 'ellipse')])
  await nextPoll()
  expect([state().saveState, showsWaitingCard(island), node('mark').x]).toEqual([
    'conflict',
    false,
    1,
  ])
})

it('saves when the separation that blocked the save has just ended', async () => {
  const { island, editor, service, setStatus } = await open(
    layerDocument({ nodes: [layerNode('mark', 'rectangle')] }),
  )
  setStatus('running')
  // The save is refused while the separation runs, but the fetch that asks for the reason finds it
  // canceled. The save must then be repeated, not left waiting for an end that has already come.
  service.routes.set(FETCH, () => setStatus('canceled'))
  editor.updateNodeWithUndo('mark', { x: 1 })
  expect([await ensureSaved(island), service.node('mark')?.x]).toEqual([true, 1])
})

it('reports edits as lost when it is closed before it learns of a separation', async () => {
  const { island, editor, setStatus } = await open(
    layerDocument({ nodes: [layerNode('mark', 'rectangle')] }),
  )
  setStatus('running')
  editor.updateNodeWithUndo('mark', { x: 99 })
  // The final save is refused and there is no window left to wait in, so disposal returns the
  // failure to its caller.
  const failure = await disposeIsland(island)
  expect(failure?.message).toContain('文档已在其他窗口更新')
})

it('sends nothing with an unapplied bitmap edit or after a failed save', async () => {
  const { island, service } = await open(
    layerDocument({ separated: false, nodes: [layerNode('mark', 'rectangle')] }),
  )
  island.store.setState({ hasUnappliedBitmapEdit: true })
  await requestSeparation(island)
  expect(alertText(island)).toContain('当前位图编辑尚未应用')

  island.store.setState({ hasUnappliedBitmapEdit: false })
  service.failNext(SAVE)
  await requestSeparation(island)
  expect(alertText(island)).toBe(NETWORK_FAILURE)
  // One SAVE for two requests: the first ended at the unapplied painting, and the second must not
  // start a separation of layers that the service didn't get.
  expect(service.requests).toEqual([SAVE])
  expect(editingLocked(island)).toBe(false)
})

// A partly failed separation has a result too. It is built and revealed like a full one, but also
// notifies of the failure and offers a retry.
it.each([
  ['succeeded', '重新分离', []],
  ['partial_failed', '重试图层分离', [FAILURE_NOTICE]],
] as const)('rebuilds and reveals a result that is %s', async (status, label, notices) => {
  const { island, node, state, onNotify, finish } = await open(unseparated(separation('running')))
  const phases: string[] = []
  // Records the phase at the moment of the call; by the end of the test it is 'idle' again.
  island.separationMotion = { reveal: async () => void phases.push(state().revealPhase) }
  // The poll 200 ms after opening still finds the separation running and schedules the next for
  // 1400 ms, which falls into the second wait, after `finish`.
  await nextPoll()
  finish(status)
  await nextPoll()

  expect(node('found')).toBeDefined()
  expect(phases).toEqual(['preparing'])
  expect(state()).toMatchObject({ revealPhase: 'idle', viewMode: 'reconstructed' })
  expect(separationButtonLabel(island)).toBe(label)
  expect(onNotify.mock.calls).toEqual(notices)
})

it('notifies once for each failed attempt', async () => {
  const { island, service, onNotify, setStatus } = await open()
  for (const attempt of [1, 2]) {
    await requestSeparation(island)
    setStatus('failed')
    await nextPoll()
    // An extra poll sees the same failure again. Its key, 'next:1' in the first round, is already
    // stored, so no notice is added until the retry makes it 'next:2'.
    pollSeparation(island)
    await nextPoll()
    expect(onNotify.mock.calls).toEqual(Array(attempt).fill(FAILURE_NOTICE))
  }
  // The first round starts; the second finds a failed separation and retries it.
  expect([service.count(START), service.count(RETRY)]).toEqual([1, 1])
})

it('cancels without a notice and offers a retry', async () => {
  const { island, service, state, onNotify } = await open(unseparated(separation('running')))
  service.failNext(CANCEL)
  await cancelSeparation(island)
  expect(state().noticeText).toBe(NETWORK_FAILURE)

  await cancelSeparation(island)
  // A cancel polls after 100 ms, well before the usual interval.
  await vi.advanceTimersByTimeAsync(100)
  expect([showsWaitingCard(island), state().noticeText]).toEqual([false, ''])
  expect(separationButtonLabel(island)).toBe('重试图层分离')
  expect(onNotify).not.toHaveBeenCalled()
})

// Both rejections have the code CONFLICT and differ in their text alone, so the first must equal
// `INPUTS_CHANGED_MESSAGE` exactly. It rules out another retry of this separation; the second may
// be temporary and leaves the retry on offer.
it.each([
  ['模型、提示词或原图已变化，请重新发起完整分离。', '重新分离', START],
  ['另一个任务正在运行。', '重试图层分离', RETRY],
])('after a retry is rejected with %s offers %s', async (message, label, nextRequest) => {
  const { island, service, state } = await open(unseparated(separation('failed')))
  service.routes.set(RETRY, () => {
    throw new DesktopApiError('CONFLICT', message, 409)
  })
  await requestSeparation(island)
  expect([state().noticeText, separationButtonLabel(island)]).toEqual([message, label])
  await requestSeparation(island)
  // There are no layers to move, so the document stays saved and each request begins with the
  // check for an unknown separation.
  expect(service.requests).toEqual([FETCH, RETRY, FETCH, nextRequest])
})

it('keeps polling after a failed poll, and clears its notice', async () => {
  const { service, state, node, finish } = await open(unseparated(separation('running')))
  service.failNext(FETCH)
  await nextPoll()
  expect(state().noticeText).toBe(NETWORK_FAILURE)
  finish()
  // After a failure the next poll waits 2500 ms, not 1200. It clears the notice because that still
  // shows the text of the failed poll; a different notice would stay.
  await vi.advanceTimersByTimeAsync(FAILED_POLL_INTERVAL_MS)
  expect([state().noticeText, node('found').id]).toEqual(['', 'found'])
})

it('rebuilds once when a cancel comes too late', async () => {
  const { island, service, finish } = await open(unseparated(separation('running')))
  const beforeRebuild = vi.fn()
  island.features.push({ beforeRebuild })
  // Answers without changing the status, as for a job that has already ended.
  service.routes.set(CANCEL, () => ({}))
  finish()
  // Keeps the first poll in flight while the cancel schedules another. That one must see
  // `inFlight` and wait, because two refreshes would build the same result twice.
  const release = service.holdNext(FETCH)
  await nextPoll()
  await cancelSeparation(island)
  await nextPoll()
  release()
  await nextPoll()
  expect(beforeRebuild).toHaveBeenCalledOnce()
})

it('leaves no poll behind when it is disposed during one', async () => {
  const { island, service } = await open(unseparated(separation('running')))
  const release = service.holdNext(FETCH)
  await nextPoll()
  // Clearing the timer can't stop a poll that is already waiting for its response. It has to
  // notice `disposed` afterwards and schedule nothing.
  await disposeIsland(island)
  release()
  await nextPoll()
  expect([service.count(FETCH), vi.getTimerCount()]).toEqual([1, 0])
})

it('polls a separation that another window started', async () => {
  const { island, setStatus } = await open()
  // Adopts the record as any response might bring it, without a request for a separation here. The
  // feature's subscription has to notice the change and begin to poll.
  adoptDocumentRecord(island, setStatus('running').document)
  setStatus('canceled')
  await nextPoll()
  expect(showsWaitingCard(island)).toBe(false)
})

it.each(['new layer', 'hidden group'])(
  "does not overwrite another window's %s after a failed separation",
  async (change) => {
    const { island, editor, service, state, setStatus } = await open(
      layerDocument({ nodes: [layerNode('mark', 'rectangle')] }),
    )
    await requestSeparation(island)
    await cancelSeparation(island)
    await nextPoll()
    // The second case hides the group that this window's own request has made, so the change of
    // the other window touches no layer that is new.
    const theirs =
      change === 'new layer'
        ? [...service.nodes, layerNode('theirs', 'ellipse')]
        : service.nodes.map((node) =>
            node.id === 'group-source-edits' ? { ...node, visible: false } : node,
          )
    service.write(theirs)
    await requestSeparation(island)
    setStatus('failed')
    await nextPoll()
    editor.updateNodeWithUndo('mark', { x: 99 })
    await ensureSaved(island)
    // The conflict alone would not be enough: the service's nodes must be exactly the other
    // window's, so neither the request nor the save of x = 99 has written over them.
    expect([state().saveState, service.nodes]).toEqual(['conflict', theirs])
  },
)
