/*
 * Checks the layer tree against an editor with a small scene: how often it rebuilds, which rows a
 * canvas selection opens, what clicks select and enter, and where a dropped row lands. Each test
 * gets its own connected tree from `setUp`.
 */
import { expect, test } from 'vitest'
import { createEditor } from '../../editor/create-editor'
import { createScene, type NodeSpec } from '../../render/testing/scene-fixture'
import { dropRow } from './drop-row'
import { createLayerTreeStore } from './layer-tree-store'

const leaf = (id: string): NodeSpec => ({ type: 'RECTANGLE', id })
const frame = (id: string, ...children: NodeSpec[]): NodeSpec => ({ type: 'FRAME', id, children })

/**
 * The `internalOnly` frame never appears among the rows, yet `graph.flattenTree` lists it, so the
 * drop tests see it in their orders.
 */
function setUp() {
  const { graph, pageId } = createScene(
    leaf('a'),
    frame('outer', frame('inner', leaf('deep')), leaf('shallow')),
    { ...frame('internal', leaf('secret')), internalOnly: true },
    leaf('b'),
  )
  const editor = createEditor({ graph })
  const tree = createLayerTreeStore(editor)
  const disconnect = tree.connect()
  return {
    editor,
    graph,
    pageId,
    tree,
    disconnect,
    rows: () => tree.state.getState().visibleRows.map(({ node, level }) => `${level}:${node.id}`),
    selection: () => [...editor.state.selectedIds],
  }
}

test('a burst of structural changes costs one rebuild, a rename none', async () => {
  const { editor, graph, pageId, tree, rows, disconnect } = setUp()
  expect(rows()).toEqual(['1:a', '1:outer', '1:b'])
  for (let count = 0; count < 10; count++) graph.createNode('ELLIPSE', pageId)
  await Promise.resolve()
  editor.renameNode('a', 'Logo')
  // Creation makes version 1 and the burst version 2; `connect()` adds none because the scene
  // hasn't changed by then. The 13 items are a, outer and b plus ten ellipses.
  expect(tree.state.getState()).toMatchObject({
    treeVersion: 2,
    items: { length: 13, 0: { name: 'Logo' } },
  })

  // The deletion queues a rebuild, which disconnecting must cancel before the microtask runs.
  graph.deleteNode('a')
  disconnect()
  await Promise.resolve()
  expect(tree.state.getState().treeVersion).toBe(2)
})

test('a canvas selection reveals its row, also of a node that was just created', () => {
  const { editor, graph, tree, rows } = setUp()
  // No microtask runs between creation and selection, so the new row depends on the selection
  // handler flushing the pending rebuild.
  editor.select([graph.createNode('TEXT', 'inner', { id: 'new' }).id])
  expect(rows()).toEqual(['1:a', '1:outer', '2:inner', '3:deep', '3:new', '2:shallow', '1:b'])
  expect(tree.state.getState().scrollRequest).toEqual({ id: 'new' })
})

test('rows select alone, by toggle and by a range of visible rows', () => {
  const { tree, selection } = setUp()
  const { select, toggleExpand } = tree.actions
  select('b')
  select('a', { range: true })
  expect(selection()).toEqual(['a', 'outer', 'b'])
  // Deselects outer but makes it the anchor of the range below.
  select('outer', true)
  expect(selection()).toEqual(['a', 'b'])
  toggleExpand('outer')
  select('shallow', { range: true, additive: true })
  expect(selection()).toEqual(['a', 'b', 'outer', 'inner', 'shallow'])
  // The frame inner is still collapsed, so deep has no visible row and the range falls back to the
  // clicked node alone.
  select('deep', { range: true })
  expect(selection()).toEqual(['deep'])
})

test('a plain click enters the nearest container that is not protected', () => {
  const { editor, tree } = setUp()
  const enteredBy = (id: string, additive = false) => {
    tree.actions.select(id, additive)
    return editor.state.enteredContainerId
  }
  expect([enteredBy('deep'), enteredBy('a', true), enteredBy('a')]).toEqual([
    'inner',
    'inner',
    null,
  ])
  editor.state.protectedNodeIds = new Set(['outer'])
  expect([enteredBy('deep'), enteredBy('shallow')]).toEqual(['inner', null])
})

test.each([
  ['a', 'reorder-above', 'b', 'outer inner deep shallow internal secret a b'],
  ['a', 'reorder-below', 'outer', 'outer inner deep shallow a internal secret b'],
  ['b', 'reorder-below', 'a', 'a b outer inner deep shallow internal secret'],
  ['a', 'make-child', 'inner', 'outer inner deep a shallow internal secret b'],
  ['a', 'make-child', 'b', null],
  ['outer', 'reorder-above', 'deep', null],
] as const)('dropping %s as %s of %s', (source, type, target, order) => {
  const { editor, graph, pageId } = setUp()
  const treeOrder = () =>
    graph
      .flattenTree(pageId)
      .map(({ node }) => node.id)
      .join(' ')
  const before = treeOrder()
  // A null order means a refused drop, here into a rectangle or beside the frame's own descendant:
  // the tree must stay as it was.
  expect(dropRow(editor, source, target, type)).toBe(order !== null)
  expect(treeOrder()).toBe(order ?? before)
})
