import { expect, test } from 'vitest'
import { createEditor } from '../../create-editor'

test('copySelectionAsJSX writes the given nodes, and nothing for an empty list', () => {
  const editor = createEditor()
  const { id } = editor.graph.createNode('ELLIPSE', editor.state.currentPageId, { name: 'Dot' })
  expect(editor.copySelectionAsJSX([id])).toBe('<Ellipse name="Dot" w={100} h={100} />')
  expect(editor.copySelectionAsJSX([])).toBeNull()
})
