/*
 * Checks the text that the JSX and SVG copy commands return for explicit ids, without any
 * selection.
 */
import { expect, test } from 'vitest'
import { redFills } from '../../../document/testing/graph-fixture'
import { createEditor } from '../../create-editor'
import { editorFixture } from '../../testing/editor-fixture'

test('copySelectionAsJSX writes the given nodes, and nothing for an empty list', () => {
  const editor = createEditor()
  const { id } = editor.graph.createNode('ELLIPSE', editor.state.currentPageId, { name: 'Dot' })
  expect(editor.copySelectionAsJSX([id])).toBe('<Ellipse name="Dot" w={100} h={100} />')
  expect(editor.copySelectionAsJSX([])).toBeNull()
})

test('JSX and SVG have the colors of bound variables', () => {
  const { editor, graph, add } = editorFixture()
  const { id } = add('RECTANGLE', { fills: redFills() })
  const blue = { r: 0, g: 0, b: 1, a: 1 }
  const variable = graph.createVariable('brand', 'COLOR', graph.createCollection('').id, blue)
  // The rectangle was created red, so blue in the output can only come from the variable. Both
  // exporters have to resolve the binding rather than write the stored fill.
  editor.bindVariable(id, 'fills/0/color', variable.id)
  expect(editor.copySelectionAsJSX([id])).toContain('bg="#0000FF"')
  expect(editor.copySelectionAsSVG([id])).toContain('fill="#0000FF"')
})
