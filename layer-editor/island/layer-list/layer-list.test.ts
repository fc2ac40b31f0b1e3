/*
 * Checks the layer list from the row order through filtering and selection to the lock and
 * visibility toggles. The tests address rows by the label that a user sees, and the rows are
 * rebuilt from the current graph on each query, so no test holds outdated rows. Most tests share
 * one document with two recognized texts and a rectangle, of which one text is flagged for review.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { buildLayerTreeItems } from '../../../engine/view/layer-tree/layer-tree-items'
import { layerDocument, layerNode, recognizedText, TEXT_GROUP } from '../../testing/layer-documents'
import { openIsland } from '../../testing/open-island'
import { filterLayerRows, rowLabel } from './filter-layer-rows'
import { isRowSelected, selectLayerRow } from './select-layer-row'
import { toggleLayerLock, toggleLayerVisibility, toggleRowVisibility } from './toggle-layer'

async function open(separated = true) {
  const nodes = [
    recognizedText('a', 'Hello World'),
    recognizedText('b', '小字', { needs_review: true }),
    layerNode('hello', 'rectangle'),
  ]
  const opened = await openIsland(layerDocument({ nodes, separated }))
  const { island, editor } = opened
  const rows = () =>
    filterLayerRows(island, buildLayerTreeItems(editor.graph, editor.state.currentPageId).items)
  // Searches the filtered rows, so a row hidden by a search cannot be clicked or toggled here.
  const row = (label: string) => rows().find((candidate) => rowLabel(island, candidate) === label)!
  return {
    ...opened,
    row,
    outline: () => rows().map((each) => `${each.level} ${rowLabel(island, each)}`),
    // Gives names, not labels: the text shown as 小字 is listed as `b`.
    selected: () =>
      rows()
        .filter((each) => isRowSelected(island, each))
        .map(({ name }) => name),
    click: (label: string, additive = false) =>
      selectLayerRow(island, row(label), (id, toggle) => editor.select([id], toggle), additive),
  }
}

// The background has one row before separation and two after it, under different names. The
// separated document has no source edit group yet, so its 原图用户图层 row is the virtual one.
test.each([
  [
    false,
    [
      '0 原图画布',
      '1 原始图片',
      '1 group-ai-text',
      '2 Hello World',
      '2 小字',
      '1 原图用户图层',
      '2 hello',
    ],
  ],
  [
    true,
    [
      '0 原图画布',
      '1 原图',
      '1 原图用户图层',
      '0 图文编辑画布',
      '1 无字背景',
      '1 group-ai-text',
      '2 Hello World',
      '2 小字',
      '1 group-user-overlay',
      '2 hello',
    ],
  ],
])('the rows of a document, separated: %s', async (separated, expected) => {
  expect((await open(separated)).outline()).toEqual(expected)
})

test('search and review filter keep matching texts and their ancestors', async () => {
  const { island, editor, state, outline } = await open()
  // Spaces and case are dropped on both sides, so this looks for "hellow" in "helloworld". The
  // rectangle `hello` stays out because only texts can match.
  island.store.setState({ layerSearchText: 'hel LOw' })
  expect(outline()).toEqual(['0 图文编辑画布', '1 group-ai-text', '2 Hello World'])
  island.store.setState({ reviewOnly: true })
  // The one text that matches the search is not flagged, and both conditions must hold.
  expect(outline()).toEqual([])
  island.store.setState({ layerSearchText: '' })
  expect(outline().at(-1)).toBe('2 小字')
  editor.graph.deleteNode('b')
  // `b` was the only flagged text, so the filter must not stay on with nothing to show.
  expect(state().reviewOnly).toBe(false)
})

test("a click switches to the row's view and selects it", async () => {
  const { island, state, click, selected } = await open()
  // The source section also has a row for the background, but it does not count as selected in
  // this view.
  expect(selected()).toEqual(['无字背景'])
  await click('小字')
  await click('hello', true)
  expect(selected()).toEqual(['b', 'hello'])
  // This row is virtual, so the click creates the group, and that alone must leave the document
  // saved.
  await click('原图用户图层')
  expect([state().viewMode, state().saveState, selected()]).toEqual([
    'source',
    'saved',
    ['原图用户图层'],
  ])
  await click('原图画布')
  expect(selected()).toEqual(['原图画布'])

  const notice = '请先应用或重置当前位图编辑，再切换视图。'
  for (const viewMode of ['source', 'clean'] as const) {
    // The unapplied bitmap edit blocks the switch, so the row selected before the loop stays
    // selected.
    island.store.setState({ viewMode, hasUnappliedBitmapEdit: true, noticeText: '' })
    await click('小字')
    expect([state().viewMode, selected(), state().noticeText]).toEqual([
      viewMode,
      ['原图画布'],
      notice,
    ])
  }
})

test('locking or hiding a text ends its edit on the canvas, but no other', async () => {
  const { island, editor } = await open()
  editor.startTextEditing('a')
  // `hello` is not the layer being edited, so the edit of `a` goes on.
  toggleLayerLock(island, 'hello')
  toggleLayerVisibility(island, 'hello')
  expect(editor.state.editingTextId).toBe('a')
  toggleLayerLock(island, 'a')
  expect([editor.state.editingTextId, editor.graph.getNode('a')?.locked]).toEqual([null, true])
  editor.startTextEditing('b')
  // Hides the parent group, which has to end the edit of the text inside it.
  toggleLayerVisibility(island, TEXT_GROUP)
  expect(editor.state.editingTextId).toBe(null)
})

test('hiding the current panel switches to the other one, and is remembered', async () => {
  // The map outlives each island, so a later `open` reads what an earlier one stored.
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: stored.get.bind(stored),
    setItem: stored.set.bind(stored),
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  const { island, state, row, click, selected } = await open()
  await click('原图')
  await toggleRowVisibility(island, row('原图'))
  // This background row stands for a layer, not a panel, and the document must stay saved.
  await toggleRowVisibility(island, row('无字背景'))
  expect([state().viewMode, state().saveState, selected()]).toEqual(['reconstructed', 'saved', []])
  const reopened = await open()
  expect(reopened.state()).toMatchObject({ sourcePanelVisible: false, resultPanelVisible: true })
  for (const label of ['图文编辑画布', '原图画布']) {
    await toggleRowVisibility(reopened.island, reopened.row(label))
  }
  // Otherwise the next layer would go into the hidden panel.
  expect([reopened.state().viewMode, (await open()).state().viewMode]).toEqual(['source', 'source'])
})
