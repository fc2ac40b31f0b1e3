/*
 * Runs SVG in both directions through the editor's public commands: files become frames on the
 * page, and nodes become SVG text again.
 */
import { expect, test } from 'vitest'
import { documentState, editorFixture } from '../../testing/editor-fixture'

const SQUARE = '<svg width="40" height="20"><rect width="20" height="20" fill="red"/></svg>'

test('SVG files are placed as named frames in one undo step; unusable ones are skipped', async () => {
  const { editor, state } = editorFixture()
  const { graph } = editor
  const before = documentState(graph)
  // In order: no type but a matching extension, markup that doesn't parse, a wrong type, a size
  // without drawable content, and a name that is only an extension.
  const files = [
    new File([SQUARE], 'logo.SVG'),
    new File(['<svg><rect'], 'broken.svg'),
    new File([SQUARE], 'mislabeled.svg', { type: 'text/plain' }),
    new File(['<svg width="10" height="10"><path d="?"/></svg>'], 'keeps-its-place.svg'),
    new File([SQUARE], '.svg', { type: 'image/svg+xml' }),
  ]
  // None of these has a raster type, so nothing may change.
  await editor.placeImageFiles(files, 0, 0)
  expect(documentState(graph)).toEqual(before)

  await editor.placeFiles(files, 100, 100)
  const frames = graph.getChildren(state.currentPageId)
  // The row is 40 + 20 + 10 + 20 + 40 = 130 wide and starts at 100 - 65 = 35. The empty place
  // moves the second frame to 125.
  expect(frames).toMatchObject([
    { type: 'FRAME', name: 'logo', x: 35, y: 90, width: 40, height: 20 },
    { type: 'FRAME', name: 'SVG', x: 125, y: 90 },
  ])
  expect([...state.selectedIds]).toEqual(frames.map(({ id }) => id))
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
})

test('copySelectionAsSVG writes the given nodes, or the page when there are none', async () => {
  const { editor, state } = editorFixture()
  expect(editor.copySelectionAsSVG([])).toBeNull()
  await editor.placeFiles([new File([SQUARE], 'a.svg'), new File([SQUARE], 'b.svg')], 0, 0)
  expect(editor.copySelectionAsSVG([...state.selectedIds].slice(1))).toContain('"0 0 40 20"')
  // Two squares and the gap: 40 + 20 + 40.
  expect(editor.copySelectionAsSVG([])).toContain('"0 0 100 20"')
})
