/*
 * Runs the editor's saving, reloading, leaving and renaming against a fake service that can fail,
 * hold or drop a coming request. A test opens an island, arms such a fault before the call that
 * has to meet it, edits through the editor, and then compares two sides: what the island's store
 * believes, and what the service really holds. Held requests make the overlaps repeatable, since
 * edits, rebuilds and teardown can be placed between sending a save and its response. The order of
 * statements without an `await` between them is therefore part of what is tested.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createCanvasInputController } from '../../../engine/editor/input/canvas-input-controller'
import { pointerAt, type XY } from '../../../engine/editor/input/testing/input-fixture'
import { assetContentUrl } from '../../document/layer-asset-url'
import { FETCH, NETWORK_FAILURE, SAVE } from '../../testing/fake-service'
import {
  layerDocument,
  layerNode,
  OVERLAY_GROUP,
  recognizedText,
  textLayer,
} from '../../testing/layer-documents'
import { fakeScreen, openIsland } from '../../testing/open-island'
import { disposeIsland } from '../dispose-island'
import { editingLocked, isBusy } from '../gates'
import { alertText } from '../notice'
import { AUTOSAVE_INTERVAL_MS } from '../start-island'
import type { IslandState } from '../state'
import { withoutTracking } from '../tracking'
import { applyServerDocument } from './apply-server-document'
import { ensureSaved } from './ensure-saved'
import { guardedNavigate } from './guarded-navigate'
import { refreshDocument } from './refresh-document'
import { commitProjectRename, startProjectRename } from './rename-project'
import { saveIfDirty } from './save-if-dirty'

/**
 * Opens a document with one recognized text and adds shortcuts for the two sides of a save. `move`
 * edits the graph with an undo entry, while `savedX` reads the service, so the two differ until a
 * save arrives.
 */
async function open(options?: Parameters<typeof openIsland>[1]) {
  const text = recognizedText('text', '你好', { color_check: { status: 'pending' } })
  const opened = await openIsland(layerDocument({ nodes: [text] }), options)
  return {
    ...opened,
    move: (x: number) => opened.editor.updateNodeWithUndo('text', { x }),
    savedX: () => opened.service.node('text')?.x,
    // Appends a layer that the island has not received, so its next save is based on an outdated
    // revision and on layers that no longer match.
    writeFromOtherWindow: () =>
      opened.service.write([...opened.service.nodes, textLayer('theirs', '')]),
  }
}

describe('saving', () => {
  test("the timer saves the user's edits, retries a failure and stops at a conflict", async () => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const { island, service, state, move, savedX, writeFromOtherWindow } = await open()
    const tick = () => vi.advanceTimersByTimeAsync(AUTOSAVE_INTERVAL_MS)

    // An untracked change leaves nothing to save, so the timer's tick must not produce a request.
    withoutTracking(island, () => move(1))
    await tick()
    expect(service.count(SAVE)).toBe(0)

    // The failed save leaves `saveState` at 'error', which `canSaveNow` accepts like 'dirty'. The
    // second tick therefore sends x = 2 again without a further edit.
    move(2)
    service.failNext(SAVE)
    await tick()
    expect([state().saveState, alertText(island)]).toEqual(['error', NETWORK_FAILURE])
    await tick()
    expect([state().saveState, alertText(island), savedX()]).toEqual(['saved', '', 2])

    // The three saves are the failed one, its retry and the one refused here. `move(4)` adds none,
    // because 'conflict' is neither 'dirty' nor 'error' and `canSaveNow` turns the later tick
    // away.
    writeFromOtherWindow()
    move(3)
    await tick()
    move(4)
    await tick()
    expect([state().saveState, editingLocked(island), service.count(SAVE)]).toEqual([
      'conflict',
      true,
      3,
    ])
    expect(service.node('theirs')).toBeDefined()
  })

  test('callers share the running save, and ensureSaved also sends what was edited meanwhile', async () => {
    const { island, service, state, move, savedX } = await open()
    // With the response held, the nodes of the first save are already built with x = 1. The second
    // call gets the same promise, and `move(2)` raises `editCounter` past the mark that the save
    // took, so it ends as 'dirty' although both callers get true.
    const release = service.holdNext(SAVE)
    move(1)
    const saves = [saveIfDirty(island), saveIfDirty(island)]
    move(2)
    // Differs from the 'pending' that was sent, so `mergeMetadata` must keep it over the received
    // record. Otherwise the next save would write 'pending' back.
    state().adapter.metadataByNodeId.get('text')!.color_check = { status: 'skipped' }
    release()
    expect(await Promise.all(saves)).toEqual([true, true])
    expect([state().saveState, service.count(SAVE), savedX()]).toEqual(['dirty', 1, 1])

    // The edit on the next line comes after the call but before its end, and must be in the
    // service once the promise resolves.
    const ensured = ensureSaved(island)
    move(3)
    expect(await ensured).toBe(true)
    expect(service.node('text')).toMatchObject({ x: 3, color_check: { status: 'skipped' } })
  })

  // The first value only fills the title. The point where the pointer goes down decides between
  // moving and resizing, and the last value tells whether the save is still running when the drag
  // ends.
  test.each<[string, XY, boolean]>([
    ['move', [150, 70], false],
    ['move', [150, 70], true],
    ['resize', [310, 120], false],
  ])(
    'a %s from %j that returns to its start after a mid-drag save is saved (slow: %s)',
    async (_, start, isSlow) => {
      const box = layerNode('box', 'rectangle', { fill: '#FF0000' })
      const { island, editor, service } = await openIsland(layerDocument({ nodes: [box] }), {
        renderer: true,
      })
      const input = createCanvasInputController(editor, { keepParents: true })
      const savedBounds = () => [service.node('box')?.x, service.node('box')?.width]
      editor.setTool('SELECT')
      editor.select(['box'])
      // Makes the document dirty independently of the drag, as `saveIfDirty` sends nothing while
      // `saveState` is 'saved'.
      editor.updateNodeWithUndo('box', { name: 'edited' })

      input.press(pointerAt(editor, start))
      input.move(pointerAt(editor, [500, 500]))
      const saving = saveIfDirty(island)
      // Without this wait, everything up to the release runs in one go, so the save can't settle
      // before the drag is over.
      if (!isSlow) await saving
      expect(savedBounds()).not.toEqual([box.x, box.width])
      // For the editor the drag changes nothing in the end, but the service now holds the bounds
      // from the middle of it. Unless the return counts as an edit, `ensureSaved` would leave
      // those in place.
      input.move(pointerAt(editor, start))
      input.release()
      await ensureSaved(island)
      expect(savedBounds()).toEqual([box.x, box.width])
    },
  )

  test('a lost response is no conflict, whatever fails after it', async () => {
    const { island, service, state, move, savedX } = await open()
    // The service stores x = 1 but its response is lost, so that body joins `unconfirmedSaves`.
    // The save of 2 fails outright. The save of 3 gets a 409, and fetching the document to explain
    // it fails too, which is an error and not a conflict.
    service.dropNext(SAVE)
    service.failNext(SAVE)
    service.failNext(FETCH)
    for (const x of [1, 2, 3]) {
      move(x)
      await saveIfDirty(island)
      expect([state().saveState, savedX()]).toEqual(['error', 1])
    }
    // This 409 can be explained: the fetched document matches the unconfirmed save with x = 1, so
    // `sendChange` sends x = 3 again on top of the service's revision.
    expect(await saveIfDirty(island)).toBe(true)
    expect(savedX()).toBe(3)
  })

  test("after a lost response, another window's change is still a conflict", async () => {
    const { island, service, state, move, writeFromOtherWindow } = await open()
    service.dropNext(SAVE)
    move(1)
    await saveIfDirty(island)
    // The service now holds our x = 1 and a foreign layer. That matches neither `savedBody` nor
    // the unconfirmed save, so the 409 stands.
    writeFromOtherWindow()
    await saveIfDirty(island)
    expect(state().saveState).toBe('conflict')
    expect(service.node('theirs')).toBeDefined()
  })
})

describe('taking a document from the service', () => {
  test('a refresh takes a new revision only if it holds the layers that we know', async () => {
    const { island, service, state, move, writeFromOtherWindow } = await open()
    move(1)
    service.write(service.nodes)
    await refreshDocument(island, true)
    expect(await saveIfDirty(island)).toBe(true)

    move(2)
    // If the refresh took this revision as the base, the next save would pass the revision check
    // and replace the nodes with ours, dropping the other window's layer.
    writeFromOtherWindow()
    await refreshDocument(island, true)
    await saveIfDirty(island)
    expect(state().saveState).toBe('conflict')
  })

  test('a new separation result is rebuilt, checked and then revealed', async () => {
    const steps: string[] = []
    const { island, editor, service, state, move } = await open({
      prepare(island) {
        // Records the phase along with the step, as the order alone would not show that the result
        // stays in 'preparing' until `reveal` has been called.
        const log = (step: string) =>
          void steps.push(`${step} ${island.store.getState().revealPhase}`)
        island.features.push({
          beforeRebuild: () => log('before'),
          afterLoad: async () => log('loaded'),
        })
        island.separationMotion = { reveal: async () => log('reveal') }
      },
    })
    move(1)
    service.document = { ...service.document, status: 'separating' }
    await refreshDocument(island, true)
    service.write([...service.nodes, recognizedText('found', '新')], {
      status: 'ready',
      stable_separation_id: 'new',
    })
    await refreshDocument(island, true)

    // The first entry comes from opening the document, which runs `afterLoad` but not
    // `beforeRebuild`. The other three belong to the new result.
    expect(steps).toEqual([
      'loaded idle',
      'before preparing',
      'loaded preparing',
      'reveal preparing',
    ])
    // `move(1)` had made an undo entry, which must be gone: it belongs to the graph from before
    // the rebuild.
    expect(state()).toMatchObject({ revealPhase: 'idle', saveState: 'saved', isReloading: false })
    expect([editor.graph.getNode('found')?.text, editor.undo.canUndo]).toEqual(['新', false])
  })

  test('a rebuild locks editing, waits for the running save and does not fall behind it', async () => {
    const { island, service, node, move, savedX } = await open()
    // Taken before the save, so it still has the old position and revision when it is applied
    // below.
    const outdated = service.document
    const release = service.holdNext(SAVE)
    move(1)
    void saveIfDirty(island)
    const rebuilt = applyServerDocument(island, outdated)
    // Has to be checked before `release`, because the lock must hold from the call on, not only
    // once the running save has ended.
    expect([editingLocked(island), isBusy(island)]).toEqual([true, true])
    release()
    await rebuilt
    expect(node('text').x).toBe(1)
    move(2)
    await saveIfDirty(island)
    expect(savedX()).toBe(2)
  })

  test('a document that cannot be read leaves the graph and its edits', async () => {
    const { island, service, state, node, move } = await open()
    move(1)
    // Makes loading the background fail in the middle of the rebuild. The old graph must survive
    // with its unsaved x = 1, and editing must be unlocked again.
    service.assets.set(assetContentUrl('clean'), new Error('图片图层加载失败（500）。'))
    await expect(applyServerDocument(island, service.document)).rejects.toThrow('500')
    expect([node('text').x, state().saveState, editingLocked(island)]).toEqual([1, 'dirty', false])
  })

  test('a deleted fixed group is restored, and never saved as missing', async () => {
    const { island, editor, service, state, move } = await open()
    editor.graph.deleteNode(OVERLAY_GROUP)
    expect(alertText(island)).toBe('固定画布结构不能删除，正在恢复文档。')
    await vi.waitUntil(() => !state().isReloading)
    expect(editor.graph.getNode(OVERLAY_GROUP)).toBeDefined()

    // Now the restoring fetch fails, so the group stays missing after the reload ends. The save
    // must then be refused before a request is made, hence the count of 0.
    service.failNext(FETCH)
    editor.graph.deleteNode(OVERLAY_GROUP)
    await vi.waitUntil(() => !state().isReloading)
    move(1)
    expect(await saveIfDirty(island)).toBe(false)
    expect(service.count(SAVE)).toBe(0)
  })
})

describe('leaving', () => {
  test.each<Partial<IslandState>>([
    { hasUnappliedBitmapEdit: true },
    { exportingFormat: 'psd' },
    { uploading: true },
  ])('navigation waits for the save, and for consent to drop work (%o)', async (unfinished) => {
    const screen = fakeScreen()
    const { island, service, move, savedX } = await open({ screen })
    // Returns the position that the service holds when navigation happens, so the value 1 proves
    // that the save came first.
    const navigate = vi.fn(savedX)
    move(1)
    island.store.setState(unfinished)
    // Three attempts follow: consent is refused and nothing is saved, then the save fails, then it
    // succeeds. The single result at the end shows that only the last one navigated.
    screen.confirm.mockResolvedValueOnce(false)
    await guardedNavigate(island, navigate)
    expect(service.count(SAVE)).toBe(0)
    service.failNext(SAVE)
    await guardedNavigate(island, navigate)
    await guardedNavigate(island, navigate)
    expect(navigate.mock.results).toEqual([{ type: 'return', value: 1 }])
  })

  test('teardown commits the text being typed and saves it after the running save', async () => {
    const { island, editor, service, node, move } = await open({ renderer: true })
    const release = service.holdNext(SAVE)
    move(1)
    void saveIfDirty(island)
    editor.startTextEditing('text')
    editor.textEditor!.selectAll()
    editor.textEditor!.insert('再见', node('text'))

    // The typed text is committed during this call, but its save has to wait for the held one. The
    // second call finds the island closed and returns nothing to wait for.
    const lastSave = disposeIsland(island)
    expect(disposeIsland(island)).toBeUndefined()
    // Comes after teardown, so the last save must not carry it: the service keeps the layer with
    // its new text.
    editor.graph.deleteNode('text')
    release()
    await lastSave
    expect(service.node('text')).toMatchObject({ x: 1, text: '再见' })
  })

  test('teardown offers to retry a final save that fails, and has none when all is saved', async () => {
    expect(disposeIsland((await open()).island)).toBeUndefined()
    const { island, service, move } = await open()
    move(1)
    service.failNext(SAVE)
    // The promise resolves with the failure instead of rejecting, and `retry` resolves with null
    // once the save gets through.
    const failure = await disposeIsland(island)
    expect(failure?.message).toContain(NETWORK_FAILURE)
    expect(await failure?.retry?.()).toBeNull()
    expect(service.node('text')?.x).toBe(1)
  })
})

test('renaming sends only a new, non-empty name and stays open on a failure', async () => {
  const { island, service, state, onNotify } = await open()
  const route = 'PATCH /api/projects/project'
  // Returns the draft, which is null once the input has closed, then the notice and the current
  // name.
  const rename = async (projectNameDraft: string) => {
    await startProjectRename(island)
    island.store.setState({ projectNameDraft })
    await commitProjectRename(island)
    return [state().projectNameDraft, state().noticeText, state().currentDocument.project_name]
  }
  // Trimmed, this equals the current name, so the input closes without a request. The blank name
  // below is refused with a notice and keeps its draft.
  expect(await rename(' 海报 ')).toEqual([null, '', '海报'])
  expect(await rename('  ')).toEqual(['  ', '项目名称不能为空。', '海报'])
  expect(service.count(route)).toBe(0)
  service.failNext(route)
  expect(await rename('新')).toEqual(['新', NETWORK_FAILURE, '海报'])
  expect(await rename(' 新 ')).toEqual([null, '', '新'])
  expect(onNotify.mock.calls).toEqual([['项目名称已更新。', 'success']])
})

test('a response from before a rename does not bring the old name back', async () => {
  const { island, service, state, move } = await open()
  const release = service.holdNext(SAVE)
  move(1)
  const saving = saveIfDirty(island)
  island.store.setState({ projectNameDraft: '新' })
  await commitProjectRename(island)
  release()
  await saving
  expect(state().currentDocument.project_name).toBe('新')
  // Rebuilding from a fetched document is a second way in for a project name, and must keep the
  // new one as well.
  await applyServerDocument(island, await refreshDocument(island))
  expect(state().currentDocument.project_name).toBe('新')
})
