/*
 * Checks what the editing actions of an island do to its layers, state and saved document: tools,
 * quick text, deletion, undo, image upload and clicks into text. The tests bring the store, a stub
 * or the fake service into a certain condition, run the action, and look at the graph, the state
 * or what was saved. Several start an asynchronous action and change the condition before awaiting
 * it, so the order of those lines is part of the test.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { textNode } from '../../../engine/render/text/testing/text-fixture'
import { SAVE } from '../../testing/fake-service'
import { gradientPng } from '../../testing/gradient-png'
import { layerDocument, textLayer } from '../../testing/layer-documents'
import { fakeScreen, openIsland } from '../../testing/open-island'
import { beginTextClick, finishTextClick } from '../canvas/click-to-edit'
import { caretFromAverageWidths } from '../canvas/estimate-caret-rect'
import { showNotice } from '../notice'
import { setGeometry } from '../properties/set-geometry'
import { selectedNode } from '../selection'
import type { IslandState } from '../state'
import { ensureSaved } from '../sync/ensure-saved'
import { saveIfDirty } from '../sync/save-if-dirty'
import { markDocumentDirty } from '../tracking'
import { switchResultView } from '../workspace/switch-view'
import { addQuickText } from './add-quick-text'
import { chooseTool } from './choose-tool'
import { deleteSelection } from './delete-selection'
import { undoInIsland } from './undo-redo'
import { uploadOverlayImage } from './upload-overlay-image'

/**
 * Builds a new document per call, so no test sees another's changes.
 */
const withText = () => layerDocument({ nodes: [textLayer('text', '一二三四')] })

// One lock is set per case, so every entry has to be enough on its own to stop the edits.
test.each<Partial<IslandState>>([
  { isReloading: true },
  { exportingFormat: 'psd' },
  { applyingSourceBitmap: true },
  { separationRequestPending: true },
  { revealPhase: 'revealing' },
  { saveState: 'conflict' },
  { currentDocument: { ...withText(), status: 'separating' } },
  { viewMode: 'source', repairMode: true },
])('nothing edits the layers while editing is locked (%#)', async (lock) => {
  const { island, editor } = await openIsland(withText())
  editor.select(['text'])
  // Leaves a step to undo; without it, the undo below would change nothing even if the lock
  // failed.
  setGeometry(island, 'x', 50)
  editor.startTextEditing('text')
  island.store.setState(lock)
  // The lock itself has to end the open text edit, before any action is tried.
  expect(editor.state.editingTextId).toBeNull()

  // The deep copy is taken after the lock, so that only the four actions below can cause a
  // difference.
  const before = structuredClone(editor.graph.nodes)
  setGeometry(island, 'y', 50)
  undoInIsland(island)
  deleteSelection(island)
  addQuickText(island)
  expect(editor.graph.nodes).toEqual(before)
})

test('a notice goes with the next edit, selection or tool, but not with a background change', async () => {
  const { island, editor, state } = await openIsland(withText())
  // Shows the notice anew for each action, since the one before may have cleared it.
  const noticeAfter = (action: () => void) => {
    showNotice(island, '操作失败')
    action()
    return state().noticeText
  }
  expect(noticeAfter(() => editor.select(['text']))).toBe('')
  expect(noticeAfter(() => setGeometry(island, 'x', 50))).toBe('')
  expect(noticeAfter(() => chooseTool(island, 'RECTANGLE'))).toBe('')
  // Marking the document dirty is no action of the user, so the message has to stay.
  expect(noticeAfter(() => markDocumentDirty(island))).toBe('操作失败')
})

test('the clean view sends undo and delete to the repair canvas, and choosing a tool exits it', async () => {
  const { island, editor, state, node } = await openIsland(withText())
  const undo = vi.spyOn(island.repairCanvases.clean, 'undo')
  const deletePaste = vi.spyOn(island.repairCanvases.clean, 'deletePaste')
  // Gives the layers an undoable step. That x is still 50 at the end shows that the undo went to
  // the repair canvas instead.
  editor.updateNodeWithUndo('text', { x: 50 })
  await switchResultView(island, 'clean')
  // The paste gives the deletion something to remove, and the unapplied edit is what blocks the
  // tool change further down.
  island.store.setState({ pendingPaste: new Blob(), hasUnappliedBitmapEdit: true })
  undoInIsland(island)
  deleteSelection(island)
  expect(undo).toHaveBeenCalledOnce()
  expect(deletePaste).toHaveBeenCalledOnce()
  expect(node('text').x).toBe(50)

  chooseTool(island, 'TEXT')
  expect(state()).toMatchObject({
    activeTool: 'HAND',
    noticeText: '请先应用或重置当前位图编辑，再切换工具。',
  })
  island.store.setState({ hasUnappliedBitmapEdit: false })
  // With the bitmap edit out of the way, the same call succeeds and also leaves the clean view.
  chooseTool(island, 'TEXT')
  expect(state()).toMatchObject({ activeTool: 'TEXT', viewMode: 'reconstructed' })
})

// The first canvas is large enough for the proportional size, 350 × 80. On the second, 70 × 8
// would result, so the minimums of 160 × 48 apply.
test.each([
  [
    { width: 1000, height: 1000 },
    { x: 100, y: 100, width: 350, height: 80, fontSize: 31 },
  ],
  [
    { width: 200, height: 100 },
    { x: 20, y: 10, width: 160, height: 48, fontSize: 18 },
  ],
])('quick text on a canvas of %j', async (canvas, expected) => {
  const { island } = await openIsland(layerDocument({ canvas }))
  addQuickText(island)
  expect(selectedNode(island)).toMatchObject({ ...expected, lineHeight: 1.2 * expected.fontSize })
})

describe('adding an image', () => {
  const file = new File([gradientPng({ width: 3, height: 1 }, 0)], 'photo')
  // Replaces the browser's decoder for one test and restores it afterwards, so that no stub
  // reaches the next test.
  function stubDecoder(decode: () => Promise<object>) {
    vi.stubGlobal('createImageBitmap', decode)
    onTestFinished(() => void vi.unstubAllGlobals())
  }

  test('it is scaled to fit, and stays an image through saves, deletion and undo', async () => {
    // The stub reports 3000 × 1000, which is scaled by 0.2 to the 600 × 200 expected below,
    // keeping the ratio of 3 to 1.
    stubDecoder(async () => ({ width: 3000, height: 1000, close() {} }))
    const { island, service } = await openIsland(withText())
    // Holding the save makes the image arrive while an earlier save is still under way.
    const release = service.holdNext(SAVE)
    addQuickText(island)
    void saveIfDirty(island)
    await uploadOverlayImage(island, file)
    // The id is noted now because the deletion takes the layer out of the selection.
    const { id } = selectedNode(island)!
    release()
    deleteSelection(island)
    await ensureSaved(island)
    // The deletion may already be saved, so the undo has to restore the image with its asset and
    // scale mode, which the next save then sends.
    undoInIsland(island)
    await ensureSaved(island)
    expect(service.node(id)).toMatchObject({
      type: 'image',
      asset_id: 'photo',
      image_scale_mode: 'fit',
      width: 600,
      height: 200,
    })
  })

  test.each(['canvas', 'panel'])(
    'an image that arrives while the user types on the %s is not selected',
    async (place) => {
      stubDecoder(async () => ({ width: 30, height: 10, close() {} }))
      const screen = fakeScreen()
      const { island, editor, state } = await openIsland(withText(), { renderer: true, screen })
      editor.select(['text'])
      // Not awaited yet, so that the typing begins while the upload is under way.
      const uploaded = uploadOverlayImage(island, file)
      if (place === 'canvas') editor.startTextEditing('text')
      else screen.isTyping.mockReturnValue(true)
      await uploaded
      expect([...editor.state.selectedIds]).toEqual(['text'])
      expect(editor.state.editingTextId).toBe(place === 'canvas' ? 'text' : null)
      // The image must still be added exactly once; only its selection is left out.
      const images = [...state().adapter.metadataByNodeId.values()].filter(
        ({ asset_id }) => asset_id === 'photo',
      )
      expect(images).toHaveLength(1)
    },
  )

  test.each([
    ['a file that is no image', 'ready', '无法读取这张图片，请换一张重试。'],
    ['an upload that ends during a separation', 'separating', '当前无法添加图片，请稍后重新添加。'],
  ])('%s adds nothing and says so', async (_, status, noticeText) => {
    // The first case fails in the decoder. In the second, decoding works, and the status set after
    // the start of the upload is what rejects the image.
    stubDecoder(async () => {
      if (status === 'ready') throw new Error('InvalidStateError')
      return { width: 10, height: 10, close() {} }
    })
    const { island, editor, state } = await openIsland(withText())
    const nodeCount = editor.graph.nodes.size
    const uploaded = uploadOverlayImage(island, file)
    island.store.setState({ currentDocument: { ...withText(), status } })
    await uploaded
    expect(editor.graph.nodes.size).toBe(nodeCount)
    expect(state()).toMatchObject({ uploading: false, saveState: 'saved', noticeText })
  })

  test('an image that only the browser can decode is rejected', async () => {
    stubDecoder(async () => ({ width: 10, height: 10, close() {} }))
    const { island, editor, state } = await openIsland(withText())
    const nodeCount = editor.graph.nodes.size
    // These bytes begin like an AVIF file. The stubbed decoder accepts anything, so the rejection
    // has to come from a check of the file itself.
    await uploadOverlayImage(island, new File(['\0\0\0\x1cftypavif'], 'photo'))
    expect(editor.graph.nodes.size).toBe(nodeCount)
    expect(state().noticeText).toBe('无法读取这张图片，请换一张重试。')
  })
})

test('a click edits a text at that character, if the text was selected and not dragged', async () => {
  const { island, editor } = await openIsland(withText(), { renderer: true })
  const { panX, panY, zoom } = editor.state
  const press = { x: panX + 51 * zoom, y: panY + 30 * zoom }
  const click = (dragged: number) => {
    // The press is handled before the selection, so it can tell whether the text was already
    // selected at that moment.
    const pending = beginTextClick(island, press)
    editor.select(['text'])
    if (pending) finishTextClick(island, pending, { ...press, x: press.x + dragged })
    return editor.state.editingTextId
  }
  // The first click only selects the text, the second moved 5 px and counts as a drag, and the
  // third moved 4 px, which is still a click.
  expect([click(0), click(5), click(4)]).toEqual([null, null, 'text'])
  expect(editor.textEditor?.state?.cursor).toBe(2)
})

test('without glyphs, the caret is estimated from average widths', () => {
  const node = textNode('', {
    fontSize: 20,
    letterSpacing: 1,
    width: 100,
    textAlignHorizontal: 'RIGHT',
  })
  // Cursor 5 stands before the last letter of the second line. That letter is taken as 11.6 px
  // wide plus 1 px of spacing, so the caret is 12.6 px from the right edge. Lines are 24 px high,
  // which puts the second one between 24 and 48.
  expect(caretFromAverageWidths(node, { text: 'ab\n汉字a', cursor: 5 })).toEqual({
    x: expect.closeTo(100 - 12.6),
    y0: 24,
    y1: 48,
  })
})
