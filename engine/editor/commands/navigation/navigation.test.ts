/*
 * Checks selection, hover hints, page switching and the viewport through the public editor, on a
 * fresh fixture for each test. Most expectations combine the resulting state with the events that
 * were emitted, so a superfluous event fails a test just as a wrong state does. Expected
 * coordinates follow from the fixture's default node size of 100 by 100 and a view whose center is
 * at (500, 400).
 */
import { describe, expect, test, vi } from 'vitest'
import { closeTo, RED } from '../../../document/testing/graph-fixture'
import type { FontLoader } from '../../../fonts/load-node-fonts'
import { createEditor } from '../../create-editor'
import { editorFixture } from '../../testing/editor-fixture'

describe('selection', () => {
  test('emits when the ids or their order change, and never mutates the old set', () => {
    const { editor, state, listen } = editorFixture()
    editor.select(['a', 'b'])
    const first = state.selectedIds
    const changes = listen('selection:changed')
    // With `true` the ids are toggled: b leaves and c joins, which gives a, c. The next call
    // selects the same ids in the same order and emits nothing, so only two changes are expected.
    editor.select(['b', 'c'], true)
    editor.select(['a', 'c'])
    editor.select(['c', 'a'])
    expect(changes).toEqual([
      [
        ['a', 'c'],
        ['a', 'b'],
      ],
      [
        ['c', 'a'],
        ['a', 'c'],
      ],
    ])
    expect([...first]).toEqual(['a', 'b'])
  })

  test('a click selects inside the entered container and keeps a selection that it hits', async () => {
    const { editor, graph, add, state, addRenderer } = editorFixture()
    const group = add('GROUP')
    const child = add('RECTANGLE', {}, group)
    const other = add('RECTANGLE', { x: 200, locked: true })
    const click = (x: number) => {
      editor.selectAtPoint(x, 50)
      return [...state.selectedIds]
    }
    // Before a renderer is added, a click hits nothing.
    expect(click(50)).toEqual([])
    await addRenderer()
    editor.selectAll()
    // The click hits only the group, but the group is part of the selection, so all of the
    // selection stays.
    expect(click(50)).toEqual([group.id, other.id])
    editor.enterContainer(group.id)
    // Inside the group, x = 50 now hits the child instead of the group, while x = 250 hits only
    // `other`, which is outside the entered container, and so clears the selection.
    expect([click(50), click(250)]).toEqual([[child.id], []])
    graph.deleteNode(group.id)
    // Deleting the entered group doesn't reset the state by itself here; the click must cope with
    // the stale id and then select at the top level again.
    expect([click(250), state.enteredContainerId]).toEqual([[other.id], null])
  })

  test('exitContainer goes up one level and selects what it left', () => {
    const { editor, add, state, listen } = editorFixture()
    const outer = add('FRAME')
    const inner = add('FRAME', {}, outer)
    const repaints = listen('repaint:requested')
    editor.enterContainer(inner.id)
    editor.exitContainer()
    expect([state.enteredContainerId, editor.getSelectedNode()?.id]).toEqual([outer.id, inner.id])
    editor.exitContainer()
    // Three repaints: one for entering and one for each exit. The selection changes add none.
    expect([state.enteredContainerId, editor.getSelectedNode()?.id, repaints.length]).toEqual([
      null,
      outer.id,
      3,
    ])
  })

  test('hover hints repaint only when they change', () => {
    const { editor, listen } = editorFixture()
    const repaints = listen('repaint:requested')
    // The first round repaints twice, once for each hint. The second passes a new but equal hover
    // object and repaints nothing. The third changes only `index` and repaints once, which makes
    // three.
    for (const index of [0, 0, 1]) {
      editor.setHoveredNode('a')
      editor.setAutoLayoutHover({ nodeId: 'a', kind: 'spacing', index })
    }
    expect(repaints).toHaveLength(3)
  })
})

describe('pages', () => {
  test('each page remembers its viewport and color', async () => {
    const { editor, page, add, state } = editorFixture()
    editor.pan(10, 20)
    editor.setPageColor(RED)
    editor.select([add('RECTANGLE').id])
    const secondId = editor.addPage()
    expect(editor.getNode(secondId)?.name).toBe('Page 2')
    expect(state).toMatchObject({
      currentPageId: secondId,
      panX: 0,
      pageColor: { g: 0.96 },
      selectedIds: new Set(),
    })
    await editor.switchPage(page.id)
    // This id belongs to the rectangle, not to a page, so the switch must leave the first page
    // showing.
    await editor.switchPage(page.childIds[0]!)
    expect(state).toMatchObject({
      currentPageId: page.id,
      panX: 10,
      pageColor: RED,
      loading: false,
    })
  })

  test('of two quick switches only the second loads its fonts', async () => {
    const loadFont = vi.fn<FontLoader>(async () => null)
    const editor = createEditor({ loadFont })
    // Each page uses a font family of its own, so the loader's calls tell which page asked for
    // them.
    const pageIds = ['First', 'Second'].map((fontFamily) => {
      const { id } = editor.graph.addPage(fontFamily)
      editor.graph.createNode('TEXT', id, { text: 'a', fontFamily })
      return id
    })
    // Both switches start before either is awaited, so the second overtakes the first before it
    // gets to its fonts.
    await Promise.all(pageIds.map(editor.switchPage))
    expect(loadFont.mock.calls.map(([family]) => family)).toEqual(['Second'])
  })

  test('deleting the current page shows its neighbor; the last page and other nodes stay', () => {
    const { editor, page, add, state } = editorFixture()
    const node = add('FRAME')
    // Each added page becomes the current one, so the third is showing when the deletions start.
    const [secondId, thirdId] = [editor.addPage(), editor.addPage()]
    editor.deletePage(node.id)
    // No page follows the third, so the one before it is shown.
    editor.deletePage(thirdId)
    expect(state.currentPageId).toBe(secondId)
    editor.deletePage(secondId)
    editor.deletePage(page.id)
    expect([state.currentPageId, editor.getLayerTree()]).toEqual([page.id, [{ node, depth: 0 }]])
  })

  test('movePage clamps the index and does not count internal pages', () => {
    const { editor, graph, page, add } = editorFixture()
    // The internal page sits between the two others: the second page has index 2 among the root's
    // children but index 1 among the pages. Index 9 is clamped to 1 and must then be translated to
    // 2.
    add('CANVAS', { internalOnly: true }, { id: graph.rootId })
    const secondId = editor.addPage()
    editor.movePage(page.id, 9)
    expect(editor.getPages().map(({ id }) => id)).toEqual([secondId, page.id])
  })
})

describe('viewport', () => {
  test('zooming is clamped and keeps the point under the cursor', () => {
    const { editor, state, listen } = editorFixture()
    editor.pan(0.1, 30)
    const anchor = editor.screenToCanvas(200, 100)
    const changes = listen('viewport:changed')
    editor.applyZoom(-1000, 200, 100)
    for (const zoom of [1000, 2000, 0.001]) editor.setZoomAroundPoint(zoom, 200, 100)
    // Four calls give three events: 1000 is clamped to 256, and 2000 ends at the same 256 and
    // changes nothing. The large first delta zooms only to 1.25.
    expect(changes.map(([{ zoom }]) => zoom)).toEqual([1.25, 256, 0.02])
    expect(editor.screenToCanvas(200, 100)).toEqual(closeTo(anchor))
    const center = editor.screenToCanvas(500, 400)
    editor.zoomTo100()
    expect([state.zoom, editor.screenToCanvas(500, 400)]).toEqual([1, closeTo(center)])
  })

  test('fitting centers the content with a margin, also a rotated selection', () => {
    const { editor, add, state, listen } = editorFixture()
    const repaints = listen('repaint:requested')
    editor.zoomToFit()
    editor.zoomToSelection()
    // With an empty page and an empty selection there is nothing to fit, so the view stays as it
    // is.
    expect(repaints).toEqual([])
    const rotated = add(
      'RECTANGLE',
      { height: 50, rotation: 90 },
      add('FRAME', { x: 100, width: 1840 }),
    )
    editor.zoomToFit()
    // The frame's center is 100 + 1840 / 2 = 1020. At zoom 0.5 it is 920 wide on screen, which
    // leaves 40 on either side of a view 1000 wide.
    expect([state.zoom, editor.screenToCanvas(500, 400)]).toEqual([0.5, { x: 1020, y: 50 }])
    editor.select([rotated.id])
    editor.zoomToSelection()
    // Turning the 100 by 50 rectangle keeps its center at (50, 25) in the frame, so at (150, 25)
    // on the page. The zoom stops at 1 although the selection would fit at a larger one.
    expect([state.zoom, editor.screenToCanvas(500, 400)]).toEqual([1, { x: 150, y: 25 }])
  })
})
