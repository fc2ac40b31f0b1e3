/*
 * Checks where the overrides, swaps and property assignments stored on an instance end up in the
 * scene. The fixtures build small component trees from numbered changes, and the whole suite runs
 * once for each way to read them: import, paste, and import followed by a clipboard round trip.
 * Each test reads its changes into a graph, looks up instance or frame n40 and compares the layers
 * below it in document order. The numbers passed to the helpers are the ids that override paths
 * refer to, so a fixture and its paths have to change together.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { SceneGraph } from '../../../document/graph/scene-graph'
import { descendantsOf } from '../../../document/graph/traversal'
import { loadTestFonts } from '../../../fonts/testing/test-fonts'
import { initFigCodec } from '../../kiwi/fig-codec'
import type { NodeChange } from '../../kiwi/node-change'
import type { ComponentPropValue, VariableData } from '../../kiwi/values'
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
  at as translation,
} from '../testing/fig-fixture'

// Both loads finish before the first test; neither waits for the other, so they run side by side.
beforeAll(async () => {
  await Promise.all([initFigCodec(), loadTestFonts()])
})

/**
 * Each call pastes into a new graph, so nothing carries over between tests. The target is the
 * first page that a new graph has.
 */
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
      // This source covers writing as well as reading: n40 is resolved on import, written as
      // clipboard HTML and resolved again in an empty graph, so an override must survive both
      // directions.
      const graph = importFigDocument(changes)
      const html = await writeFigmaClipboardHtml([findNode(graph, 'n40')], graph)
      return paste((await readFigmaClipboardHtml(html))!.nodes)
    },
  ],
]

/**
 * A component whose children are given directly, in the order in which the layers are expected.
 */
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

/**
 * Sizes are percentages here on purpose: they become pixels only with the font size of 40 that the
 * label brings, so the override has to be combined with the layer that it reaches.
 */
const OVERRIDE: NodeChange = {
  fillPaints: solid(1, 0, 0),
  textData: {
    characters: 'Mine',
    characterStyleIDs: [1, 0, 0, 0],
    styleOverrideTable: [{ styleID: 1, letterSpacing: { value: 20, units: 'PERCENT' } }],
  },
  visible: false,
  lineHeight: { value: 150, units: 'PERCENT' },
  letterSpacing: { value: 10, units: 'PERCENT' },
  // The variable refers to another one in a library. The file stores no number.
  variableConsumptionMap: {
    entries: [
      {
        variableField: 'RECTANGLE_TOP_LEFT_CORNER_RADIUS',
        variableData: { dataType: 'ALIAS', value: { alias: { guid: guid(60) } } },
      },
    ],
  },
}
/**
 * The value is stored for mode 63, the single mode of set 62. The optional fields are spread last
 * and give variable 61 its library key.
 */
const variable = (id: number, variableData: VariableData, fields?: ChangeTree) =>
  change(id, 'VARIABLE', {
    variableSetID: { guid: guid(62) },
    variableDataValues: { entries: [{ modeID: guid(63), variableData }] },
    ...fields,
  })
/**
 * Variable 60 refers to this key and variable 61 carries it, which links the two without a GUID.
 */
const libraryKey = { key: 'radius', version: '1:2' }
const variables = [
  change(62, 'VARIABLE_SET', { variableSetModes: [{ id: guid(63) }] }),
  variable(60, { dataType: 'ALIAS', value: { alias: { assetRef: libraryKey } } }),
  variable(61, { dataType: 'FLOAT', value: { floatValue: 12 } }, libraryKey),
]
/**
 * What the override gives on a label with font size 40: line height 150% is 60, letter spacing 10%
 * is 4, and 20% on the first character is 8. The radius follows variable 60 to 61 and arrives as
 * 12.
 */
const OVERRIDDEN = {
  fills: [{ color: { r: 1, g: 0, b: 0, a: 1 } }],
  text: 'Mine',
  styleRuns: [{ start: 0, length: 1, style: { letterSpacing: 8 } }],
  visible: false,
  lineHeight: 60,
  letterSpacing: 4,
  topLeftRadius: 12,
}
/**
 * The same full override for whichever layer the path of ids names, outermost id first.
 */
const at = (...ids: number[]) => ({ guidPath: guidPath(...ids), ...OVERRIDE })
/**
 * The new component comes first, then the path to the instance that gets it: swapTo(15, 21) puts
 * component 15 into instance 21.
 */
const swapTo = (id: number, ...path: number[]) => ({
  guidPath: guidPath(...path),
  overriddenSymbolID: guid(id),
})
/**
 * Without a value, the assignment still names the property but stores nothing for it, which is a
 * case of its own in the last test.
 */
const assign = (id: number, value?: ComponentPropValue) => ({
  componentPropAssignments: [{ defID: guid(id), value }],
})
/**
 * Lets property 3 choose the component of the instance that carries this reference.
 */
const swapRef = {
  componentPropRefs: [{ defID: guid(3), componentPropNodeField: 'OVERRIDDEN_SYMBOL_ID' }],
}

// Components 10 and 15 each hold one layer named label, at different depths and with different ids
// (11, and 18 inside frame 17). Component 20 nests an instance of 10. A swap between them
// therefore leaves one label that an override for the old one can move to.
describe.each(SOURCES)('%s', (_, read) => {
  const components = [
    ...variables,
    symbol(10, label(11)),
    symbol(15, change(16, 'STAR'), change(17, 'FRAME', { children: [label(18)] })),
    symbol(20, instance(21, 10, [], swapRef)),
  ]

  // Each case addresses the label in another way and must end in the same result. For example,
  // at(11) on an instance of 15 names a layer that 15 lacks, yet it has to reach label 18.
  test.each<[string, ChangeTree[]]>([
    ['in an instance', [instance(40, 10, [at(11)])]],
    ['in a nested instance', [instance(40, 20, [at(21, 11)])]],
    ['by a path that lists the component and a frame', [instance(40, 15, [at(15, 17, 18)])]],
    [
      "by an override key that is another layer's GUID",
      [
        symbol(30, { ...label(31), overrideKey: guid(32) }, change(32, 'TEXT', { name: 'other' })),
        instance(40, 30, [at(32)]),
      ],
    ],
    [
      "by an override key that is the component's GUID",
      [
        { ...symbol(30, { ...label(31), overrideKey: guid(30) }), overrideKey: guid(32) },
        instance(40, 30, [at(30)]),
      ],
    ],
    ['by a path that leaves out the nested instance', [instance(40, 20, [at(11)])]],
    ['before the instance got another component', [instance(40, 15, [at(11)])]],
    ['in a frame that another component had', [instance(40, 10, [at(17, 18)])]],
    ['after a swap', [instance(40, 20, [swapTo(15, 21), at(21, 18)])]],
    [
      'by a component, before a swap',
      [symbol(30, instance(31, 10, [at(11)])), instance(40, 30, [swapTo(15, 31)])],
    ],
    [
      "by a component, before a swap, by an override key that is another layer's GUID",
      [
        symbol(30, { ...label(31), overrideKey: guid(32) }),
        symbol(33, change(32, 'TEXT', { name: 'other' })),
        symbol(34, instance(35, 30, [at(32)])),
        symbol(36, instance(37, 30), instance(38, 33), instance(39, 33)),
        instance(40, 34, [swapTo(36, 35)]),
      ],
    ],
    [
      'by an outer component, before a property swaps the instance',
      [
        symbol(30, instance(31, 20, [at(21, 11)])),
        instance(40, 30, [{ guidPath: guidPath(31), ...assign(3, { guidValue: guid(15) }) }]),
      ],
    ],
  ])('a layer is overridden %s', async (_name, nodes) => {
    const graph = await read(documentChanges(components, nodes))
    const layers = descendantsOf(graph, findNode(graph, 'n40').id)
    // The array must match in length too, so a second label, or a leftover one from before a swap,
    // fails the case.
    expect(layers.filter(({ name }) => name === 'label')).toMatchObject([OVERRIDDEN])
  })

  test('after a switch of variant, an override is for the tab in the same place', async () => {
    // Tabs share one name and sit 100 apart, so only their position tells them apart.
    const tabs = (...ids: number[]) =>
      ids.map((id, index) =>
        instance(id, 10, [], { name: 'tab', transform: translation(index * 100, 0) }),
      )
    // The path names tab 31 at x = 0, but n40 uses component 35. Its tabs are listed in reverse,
    // so tab 36, also at x = 0, comes last. Matching by child order would pick tab 38 instead.
    const graph = await read(
      documentChanges(components, [
        symbol(30, ...tabs(31, 32, 33)),
        symbol(35, ...tabs(36, 37, 38).toReversed()),
        instance(40, 35, [{ guidPath: guidPath(31, 11), textData: { characters: 'Mine' } }]),
      ]),
    )
    const layers = descendantsOf(graph, findNode(graph, 'n40').id)
    // Filtering by text drops the tab instances and keeps one entry per label, in child order.
    expect(layers.filter(({ text }) => text).map(({ text }) => text)).toEqual([
      'Label',
      'Label',
      'Mine',
    ])
  })

  test('a path that leaves out an instance reaches the first that fits, a name of several layers none', async () => {
    // In n41, label 11 occurs under 31 and 21, under 32 and under 33. The one in 32 wins over the
    // earlier but deeper one in 31. In n42 no layer has id 11, and two share the name label, so
    // neither changes.
    const graph = await read(
      documentChanges(components, [
        symbol(30, instance(31, 20), instance(32, 10), instance(33, 10)),
        symbol(35, label(36), label(37)),
        change(40, 'FRAME', { children: [instance(41, 30, [at(11)]), instance(42, 35, [at(11)])] }),
      ]),
    )
    const layers = descendantsOf(graph, findNode(graph, 'n40').id)
    expect(layers.filter(({ text }) => text).map(({ text }) => text)).toEqual([
      'Label',
      'Mine',
      'Label',
      'Label',
      'Label',
    ])
  })

  test('what a component stores for a replaced layer reaches none of several others', async () => {
    // Component 30 swaps and hides layer 21 inside 31, then n40 replaces the content of 31 with
    // two instances that each have a layer 21. The opacity that n40 itself stores still reaches
    // the first of them.
    const graph = await read(
      documentChanges(components, [
        symbol(30, instance(31, 20, [{ ...swapTo(15, 21), visible: false }])),
        symbol(35, instance(36, 20), instance(37, 20)),
        instance(40, 30, [swapTo(35, 31), { guidPath: guidPath(31, 21), opacity: 0.5 }]),
      ]),
    )
    // Both n21 layers stay visible and hold just a label, so neither the hiding nor the swap to
    // 15, which would bring a star, was applied.
    expect(descendantsOf(graph, findNode(graph, 'n40', 'n31').id)).toMatchObject([
      { name: 'n36' },
      { name: 'n21', visible: true, opacity: 0.5 },
      { name: 'label' },
      { name: 'n37' },
      { name: 'n21', visible: true, opacity: 1 },
      { name: 'label' },
    ])
  })

  test('a path that ends at the component is for the instance itself', async () => {
    // Combines a property value, which shows in the label inside, with a field of the instance
    // itself, so both kinds are checked on one path.
    const own = { ...assign(1, { textValue: { characters: 'Mine' } }), opacity: 0.5 }
    const graph = await read(
      documentChanges(components, [
        change(40, 'FRAME', {
          children: [
            instance(41, 10, [{ guidPath: guidPath(10), ...own }]),
            instance(42, 20, [{ guidPath: guidPath(21, 10), ...own }]),
            instance(43, 10, [swapTo(15, 10)]),
          ],
        }),
      ]),
    )
    const [top, nested] = [findNode(graph, 'n41'), findNode(graph, 'n42', 'n21')]
    for (const node of [top, nested]) {
      expect(node.opacity).toBe(0.5)
      expect(graph.getChildren(node.id)).toMatchObject([{ text: 'Mine' }])
    }
    // The swap by such a path applies too: the children are now the star and the frame of
    // component 15.
    expect(graph.getChildren(findNode(graph, 'n43').id)).toMatchObject([{ type: 'STAR' }, {}])
  })

  test('a swapped instance that refers to no property follows the switch of its name', async () => {
    // No layer refers to property 4, so only names can link it. Instance 21 takes the name
    // show_icon through the swap, which fits Show Icon despite case and underscore.
    const graph = await read(
      documentChanges([
        { ...symbol(10, label(11)), name: 'icon' },
        { ...symbol(15, change(16, 'STAR')), name: 'show_icon' },
        change(20, 'SYMBOL', {
          componentPropDefs: [{ id: guid(4), name: 'Show Icon', type: 'BOOL' }],
          children: [
            instance(21, 10, [], { name: 'icon' }),
            instance(22, 15, [], { name: 'show_icon' }),
          ],
        }),
        instance(40, 20, [swapTo(15, 21)], assign(4, { boolValue: false })),
      ]),
    )
    // The second instance had that name from the start without a swap, and stays visible although
    // the property is false.
    expect(graph.getChildren(findNode(graph, 'n40').id)).toMatchObject([
      { name: 'show_icon', visible: false },
      { name: 'show_icon', visible: true },
    ])
  })

  test('properties change the layers that refer to them, and only by a stored value', async () => {
    // The line is named divider like property 2 but does not refer to it, so it must stay visible
    // when that property is false.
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
    // One entry per nested instance, each listing the text and visibility of its label and its
    // line.
    const looks = [31, 32, 33].map((id) =>
      graph
        .getChildren(findNode(graph, 'n40', `n${id}`).id)
        .map((node) => [node.text, node.visible]),
    )
    // In 31 the empty assignment leaves the text at Label, not at the property's initial value. In
    // 32 the label is hidden through its reference.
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
