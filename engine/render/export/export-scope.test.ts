/*
 * Builds export scopes from a two-page document and checks which nodes are copied and which are to
 * be drawn. The document chains an instance to a nested instance on the second page, whose main
 * component holds a text with an image in a style run. That way one export shows whether
 * components, and the images inside them, are followed across pages.
 */
import { expect, test } from 'vitest'
import { addNode, createScene, fill, RED } from '../testing/scene-fixture'
import { buildExportScope, type ExportScope } from './export-scope'

const imageFill = (imageHash: string) => fill(RED, { type: 'IMAGE', imageHash })

function createDocument() {
  const { graph, pageId } = createScene(
    {
      type: 'FRAME',
      id: 'frame',
      children: [
        { type: 'RECTANGLE', id: 'photo', fills: [imageFill('used')] },
        { type: 'INSTANCE', id: 'instance', componentId: 'nested' },
      ],
    },
    { type: 'ELLIPSE', id: 'other' },
  )
  const library = graph.addPage('Library').id
  addNode(graph, library, { type: 'INSTANCE', id: 'nested', componentId: 'main' })
  addNode(graph, library, {
    type: 'COMPONENT',
    id: 'main',
    children: [
      {
        type: 'TEXT',
        id: 'label',
        styleRuns: [{ start: 0, length: 1, style: { fills: [imageFill('word')] } }],
      },
    ],
  })
  // No node uses the hash `unused`, so a copy must leave it out.
  for (const hash of ['used', 'word', 'unused']) graph.images.set(hash, new Uint8Array(1))
  return { graph, pageId }
}

// The third column lists the copied ids alphabetically without pages, the last one the nodes to
// draw in order. `nested` is copied only with the whole document: the instance leads straight
// through it to `main`. The selection case keeps the caller's order and drops the missing id.
test.each<[string, (pageId: string) => ExportScope, string, string]>([
  ['a node with its ancestors', () => ({ scope: 'node', nodeId: 'photo' }), 'frame photo', 'photo'],
  [
    'an instance with its main component',
    () => ({ scope: 'node', nodeId: 'instance' }),
    'frame instance label main',
    'instance',
  ],
  [
    'a parent listed after its child',
    () => ({ scope: 'selection', nodeIds: ['photo', 'missing', 'frame'] }),
    'frame instance label main photo',
    'photo frame',
  ],
  [
    'a page',
    (pageId) => ({ scope: 'page', pageId }),
    'frame instance label main other photo',
    'frame other',
  ],
  [
    'the document',
    () => ({ scope: 'document' }),
    'frame instance label main nested other photo',
    'frame other',
  ],
])('copies %s', (_name, scope, copied, drawn) => {
  const source = createDocument()
  const { graph, pageId, nodeIds } = buildExportScope(source.graph, scope(source.pageId))
  const reachable = graph.flattenTree().map(({ node }) => node)
  // Every copy except the root must be reachable from the root, so no node is left with a broken
  // link.
  expect(reachable.length).toBe(graph.nodes.size - 1)
  expect(
    reachable
      .filter(({ type }) => type !== 'CANVAS')
      .map(({ id }) => id)
      .sort()
      .join(' '),
  ).toBe(copied)
  expect([pageId, nodeIds.join(' ')]).toEqual([source.pageId, drawn])
})

test('the copy has only the images and variables in use, and leaves its source alone', () => {
  const { graph: source } = createDocument()
  const collection = source.createCollection('Colors')
  const [base] = ['base', 'unused'].map((name) =>
    source.createVariable(name, 'COLOR', collection.id, RED),
  )
  const alias = source.createVariable('alias', 'COLOR', collection.id, { aliasId: base!.id })
  // Only the alias is bound; `base` has to come along because the alias points to it.
  source.bindVariable('photo', 'fills/0/color', alias.id)

  const { graph } = buildExportScope(source, { scope: 'node', nodeId: 'frame' })
  expect([...graph.images.keys()]).toEqual(['used', 'word'])
  // The alias comes first since it is copied before its target, and `unused` is absent.
  expect(graph.variableCollections.get(collection.id)?.variableIds).toEqual([alias.id, base!.id])
  expect(graph.resolveColorVariableForNode('photo', alias.id)).toEqual(RED)
  // The source still has its three variables and both children of the frame, so pruning touched
  // only the copy.
  expect([collection.variableIds.length, source.getNode('frame')?.childIds.length]).toEqual([3, 2])
})
