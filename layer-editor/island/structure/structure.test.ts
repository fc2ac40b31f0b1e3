/*
 * Checks that edits, view switches and undo keep the island's fixed structure and store the right
 * thing. A test opens an island on a fixture document, changes the graph through the editor or the
 * island's own functions, and then compares nodes in the graph with the copies that the fake
 * service received. The two can differ on purpose, since a view hides layers in the graph that are
 * still saved as visible. `ensureSaved` therefore has to finish before an edit is looked up in the
 * service.
 */
import { describe, expect, test } from 'vitest'
import type { SceneGraph } from '../../../engine/document/graph/scene-graph'
import { SAVE } from '../../testing/fake-service'
import {
  BACKGROUND,
  layerDocument,
  layerNode,
  OVERLAY_GROUP,
  recognizedText,
  TEXT_GROUP,
  textLayer,
} from '../../testing/layer-documents'
import { openIsland } from '../../testing/open-island'
import { toggleLayerVisibility } from '../layer-list/toggle-layer'
import { buildViewGraph } from '../preview/build-view-graph'
import { ensureSaved } from '../sync/ensure-saved'
import { addQuickText } from '../tools/add-quick-text'
import { deleteSelection } from '../tools/delete-selection'
import { redoInIsland, undoInIsland } from '../tools/undo-redo'
import { switchView } from '../workspace/switch-view'

const SOURCE_GROUP = 'group-source-edits'
const texts = () => layerDocument({ nodes: [recognizedText('a', '甲'), recognizedText('b', '乙')] })

test('changes of the fixed structure are reverted, but a group may be hidden', async () => {
  const { island, editor, service, state, node } = await openIsland(texts())
  editor.updateNode(BACKGROUND, { x: 5, visible: false, locked: false })
  deleteSelection(island)
  expect(node(BACKGROUND)).toMatchObject({ x: 0, visible: true, locked: true })
  // `onNodeUpdated` does not mark the document dirty when the enforcement answers `'immutable'`,
  // so a reverted background leaves nothing to save.
  expect(state().saveState).toBe('saved')

  // One update mixes forbidden and allowed changes: name and width go back, while `visible`
  // survives and reaches the service.
  editor.updateNode(OVERLAY_GROUP, { name: 'renamed', width: 5, visible: false })
  await ensureSaved(island)
  expect(service.node(BACKGROUND)?.visible).toBe(true)
  expect(service.node(OVERLAY_GROUP)).toMatchObject({
    name: OVERLAY_GROUP,
    width: 1000,
    visible: false,
  })
})

describe('saved visibility', () => {
  test('a new layer shows the hidden group and panel that it goes into', async () => {
    const { island, service, state, node } = await openIsland(texts())
    toggleLayerVisibility(island, OVERLAY_GROUP)
    island.store.setState({ resultPanelVisible: false })
    addQuickText(island)
    await ensureSaved(island)
    expect([node(OVERLAY_GROUP).visible, service.node(OVERLAY_GROUP)?.visible]).toEqual([
      true,
      true,
    ])
    expect(state().resultPanelVisible).toBe(true)
  })

  test('a layer is saved as hidden when the user hides it, not when a view does', async () => {
    const { island, editor, service, node } = await openIsland(texts())
    toggleLayerVisibility(island, 'a')
    // This undo step is recorded while `b` is on screen and undone while the source view hides it.
    // The undo has to bring back x = 10 without making the layer visible there.
    editor.updateNodeWithUndo('b', { x: 99 })
    await switchView(island, 'source')
    undoInIsland(island)
    expect(node('b')).toMatchObject({ x: 10, visible: false })
    await ensureSaved(island)
    // In the graph `b` is hidden at this moment, yet it is saved as visible. Only `a`, which was
    // toggled by the user, is saved as hidden.
    expect([TEXT_GROUP, 'a', 'b'].map((id) => service.node(id)?.visible)).toEqual([
      true,
      false,
      true,
    ])
    await switchView(island, 'reconstructed')
    expect([node('a').visible, node('b').visible]).toEqual([false, true])
  })

  test('a layer undone in the other view and then redone is saved as visible', async () => {
    const { island, editor, service, node } = await openIsland(texts())
    addQuickText(island)
    const [id] = editor.state.selectedIds
    // The layer is removed while the source view is shown and comes back in the reconstructed one.
    // A flag from the hidden phase must not pass for the user's choice.
    await switchView(island, 'source')
    undoInIsland(island)
    await switchView(island, 'reconstructed')
    redoInIsland(island)
    await ensureSaved(island)
    expect([node(id!).visible, service.node(id!)?.visible]).toEqual([true, true])
  })
})

test('a preview shows its own view, and is invalidated only by what that view shows', async () => {
  const { island, editor, state } = await openIsland(texts())
  // Reduces a graph to what tells the views apart: the background's image and which of the two
  // groups is visible.
  const shown = (graph: SceneGraph) => ({
    image: graph.getNode(BACKGROUND)?.fills[0]?.imageHash,
    groups: [TEXT_GROUP, SOURCE_GROUP].filter((id) => graph.getNode(id)?.visible),
  })
  const hashOf = (assetId: string) => state().adapter.imageHashByAssetId.get(assetId)
  // Both changes touch recognized text, which only the reconstructed view shows, so that counter
  // reaches 2 and the source counter stays at 0.
  editor.updateNodeWithUndo('a', { text: '丙' })
  editor.graph.deleteNode('b')
  expect(state().previewRevisions).toEqual({ source: 0, reconstructed: 2 })

  await switchView(island, 'source')
  expect(shown(editor.graph)).toEqual({ image: hashOf('source'), groups: [SOURCE_GROUP] })
  // Built while the editor's own graph shows the source view, so the preview has to apply the
  // other view's background and visibility itself.
  const preview = buildViewGraph(island, 'reconstructed').graph
  expect(shown(preview)).toEqual({ image: hashOf('clean'), groups: [TEXT_GROUP] })
  expect(preview.getNode('a')?.visible).toBe(true)
  // In the source view the new text belongs to the source group, so the reconstructed counter
  // stays at 2.
  addQuickText(island)
  expect(state().previewRevisions.reconstructed).toBe(2)
  undoInIsland(island)
  const before = state().previewRevisions.reconstructed
  // The first undo took back the quick text. This one reverts the text of `a`, which the
  // reconstructed preview does show. The count is read between the two so that only the second is
  // measured.
  undoInIsland(island)
  expect(state().previewRevisions.reconstructed).toBeGreaterThan(before)
})

test.each([
  [false, 'source', OVERLAY_GROUP],
  [true, 'reconstructed', OVERLAY_GROUP],
  [true, 'source', SOURCE_GROUP],
] as const)(
  'separated %s, view %s: text drawn on the page goes into %s',
  async (separated, view, parent_id) => {
    const { island, editor, service } = await openIsland(
      layerDocument({ separated, canvas: { width: 2000, height: 1000 } }),
    )
    await switchView(island, view)
    editor.setTool('TEXT')
    const id = editor.createShape('TEXT', 30, 40, 100, 50)
    // The graph holds the line height as a length, 1.2 × 63 = 75.6, not as the factor.
    expect(editor.graph.getNode(id)?.lineHeight).toBeCloseTo(1.2 * 63)
    await ensureSaved(island)
    expect(service.node(id)).toMatchObject({
      parent_id,
      x: 30,
      y: 40,
      font: { family: 'Noto Sans SC', size: 63 },
    })
    // The group has to be saved along with the text, or the text's `parent_id` would name a node
    // that the service lacks.
    expect(service.node(parent_id)?.type).toBe('group')
  },
)

// The last column counts the saves that opening alone causes. Only the first row moves the box and
// needs one; the same separation with input revision 3 instead of 4 leaves it where it was.
test.each([
  ['separation', 'succeeded', 4, SOURCE_GROUP, 1],
  ['separation', 'succeeded', 3, OVERLAY_GROUP, 0],
  ['repeat', 'canceled', 4, OVERLAY_GROUP, 0],
  ['repeat', 'failed', 4, OVERLAY_GROUP, 0],
])(
  'after a %s that %s from revision %i, earlier overlays are in %s',
  async (id, status, input_document_revision, parent_id, saves) => {
    const document = layerDocument({ nodes: [layerNode('box', 'rectangle')] })
    document.active_separation = {
      id,
      status,
      run_id: '',
      attempt_count: 1,
      input_document_revision,
    }
    const { service } = await openIsland(document)
    expect([service.node('box')?.parent_id, service.count(SAVE)]).toEqual([parent_id, saves])
  },
)

test("a copy of recognized text is the user's layer, also when redone", async () => {
  const { island, editor, service } = await openIsland(texts())
  editor.select(['a'])
  editor.duplicateSelected()
  const [copyId] = editor.state.selectedIds
  // The copy comes back twice, once by redo and once by undoing its deletion, and must not return
  // to the recognized text's group either time. The original `b` makes the opposite check: undoing
  // its deletion puts it back into that group.
  undoInIsland(island)
  redoInIsland(island)
  deleteSelection(island)
  undoInIsland(island)
  editor.select(['b'])
  deleteSelection(island)
  undoInIsland(island)
  await ensureSaved(island)
  expect(service.node(copyId!)).toMatchObject({ parent_id: OVERLAY_GROUP, x: 30, y: 40 })
  expect(service.node('b')?.parent_id).toBe(TEXT_GROUP)
})

test('text is fitted at start-up: recognized text once, other text by growing', async () => {
  const pending = { text_fit: 'pending', width: 200, height: 100 }
  const nodes = [
    recognizedText('grows', '四个汉字', { ...pending, recognition: { source: 'ocr' } }),
    recognizedText('capped', '四个汉字', pending),
    recognizedText('shrinks', '四个汉字', { ...pending, width: 40 }),
    recognizedText('done', '四个汉字', { width: 40 }),
    textLayer('plain', '一\n二\n三', { height: 30, text_align_vertical: 'bottom' }),
  ]
  const { island, editor, service, state, node } = await openIsland(layerDocument({ nodes }), {
    renderer: true,
  })
  const sizes = ['grows', 'capped', 'shrinks', 'done'].map((id) => Math.round(node(id).fontSize))
  // Four full-width characters take four times the font size. `grows` fills its width of 200 at
  // 50, and `shrinks` fits 40 at 10. `capped` has the same box as `grows` but no `ocr` source, so
  // it stays at 20. `done` is not pending and keeps 20 although its text is wider than 40.
  expect(sizes).toEqual([50, 20, 10, 20])
  // Three lines of 24 need a height of 72, more than the 30 that the layer came with.
  expect(node('plain')).toMatchObject({ y: 20, height: 72 })
  // The fit has to be saved, but it is not a step that the user can undo.
  expect([state().saveState, editor.undo.canUndo]).toEqual(['dirty', false])
  await ensureSaved(island)
  expect(service.node('grows')).toMatchObject({ text_fit: 'done', line_height: 1.2 })
})
