import { beforeAll, describe, expect, test } from 'vitest'
import { SceneGraph } from '../../../document/graph/scene-graph'
import { loadTestFonts } from '../../../fonts/testing/test-fonts'
import { initFigCodec } from '../../kiwi/fig-codec'
import type { NodeChange } from '../../kiwi/node-change'
import type { ComponentPropValue } from '../../kiwi/values'
import { readFigmaClipboardHtml } from '../clipboard/clipboard-html'
import { nodeChangesToScene } from '../clipboard/paste-changes'
import { writeFigmaClipboardHtml } from '../clipboard/write-clipboard'
import { importFigDocument } from '../file/import-document'
import {
  type ChangeTree,
  change,
  documentChanges,
  findNode,
  guid,
  guidPath,
  instance,
  solid,
} from '../testing/fig-fixture'

beforeAll(async () => {
  await Promise.all([initFigCodec(), loadTestFonts()])
})

function paste(changes: NodeChange[]): SceneGraph {
  const graph = new SceneGraph()
  nodeChangesToScene(changes, graph, graph.getPages()[0]!.id)
  return graph
}

/** The documents in which instance n40 is read from the changes. */
const SOURCES: [string, (changes: NodeChange[]) => SceneGraph | Promise<SceneGraph>][] = [
  ['imported', (changes) => importFigDocument(changes)],
  ['pasted', paste],
  [
    'copied and pasted',
    async (changes) => {
      const graph = importFigDocument(changes)
      const html = await writeFigmaClipboardHtml([findNode(graph, 'n40')], graph)
      return paste((await readFigmaClipboardHtml(html))!.nodes)
    },
  ],
]

const symbol = (id: number, ...children: ChangeTree[]) => change(id, 'SYMBOL', { children })
/** A text that shows property 1 and is switched by property 2. */
const label = (id: number) =>
  change(id, 'TEXT', {
    name: 'label',
    textData: { characters: 'Label' },
    fontSize: 40,
    componentPropRefs: [
      { defID: guid(1), componentPropNodeField: 'TEXT_DATA' },
      { defID: guid(2), componentPropNodeField: 'VISIBLE' },
    ],
  })

describe.each(SOURCES)('%s', (_, read) => {
  const components = [symbol(10, label(11)), symbol(20, instance(21, 10))]

  test.each<[string, NodeChange, object]>([
    ['a fill', { fillPaints: solid(1, 0, 0) }, { fills: [{ color: { r: 1, g: 0, b: 0, a: 1 } }] }],
    ['a text', { textData: { characters: 'Mine' } }, { text: 'Mine' }],
    ['visibility', { visible: false }, { visible: false }],
    [
      'a relative line height',
      { lineHeight: { value: 150, units: 'PERCENT' } },
      { lineHeight: 60 },
    ],
    ['relative spacing', { letterSpacing: { value: 10, units: 'PERCENT' } }, { letterSpacing: 4 }],
  ])('%s of a layer is overridden', async (_name, override, expected) => {
    const direct = [instance(40, 10, [{ guidPath: guidPath(11), ...override }])]
    const nested = [instance(40, 20, [{ guidPath: guidPath(21, 11), ...override }])]
    expect(findNode(await read(documentChanges(components, direct)), 'n40', 'label')).toMatchObject(
      expected,
    )
    const graph = await read(documentChanges(components, nested))
    expect(findNode(graph, 'n40', 'n21', 'label')).toMatchObject(expected)
  })
  test('properties change the layers that refer to them, and only by a stored value', async () => {
    const assign = (id: number, value?: ComponentPropValue) => ({
      componentPropAssignments: [{ defID: guid(id), value }],
    })
    const graph = await read(
      documentChanges([
        change(10, 'SYMBOL', {
          componentPropDefs: [
            {
              id: guid(1),
              name: 'text',
              type: 'TEXT',
              initialValue: { textValue: { characters: 'Default' } },
            },
            { id: guid(2), name: 'divider', type: 'BOOL', initialValue: { boolValue: true } },
          ],
          children: [label(11), change(12, 'LINE', { name: 'divider' })],
        }),
        symbol(
          30,
          instance(31, 10, [], assign(1)),
          instance(32, 10, [], assign(2, { boolValue: false })),
          instance(33, 10, [], assign(1, { textValue: { characters: 'Inner' } })),
        ),
        instance(40, 30, [{ guidPath: guidPath(33), ...assign(1) }]),
      ]),
    )
    const looks = [31, 32, 33].map((id) =>
      graph
        .getChildren(findNode(graph, 'n40', `n${id}`).id)
        .map((node) => [node.text, node.visible]),
    )
    expect(looks).toEqual([
      [
        ['Label', true],
        ['', true],
      ],
      [
        ['Label', false],
        ['', true],
      ],
      // An override without a value resets the property.
      [
        ['Default', true],
        ['', true],
      ],
    ])
  })
})
