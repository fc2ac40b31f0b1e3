/*
 * Tests text editing from the first click to the undo entry it leaves, with a real renderer and
 * loaded fonts. An edit lives partly in the text editor and partly in the node, and committing it
 * must merge both into one step. The cases cover changes that interrupt an edit, texts inside
 * instances, a lost canvas and loading fonts. The last group follows a newly drawn text, whose
 * creation and first content form a single step.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { fontManager } from '../../../fonts/font-manager'
import { loadTestFonts } from '../../../fonts/testing/test-fonts'
import { setTextMeasurer } from '../../../layout/text-measurer'
import { loadGraphicsLibrary } from '../../../render/library/graphics-library'
import { CanvasRenderer } from '../../../render/renderer/canvas-renderer'
import { createEditor, type Editor } from '../../create-editor'
import { createCanvasInputController } from '../../input/canvas-input-controller'

let editor: Editor

/**
 * A surface of 8 by 8 is enough, since the tests look at boxes and carets and not at pixels.
 */
async function addCanvas(): Promise<CanvasRenderer> {
  const library = await loadGraphicsLibrary()
  const renderer = new CanvasRenderer(library, library.MakeSurface(8, 8)!)
  await renderer.loadFonts()
  editor.setGraphicsLibrary(library, renderer)
  return renderer
}

/**
 * A character is as wide as the font size here, so the default box of 20 by 30 fits exactly one
 * character on one line.
 */
function addText(fields: NodeChanges = {}, parentId = editor.state.currentPageId) {
  return editor.graph.createNode('TEXT', parentId, {
    text: '中',
    fontSize: 20,
    lineHeight: 30,
    width: 20,
    height: 30,
    ...fields,
  })
}

/** Types as the text input does: into the text editor, and into the node without undo. */
function type(text: string) {
  const textEditor = editor.textEditor!
  const id = textEditor.nodeId!
  textEditor.insert(text, editor.getNode(id)!)
  editor.graph.updateNode(id, { text: textEditor.state!.text })
}

beforeAll(loadTestFonts)
beforeEach(async () => {
  editor = createEditor()
  await addCanvas()
})
// The edit is committed while its renderer still exists. The text measurer is shared by the whole
// module, so it is reset to keep it from reaching the next test.
afterEach(() => {
  editor.commitTextEdit()
  for (const renderer of editor.canvasRenderers) renderer.destroy()
  setTextMeasurer(null)
})

test.each([
  ['WIDTH_AND_HEIGHT', { width: 60, height: 30 }],
  ['HEIGHT', { width: 20, height: 90 }],
  ['NONE', { width: 20, height: 30 }],
] as const)('an edit of %s text is one undo step, its size included', (textAutoResize, size) => {
  const figmaDerivedTextGlyphs = [{ commandsBlob: new Uint8Array(), x: 0, y: 0, fontSize: 20 }]
  const node = addText({ textAutoResize, figmaDerivedTextGlyphs })
  editor.startTextEditing(node.id)
  type('文')
  type('字')
  editor.commitTextEdit()
  const edited = { text: '中文字', figmaDerivedTextGlyphs: null, ...size }
  expect(node).toMatchObject(edited)
  expect(editor.undo.undoLabel).toBe('Edit text')
  editor.undoAction()
  expect(node).toMatchObject({ text: '中', width: 20, height: 30, figmaDerivedTextGlyphs })
  editor.redoAction()
  expect(node).toMatchObject(edited)
})

// The odd height of 77 would change if the box were fitted again, so it proves that an unchanged
// text keeps its box.
test('an edit that changes nothing, or whose node is gone, ends with a render and no entry', () => {
  const [kept, deleted] = [addText({ textAutoResize: 'HEIGHT', height: 77 }), addText()]
  const editingIds: unknown[] = []
  editor.startTextEditing(kept.id)
  editor.startTextEditing(deleted.id)
  type('文')
  editor.graph.deleteNode(deleted.id)
  // Records the editing id at each render request. The single null shows that the id is cleared
  // before the render is requested, and that starting on a page, which is no text, requests
  // nothing.
  editor.onEditorEvent('render:requested', () => editingIds.push(editor.state.editingTextId))
  editor.commitTextEdit()
  editor.startTextEditing(editor.state.currentPageId)
  expect(editingIds).toEqual([null])
  expect([editor.undo.canUndo, editor.textEditor?.isActive, kept.height]).toEqual([
    false,
    false,
    77,
  ])
})

test('starting another edit commits a change of the style runs alone', () => {
  const node = addText()
  editor.startTextEditing(node.id)
  // Goes straight to the graph without an undo entry, so the commit has to notice the new runs
  // although the text is the same.
  editor.graph.updateNode(node.id, {
    styleRuns: [{ start: 0, length: 1, style: { italic: true } }],
  })
  editor.startTextEditing(addText().id)
  editor.undoAction()
  expect(node.styleRuns).toEqual([])
})

test.each<[string, (node: SceneNode) => unknown]>([
  ['another tool', () => editor.setTool('RECTANGLE')],
  ['another page', () => editor.addPage()],
  ['aligning', ({ id }) => editor.alignNodes([id], 'horizontal', 'max')],
  ['grouping', ({ id }) => editor.wrapSelectionInContainer('GROUP', [{ id }])],
])('%s commits the edit first', (_change, change) => {
  const node = addText({ x: 5 })
  editor.startTextEditing(node.id)
  type('文')
  change(node)
  // The edit is the first entry on the stack, below whatever the change itself recorded. Undoing
  // everything must then restore both the text and the position.
  expect([editor.state.editingTextId, editor.undo.undoStack[0]?.label]).toEqual([null, 'Edit text'])
  while (editor.undo.canUndo) editor.undoAction()
  expect(node).toMatchObject({ text: '中', x: 5 })
})

test('text inside an instance becomes an override', () => {
  const { graph, state } = editor
  const component = graph.createNode('COMPONENT', state.currentPageId)
  addText({}, component.id)
  const instance = graph.createInstance(component.id, state.currentPageId)!
  const textId = instance.childIds[0]!
  editor.startTextEditing(textId)
  type('文')
  editor.commitTextEdit()
  // The key joins the id of the text inside the instance with the field's name. Undo removes the
  // key instead of storing the old text under it.
  expect(instance.overrides).toEqual({ [`${textId}:text`]: '中文' })
  editor.undoAction()
  expect(instance.overrides).toEqual({})
})

// The second character is typed while there is no canvas. The new one has to lay out both, which
// puts the caret at 2 × 20 = 40, and the width of 100 keeps them on one line.
test('an edit continues after its canvas was recreated', async () => {
  const old = editor.renderer!
  editor.startTextEditing(addText({ width: 100 }).id)
  editor.removeCanvasRenderer(old)
  old.destroy()
  type('文')
  await addCanvas()
  expect(editor.textEditor?.getCaretRect()?.x).toBeCloseTo(40)
})

test('nodes stay hidden while their fonts load, and come back if loading fails', async () => {
  const node = addText({ fontWeight: 700, textPicture: new Uint8Array(1) })
  await editor.switchPage(editor.state.currentPageId)
  expect(fontManager.isStyleLoaded('Inter', 'Bold')).toBe(true)
  // The stored picture is dropped once all fonts of the node are there.
  expect(node.textPicture).toBeNull()
  expect(await editor.loadFontsForNodes([addText({ fontFamily: 'Lost' }).id])).toEqual([
    ['Lost', 'Regular'],
  ])

  // A second editor on the same graph, whose loader rejects, so that the failure happens while the
  // node is hidden.
  const failing = createEditor({
    graph: editor.graph,
    loadFont: () => Promise.reject(new Error('broken')),
  })
  // Not awaited yet, because the node is hidden synchronously, before the loader's rejection
  // arrives.
  const loading = failing.loadFontsForNodes([node.id])
  expect(fontManager.isNodeBlocked(node.id)).toBe(true)
  await expect(loading).rejects.toThrow('broken')
  expect(fontManager.isNodeBlocked(node.id)).toBe(false)
})

describe('a new text', () => {
  /** Clicks with the text tool. */
  function startNewText(beforeRelease = () => {}): NodeId {
    const input = createCanvasInputController(editor)
    const origin = { x: 0, y: 0 }
    const click = { page: origin, screen: origin, client: origin, button: 0, shiftKey: false }
    // A history step while the button is held releases the input first, so the later release may
    // find the gesture already over.
    editor.onEditorEvent('history:will-change', input.release)
    editor.setTool('TEXT')
    input.press({ ...click, altKey: false })
    beforeRelease()
    input.release()
    // Null in spite of the assertion if `beforeRelease` made the text disappear.
    return editor.state.editingTextId!
  }
  /** The page's texts and other layers, from bottom to top. */
  const layers = () =>
    editor.graph
      .getChildren(editor.state.currentPageId)
      .map(({ type, text, fontSize }) => (type === 'TEXT' ? `${text} ${fontSize}` : type))
  const addImage = () => editor.createShape('RECTANGLE', 0, 0, 9, 9)

  test('comes and goes with its first content, and alone', () => {
    const other = addText()
    const id = startNewText()
    editor.updateNodeWithUndo(id, { fontSize: 30 })
    addImage()
    editor.updateNodeWithUndo(id, { fontSize: 40 })
    type('文')
    editor.startTextEditing(other.id)
    const states = [layers()]
    // The first undo takes back the content and the creation together, although the image came
    // between them. The second removes the image. Neither font size is a step of its own, because
    // the text was still empty.
    for (let steps = 0; steps < 2; steps++) {
      editor.undoAction()
      states.push(layers())
    }
    expect(states).toEqual([['中 20', '文 40', 'RECTANGLE'], ['中 20', 'RECTANGLE'], ['中 20']])
    // Redo passes through the same states backwards, starting from the one before the last.
    for (const state of states.slice(0, -1).reverse()) {
      editor.redoAction()
      expect(layers()).toEqual(state)
    }
  })

  test('is selected even if an image was while its box was drawn', () => {
    const id = startNewText(() => editor.select([addImage()]))
    expect([...editor.state.selectedIds]).toEqual([id])
  })

  test('leaves no trace when it stays empty', () => {
    const id = startNewText(addImage)
    editor.updateNodeWithUndo(id, { fontSize: 30 })
    addImage()
    editor.commitTextEdit()
    expect(layers()).toEqual(['RECTANGLE', 'RECTANGLE'])
    // Two images mean exactly two steps. An entry left over from the text would still be there to
    // undo afterwards.
    for (const _ of layers()) editor.undoAction()
    expect([layers(), editor.undo.canUndo]).toEqual([[], false])
  })

  test.each(['undoAction', 'deleteSelected'] as const)(
    '%s while its box is drawn only removes the text',
    (command) => {
      // This rectangle is there before the text is drawn. It must survive, which shows that the
      // command takes back the new text and not the step before it.
      addImage()
      startNewText(() => editor[command]())
      const labels = editor.undo.undoStack.map(({ label }) => label)
      expect([layers(), labels, editor.state.editingTextId]).toEqual([
        ['RECTANGLE'],
        ['Create rectangle'],
        null,
      ])
    },
  )

  test('gets content back that was undone during its edit, unless it was styled since', () => {
    const id = startNewText()
    type('文')
    editor.undoAction()
    editor.startTextEditing(id)
    editor.redoAction()
    expect(layers()).toEqual(['文 14'])
    editor.startTextEditing(id)
    editor.undoAction()
    editor.startTextEditing(id)
    editor.updateNodeWithUndo(id, { fontSize: 30 })
    // The text is empty, so only the space and the size remain in `' 30'`. Styling it dropped the
    // undone content from the redo stack.
    expect([layers(), editor.undo.canRedo]).toEqual([[' 30'], false])
  })
})

// This text was created without an undo entry for a new text, so ending its edit must not remove
// it as one that stayed empty.
test('a text that was empty before stays when its edit changes nothing', () => {
  const node = addText({ text: '' })
  editor.startTextEditing(node.id)
  editor.commitTextEdit()
  expect([editor.getNode(node.id), editor.undo.canUndo]).toEqual([node, false])
})
