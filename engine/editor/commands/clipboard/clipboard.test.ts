/*
 * Runs copy, paste, duplicate and file placement on editors built by the fixture, then checks the
 * graph, the selection and the undo labels. The `copy` helper selects nodes and collects what a
 * copy event would receive: the engine's HTML, the names and Figma's HTML. Tests pass either HTML
 * to `pasteFromHTML`, in the same editor or in a second one that stands for another document.
 * Expected positions follow from 100 by 100 default nodes, an offset of 20 for the engine's
 * format, and centering for Figma's format or a given point.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { omitKeys } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import { closeTo, geometryPath, redFills } from '../../../document/testing/graph-fixture'
import { loadTestFonts } from '../../../fonts/testing/test-fonts'
import { encodePng } from '../../../render/testing/scene-fixture'
import { createEditor, type Editor } from '../../create-editor'
import { undoLabels } from '../../input/testing/input-fixture'
import { documentState, editorFixture } from '../../testing/editor-fixture'

beforeAll(loadTestFonts)

/**
 * Everything but the type and the hash comes from the red fill, so the paint is complete enough to
 * be compared field by field.
 */
const imageFill = (imageHash: string) => ({ ...redFills()[0]!, type: 'IMAGE' as const, imageHash })

/** Copies the nodes, then calls `afterCopy` as a cut would: without waiting. */
async function copy(editor: Editor, nodes: SceneNode[], afterCopy = () => {}) {
  // Both HTML formats are written under the same type, so they are told apart by order: the
  // engine's HTML, the names, then Figma's HTML.
  const writes: string[] = []
  editor.select(nodes.map(({ id }) => id))
  // The command runs up to its first await before it returns the promise, so the first two writes
  // are already in the list on the next line.
  const done = editor.writeCopyData({ setData: (_type, data) => void writes.push(data) })
  const [own = '', names] = writes
  // The Figma format is still pending here, so a change made by this callback shows whether that
  // format was taken from a snapshot.
  afterCopy()
  await done
  return { own, names, figma: writes[2] ?? '' }
}

test('a tree pasted into another editor is equal but for ids and the offset', async () => {
  const { editor, graph, add } = editorFixture()
  const hash = editor.storeImage(Uint8Array.of(1, 2, 3))
  const frame = add('FRAME', { name: 'Card', x: 5, y: 6, fills: [imageFill(hash)] })
  const vector = add('VECTOR', { x: 7, fillGeometry: [geometryPath(['moveTo', 1, 2])] }, frame)
  // The vector is selected along with its parent, but copied just once as part of it. That is why
  // the names hold a single line.
  const { own, names } = await copy(editor, [frame, vector])
  expect(names).toBe('Card')

  const target = editorFixture()
  await target.editor.pasteFromHTML(own)
  const pasted = target.graph.flattenTree(target.page.id).map(({ node }) => node)
  const content = (node: SceneNode) => omitKeys(node, ['id', 'parentId', 'childIds'])
  // The offset of 20 applies to the top node alone: 5 and 6 become 25 and 26, while the vector
  // keeps its x of 7 within the frame.
  expect(pasted.map(content)).toEqual([{ ...frame, x: 25, y: 26 }, vector].map(content))
  expect(target.graph.images).toEqual(graph.images)
  expect([[...target.state.selectedIds], undoLabels(target.editor)]).toEqual([
    [pasted[0]!.id],
    ['Paste'],
  ])
})

test('a pasted instance follows its component, and in another document becomes a frame', async () => {
  const { editor, graph, page, add } = editorFixture()
  const component = add('COMPONENT')
  const label = add('TEXT', { text: 'OK', fills: redFills() }, component)
  const instance = graph.createInstance(component.id, page.id)!
  const blue = { r: 0, g: 0, b: 1, a: 1 }
  // The fill's opacity replaces the alpha of its variable.
  const color = { ...blue, a: 0.5 }
  const variable = graph.createVariable('brand', 'COLOR', graph.createCollection('').id, color)
  // The binding sits on the label inside the instance, not on the component's label, so the paste
  // has to carry a variable link that belongs to a nested node.
  editor.bindVariable(instance.childIds[0]!, 'fills/0/color', variable.id)
  const { own } = await copy(editor, [instance])

  // Node ids start again in every window.
  const other = editorFixture()
  // The second document gets unrelated nodes with the very ids of the component and its label. A
  // link kept by the paste would then find a wrong component instead of none.
  const price = other.graph.createNodeWithId(component.id, 'COMPONENT', other.page.id)
  other.graph.createNodeWithId(label.id, 'TEXT', price.id)
  for (const target of [editor, other.editor]) {
    await target.pasteFromHTML(own)
    // In the first editor this edits the real component's label, in the other one the unrelated
    // text that shares its id.
    target.updateNode(label.id, { text: '19.99' })
    // Yielding once lets the scheduled component sync run before the result is checked.
    await Promise.resolve()
    const pasted = target.getSelectedNode()!
    const isLinked = target === editor
    // The linked copy takes the new text and keeps its stored red fill beside the binding. The
    // foreign copy keeps its text and gets the color that was shown, with alpha 1 instead of the
    // variable's 0.5.
    expect([pasted, ...target.graph.getChildren(pasted.id)]).toMatchObject([
      { type: isLinked ? 'INSTANCE' : 'FRAME' },
      { text: isLinked ? '19.99' : 'OK', fills: isLinked ? redFills() : [{ color: blue }] },
    ])
  }
})

test('a nested instance that is pasted alone follows the bound paints of its component', async () => {
  const { editor, graph, page, add } = editorFixture()
  const [button, card] = [add('COMPONENT'), add('COMPONENT')]
  const star = add('STAR', { fills: redFills() }, button)
  const white = { r: 1, g: 1, b: 1, a: 1 }
  const variable = graph.createVariable('ink', 'COLOR', graph.createCollection('').id, white)
  editor.bindVariable(star.id, 'fills/0/color', variable.id)
  // The button's instance lies in the card component, so an instance of the card contains a nested
  // instance, which is then copied without the card around it.
  graph.createInstance(button.id, card.id)
  const outer = graph.createInstance(card.id, page.id)!
  const { own } = await copy(editor, graph.getChildren(outer.id))
  await editor.pasteFromHTML(own)
  const pasted = editor.getSelectedNode()!
  // The pasted star has to take this change from the button component, which it could not do if
  // the paste had turned the bound white paint into an override.
  editor.updateNode(star.id, { fills: [] })
  await Promise.resolve()
  expect(graph.getChildren(pasted.id)).toMatchObject([{ fills: [] }])
})

test('a paste never overwrites an image, and other HTML changes nothing', async () => {
  const { editor, graph, add } = editorFixture()
  graph.images.set('f070', Uint8Array.of(1))
  const { own } = await copy(editor, [add('RECTANGLE', { fills: [imageFill('f070')] })])
  // The payload was written with byte 1, so the store now holds different bytes under the same
  // hash.
  graph.images.set('f070', Uint8Array.of(2))
  // This HTML matches neither format, so the paste ends before any node or undo entry is made.
  await editor.pasteFromHTML('<p>Hello</p>')
  expect(undoLabels(editor)).toEqual([])
  await editor.pasteFromHTML(own)
  expect(graph.images.get('f070')).toEqual(Uint8Array.of(2))
  // With nothing selected there are no writes. `names` is then undefined, which `toEqual` treats
  // like an absent key.
  expect(await copy(editor, [])).toEqual({ own: '', figma: '' })
})

test('a paste is centered on the page point, in the selected frame or beside the selected leaf', async () => {
  const { editor, graph, add } = editorFixture()
  const frame = add('FRAME', { x: 300, y: 40, rotation: 90 })
  const { own } = await copy(editor, [add('STAR', { width: 20, height: 10 })])
  editor.select([frame.id])
  // The first round pastes into the selected frame. Its star is then selected, and as a leaf it
  // sends the second paste to its parent, the same frame.
  for (const count of [1, 2]) {
    await editor.pasteFromHTML(own, { x: 330, y: 60 })
    expect(frame.childIds).toHaveLength(count)
    // The frame's rotation must not move the center: 330 - 10 = 320 and 60 - 5 = 55 for a star of
    // 20 by 10.
    expect(graph.getBoxOrigin(frame.childIds.at(-1)!)).toEqual(closeTo({ x: 320, y: 55 }))
  }
})

test('copies are pasted beside one selected original, on the page for several, and into another frame where they are seen', async () => {
  const { editor, graph, page, add } = editorFixture()
  const parent = add('FRAME', { width: 900 })
  const frames = [add('FRAME', { x: 500 }, parent), add('FRAME', { x: 700 }, parent)]
  const { own, figma } = await copy(editor, frames.slice(0, 1))
  // The first paste lands beside the selected original at 500 + 20 = 520. The second finds the
  // first copy selected and must go beside it, not inside it, with the same x.
  for (const html of [own, own]) await editor.pasteFromHTML(html)
  editor.select([parent.id])
  // The view's center lies below the parent's box, so the copy is centered in the parent instead:
  // 900 / 2 - 50 = 400. The second paste recognizes the first by the copy's key and goes beside
  // it.
  for (const html of [figma, figma]) await editor.pasteFromHTML(html)
  const pair = await copy(editor, frames)
  // Two nodes are selected, so there is no single node to paste beside and the page becomes the
  // parent.
  await editor.pasteFromHTML(pair.own)
  expect(graph.getChildren(parent.id).map(({ x }) => x)).toEqual([500, 700, 520, 520, 400, 400])
  expect(editor.getSelectedNodes()).toMatchObject([520, 720].map((x) => ({ parentId: page.id, x })))

  const [small, locked] = [add('FRAME'), add('FRAME', { locked: true }, parent)]
  editor.select([small.id])
  // At 520 the copy would lie outside this frame of width 100, so it is centered there: 50 - 50 =
  // 0.
  await editor.pasteFromHTML(own)
  expect(graph.getChildren(small.id)).toMatchObject([{ x: 0, y: 0 }])
  editor.select([locked.id])
  // A locked container takes no new nodes, so the copy goes to the container's own parent.
  await editor.pasteFromHTML(own)
  expect([locked.childIds, editor.getSelectedNode()?.parentId]).toEqual([[], parent.id])
})

test('a paste or file at a point outside the selected frame is centered there', async () => {
  const { editor, graph, page, add, addRenderer } = editorFixture()
  await addRenderer()
  const frame = add('FRAME', { x: 10 })
  const { own, figma } = await copy(editor, [add('STAR', { width: 20, height: 10 })])
  editor.select([frame.id])
  // The frame spans 10 to 110, so the point lies outside it. As the frame does not clip, it
  // remains the parent, and the local x is 330 - 10 - 10 = 310.
  for (const html of [own, figma]) await editor.pasteFromHTML(html, { x: 330, y: 60 })
  editor.select([frame.id])
  await editor.placeFiles([png('a.png', 20, 10)], 330, 60)
  const placed = { x: 310, y: 55 }
  expect(graph.getChildren(frame.id)).toMatchObject([placed, placed, placed])
  // A frame that clips would hide them.
  graph.updateNode(frame.id, { clipsContent: true })
  editor.select([frame.id])
  await editor.placeFiles([png('a.png', 20, 10)], 330, 60)
  // On the page no frame offset is subtracted, so x is 320 rather than 310.
  expect(editor.getSelectedNode()).toMatchObject({ parentId: page.id, x: 320, y: 55 })

  // A locked page has no parent to fall back on, so it still receives the paste.
  graph.updateNode(page.id, { locked: true })
  editor.clearSelection()
  await editor.pasteFromHTML(own)
  expect(editor.getSelectedNode()?.parentId).toBe(page.id)
})

test("paste to replace takes the first replaced node's index and their common center, and keeps locked nodes", async () => {
  const { editor, graph, add } = editorFixture()
  const frame = add('FRAME', { x: 1000 })
  const [a, b, c, locked] = [0, 100, 200, 900].map(
    (x) => add('RECTANGLE', { x, locked: x === 900 }, frame).id,
  )
  const { own } = await copy(editor, [add('STAR', { width: 20, height: 20 })])
  const before = documentState(graph)
  // The first selected node, c, sets the index. The star goes in at 2 while the old nodes still
  // exist, giving a, b, star, c, locked, and the removal of a and c leaves b, star, locked.
  editor.select([c!, a!, locked!])
  await editor.pasteFromHTML(own, null, { replaceSelection: true })
  // The boxes of a and c together span 0 to 300 by 0 to 100. Their center is 150, 50, and
  // subtracting half of the star's 20 gives 140, 40.
  expect(graph.getChildren(frame.id)).toMatchObject([
    { id: b },
    { type: 'STAR', x: 140, y: 40 },
    { id: locked },
  ])
  expect(undoLabels(editor)).toEqual(['Paste to replace'])
  editor.undoAction()
  // Undo also brings back the selection in its old order, with the locked node that was not
  // replaced.
  expect([documentState(graph), [...editor.state.selectedIds]]).toEqual([before, [c, a, locked]])
})

test('an edit of an instance right after copying it is not in the copy', async () => {
  const { editor, graph, page, add } = editorFixture()
  const component = add('COMPONENT')
  add('TEXT', { text: 'OK' }, component)
  const instance = graph.createInstance(component.id, page.id)!
  const label = instance.childIds[0]!
  editor.updateNodeWithUndo(label, { text: 'Buy' })
  // The second edit happens before the Figma format is written, so that format must come from
  // copied overrides and nodes, not from the live ones.
  const { figma } = await copy(editor, [instance], () =>
    editor.updateNodeWithUndo(label, { text: 'Later' }),
  )
  await editor.pasteFromHTML(figma)
  expect(graph.flattenTree(editor.getSelectedNode()!.id)[0]!.node.text).toBe('Buy')
})

test('a cut writes both formats as the nodes were; the Figma one pastes at the center of the view', async () => {
  const { editor, graph, add } = editorFixture()
  const frame = add('FRAME', { name: 'Card' })
  add('TEXT', { text: 'Hello' }, frame)
  // The frame is deleted while the Figma format is still pending, as in a cut.
  const { own, figma } = await copy(editor, [frame], editor.deleteSelected)
  // The engine's format adds 20 to the original 0, 0. Figma's is centered on the view's center at
  // 500, 400, and half of 100 is subtracted from each.
  for (const [html, x, y] of [
    [own, 20, 20],
    [figma, 450, 350],
  ] as const) {
    // With the first pasted frame still selected, the Figma paste would go inside it, since the
    // two formats have different copy keys.
    editor.clearSelection()
    await editor.pasteFromHTML(html)
    const pasted = editor.getSelectedNode()!
    expect([pasted, ...graph.getChildren(pasted.id)]).toMatchObject([
      { name: 'Card', x, y },
      { text: 'Hello' },
    ])
  }
})

test.each([
  [
    'returns one',
    async (_key: string, [hash]: string[]) => new Map([[hash!, Uint8Array.of(1)]]),
    1,
  ],
  ['fails', () => Promise.reject(new Error('offline')), 2],
  ['is absent', null, 2],
])('missing images are reported when the resolver %s', async (_name, resolve, missing) => {
  // `using` restores the console when the test ends. The spy keeps the warning of the rejecting
  // resolver out of the output.
  using _warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const source = editorFixture()
  // Equal bytes have equal hashes, so three fills refer to two images. Totals count distinct
  // images, not fills.
  const fills = [1, 2, 2].map((byte) => imageFill(source.editor.storeImage(Uint8Array.of(byte))))
  const { figma } = await copy(source.editor, [source.add('RECTANGLE', { fills })])
  // The new editor's store is empty, so both images are missing until the resolver supplies them.
  const editor = createEditor({ resolveFigmaClipboardImages: resolve })
  const onMissing = vi.fn()
  editor.onEditorEvent('clipboard:images-missing', onMissing)
  await editor.pasteFromHTML(figma)
  // A failed request counts as attempted and an absent resolver does not, though both leave two
  // images missing. The event comes once for the whole paste.
  expect(onMissing.mock.calls).toEqual([[{ total: 2, missing, fetchAttempted: resolve !== null }]])
})

test('a duplicate in an auto layout frame takes its place in the flow', () => {
  const { editor, graph, add } = editorFixture()
  const row = add('FRAME', { layoutMode: 'HORIZONTAL' })
  editor.select([add('STAR', {}, row).id])
  const lefts = () => graph.getChildren(row.id).map(({ x }) => x)
  editor.duplicateSelected()
  // The duplicate is created at 20, then layout moves it behind the first star, whose width is
  // 100.
  expect(lefts()).toEqual([0, 100])
  editor.undoAction()
  editor.redoAction()
  expect(lefts()).toEqual([0, 100])
})

test('duplicating a node and its child copies the node once', () => {
  const { editor, graph, page, add } = editorFixture()
  const frame = add('FRAME', { name: 'Card', x: 1 })
  // The star lies within the selected frame, so it is copied as part of the frame and gets no copy
  // of its own.
  editor.select([add('STAR', {}, frame).id, frame.id])
  editor.duplicateSelected()
  expect(editor.getSelectedNodes()).toMatchObject([{ name: 'Card copy', x: 21, y: 20 }])
  // Two frames and two stars; a separate copy of the star would make five.
  expect(graph.countDescendants(page.id)).toBe(4)
})

const png = (name: string, width: number, height: number) =>
  new File([new Uint8Array(encodePng(width, height, () => [0, 0, 0, 255]))], name, {
    type: 'image/png',
  })

test('image files are placed in a row around the point; unreadable files are skipped', async () => {
  const { editor, graph, add, addRenderer } = editorFixture()
  await addRenderer()
  const frame = add('FRAME', { x: 1000, y: 1000 })
  editor.select([frame.id])
  const broken = new File(['no image'], 'broken.png', { type: 'image/png' })
  // One file has broken image bytes and one is no image. Neither may leave a gap in the row, a
  // node or a stored image.
  const files = [
    png('a.b.png', 100, 10),
    broken,
    new File([''], 'notes.txt'),
    png('wide.png', 5000, 25),
  ]
  await editor.placeFiles(files, 1000, 1000)
  const placed = graph.getChildren(frame.id)
  // 5000 by 25 shrinks to 4096 by 20. With a gap of 20 the row is 100 + 20 + 4096 = 4216 wide, so
  // it starts at -2108 and the second image at -1988. The point is the frame's own origin, so
  // these are local coordinates. Only the last extension is dropped from a name.
  expect(placed).toMatchObject([
    { name: 'a.b', x: -2108, y: -10, width: 100, height: 10 },
    { name: 'wide', x: -1988, y: -10, width: 4096, height: 20 },
  ])
  expect([...graph.images.keys()]).toEqual(placed.map(({ fills }) => fills[0]!.imageHash))
  expect(undoLabels(editor)).toEqual(['Place files'])
})

test('an error while placing removes the nodes that were created', async () => {
  const { editor, page, addRenderer } = editorFixture()
  await addRenderer()
  // The first image has its node by the time the second one fails, so there is something to roll
  // back.
  editor.onEditorEvent('node:created', ({ name }) => {
    if (name === 'b') throw new Error('listener failed')
  })
  await expect(
    editor.placeImageFiles([png('a.png', 1, 1), png('b.png', 1, 1)], 0, 0),
  ).rejects.toThrow()
  // The error reaches the caller, yet neither a node nor an undo entry is left of the
  // half-finished placement.
  expect([page.childIds, undoLabels(editor)]).toEqual([[], []])
})
