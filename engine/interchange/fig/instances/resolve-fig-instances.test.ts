/*
 * Checks how instances are resolved, by importing small documents from start to end. The fixtures
 * describe nodes as nested changes, `importFigDocument` builds the graph, and `findNode` walks
 * down it by names, where a node without a name of its own is called n and its id. The first two
 * groups repeat their cases for a full import and for one that fills just the first page. The
 * others cover size limits, edits made after the import and pages that are populated later.
 */
import { describe, expect, test } from 'vitest'
import { recordOwnEdits } from '../../../document/graph/own-edits'
import { solidFill } from '../../../document/records/paint'
import { expectConsistentTree, redFills } from '../../../document/testing/graph-fixture'
import { importFigDocument } from '../file/import-document'
import { populateLazyFigPages } from '../file/populate-lazy-pages'
import {
  at,
  type ChangeTree,
  change,
  documentChanges,
  findNode,
  guid,
  guidPath,
  instance,
  solid,
} from '../testing/fig-fixture'

/**
 * The extra fields are spread last, so a `textData` among them replaces the characters.
 */
const text = (id: number, characters: string, fields?: ChangeTree) =>
  change(id, 'TEXT', { textData: { characters }, ...fields })
const symbol = (id: number, ...children: ChangeTree[]) => change(id, 'SYMBOL', { children })
const RED = { r: 1, g: 0, b: 0, a: 1 }

// Card 30 holds button 31, an instance of button 20, which holds icon 22, an instance of 10.
const library = () => [
  symbol(10, change(11, 'ELLIPSE', { fillPaints: solid(0, 0, 1) })),
  symbol(15, change(16, 'STAR'), change(17, 'LINE')),
  change(20, 'SYMBOL', {
    componentPropDefs: [1, 2, 3].map((id) => ({ id: guid(id), name: `property ${id}` })),
    children: [
      text(21, 'Label', {
        overrideKey: guid(921),
        componentPropRefs: [{ defID: guid(1), componentPropNodeField: 'TEXT_DATA' }],
      }),
      instance(22, 10, [], {
        componentPropRefs: [
          { defID: guid(2), componentPropNodeField: 'VISIBLE' },
          { defID: guid(3), componentPropNodeField: 'OVERRIDDEN_SYMBOL_ID' },
        ],
      }),
    ],
  }),
  symbol(30, instance(31, 20, [{ guidPath: guidPath(21), textData: { characters: 'In card' } }])),
]

describe.each(['all', 'first-page'])('populating %s', (populate) => {
  function resolve(...nodes: ChangeTree[]) {
    // The nodes go on the first page and the library on the second, so with 'first-page' the
    // components lie on a page that is not populated.
    const graph = importFigDocument(documentChanges(nodes, library()), [], undefined, { populate })
    expectConsistentTree(graph)
    return { graph, find: findNode.bind(null, graph) }
  }

  // The paths mix two kinds of step: 921 is the override key of label 21, while 31, 22 and 11 are
  // plain ids.
  test('an override reaches its nested target and wins over the one in the component', () => {
    const { find } = resolve(
      instance(40, 30),
      instance(41, 30, [
        { guidPath: guidPath(31, 921), textData: { characters: 'Mine' } },
        { guidPath: guidPath(31, 22, 11), fillPaints: solid(1, 0, 0) },
      ]),
    )
    // The ellipse is blue in its component, so a red channel of 1 shows that the override arrived.
    const look = (name: string) => [
      find(name, 'n31', 'n21').text,
      find(name, 'n31', 'n22', 'n11').fills[0]!.color.r,
    ]
    expect(['n30', 'n40', 'n41'].map(look)).toEqual([
      ['In card', 0],
      ['In card', 0],
      ['Mine', 1],
    ])
    // The override must stay in instance 41. It neither changes the component's label nor counts
    // as an edit of the instance's own fills.
    expect(find('n20', 'n21').text).toBe('Label')
    expect(find('n41').source.editedFields).not.toContain('fills')
  })

  test('an instance keeps its own fields when its component holds an override', () => {
    const effects = [{ type: 'DROP_SHADOW' }]
    const own = { opacity: 0.5, locked: true, stackChildPrimaryGrow: 1, effects }
    // Component 30 holds the override on button 31. Instance 51 has to keep its own fields both in
    // component 50 and in the copy inside instance 40.
    const { find } = resolve(symbol(50, instance(51, 30, [], own)), instance(40, 50))
    for (const node of [find('n50', 'n51'), find('n40', 'n51')]) {
      expect(node).toMatchObject({ opacity: 0.5, locked: true, layoutGrow: 1, effects })
    }
  })

  test('a swap refills the instance, and later overrides reach the new content', () => {
    // Node 16 belongs to component 15, so the second path leads nowhere until the first override
    // has swapped the icon.
    const { graph, find } = resolve(
      instance(40, 20, [
        { guidPath: guidPath(22), overriddenSymbolID: guid(15) },
        { guidPath: guidPath(22, 16), fillPaints: solid(1, 0, 0) },
      ]),
    )
    expect(graph.getChildren(find('n40', 'n22').id)).toMatchObject([
      { type: 'STAR', fills: [{ color: RED }] },
      { type: 'LINE' },
    ])
  })

  test('a swapped instance takes its paints from the new component, also in outer copies', () => {
    const green = { fillPaints: solid(0, 1, 0) }
    // Instance 61 gets green from three places: its component, its own change and an override
    // whose path is the component's id. Component 55 has no paints, so none of the green may
    // outlast the swap.
    const { find } = resolve(
      change(50, 'SYMBOL', green),
      symbol(55),
      symbol(60, instance(61, 50, [{ guidPath: guidPath(50), ...green }], green)),
      symbol(70, instance(71, 60, [{ guidPath: guidPath(61), overriddenSymbolID: guid(55) }])),
      instance(40, 70),
    )
    expect(find('n60', 'n61').fills).toHaveLength(1)
    expect([find('n71', 'n61').fills, find('n40', 'n71', 'n61').fills]).toEqual([[], []])
  })

  test('a swap survives inside a nested instance that has overrides of its own', () => {
    // Card 30 already overrides the label of button 31. The swap further inside must neither
    // remove that text nor be lost when the button is updated.
    const { graph, find } = resolve(
      instance(40, 30, [{ guidPath: guidPath(31, 22), overriddenSymbolID: guid(15) }]),
    )
    const icon = find('n40', 'n31', 'n22')
    expect(graph.getChildren(icon.id).map(({ type }) => type)).toEqual(['STAR', 'LINE'])
    expect(find('n40', 'n31', 'n21').text).toBe('In card')
  })

  test('content that a property swapped in keeps its derived geometry', () => {
    // The derived size names node 16, which exists only once property 3 has replaced icon 10 with
    // component 15.
    const { find } = resolve(
      instance(40, 20, [], {
        componentPropAssignments: [{ defID: guid(3), value: { guidValue: guid(15) } }],
        derivedSymbolData: [{ guidPath: guidPath(22, 16), size: { x: 5, y: 6 } }],
      }),
    )
    expect(find('n40', 'n22', 'n16')).toMatchObject({ width: 5, height: 6 })
  })

  test('properties set text, visibility and the swap, also on a nested instance', () => {
    // Values come in several shapes: the boolean is stored under `varValue` here and under `value`
    // in a later test.
    const componentPropAssignments = [
      { defID: guid(1), value: { textValue: { characters: 'Buy' } } },
      { defID: guid(2), varValue: { value: { boolValue: false } } },
      { defID: guid(3), value: { guidValue: guid(15) } },
    ]
    const { find } = resolve(
      instance(40, 20, [], { componentPropAssignments }),
      instance(41, 30, [{ guidPath: guidPath(31), componentPropAssignments }]),
    )
    expect(find('n40', 'n21').text).toBe('Buy')
    for (const icon of [find('n40', 'n22'), find('n41', 'n31', 'n22')]) {
      // Two children mean the star and the line of component 15; icon 10 has just its ellipse.
      expect([icon.visible, icon.childIds.length]).toEqual([false, 2])
    }
  })

  test('a resized instance scales by constraints and takes derived geometry', () => {
    // The component counts as 100 by 100, so the instance is twice as wide and three times as
    // high.
    const box = { size: { x: 20, y: 20 }, transform: at(10, 10) }
    const derivedSymbolData = [
      { guidPath: guidPath(53), size: { x: 5, y: 6 }, transform: at(7, 8) },
    ]
    const { graph, find } = resolve(
      symbol(
        50,
        change(51, 'RECTANGLE', { ...box, horizontalConstraint: 'SCALE' }),
        change(52, 'RECTANGLE', {
          ...box,
          stackPositioning: 'ABSOLUTE',
          verticalConstraint: 'MAX',
        }),
        change(53, 'RECTANGLE', box),
      ),
      instance(40, 50, [], { size: { x: 200, y: 300 }, derivedSymbolData }),
    )
    // The first box scales across: x goes from 10 to 20 and the width from 20 to 40. The second
    // keeps its distance from the bottom, so y becomes 10 + 200 = 210. The third takes the derived
    // values instead of its own.
    const boxes = graph.getChildren(find('n40').id).map((n) => [n.x, n.y, n.width, n.height])
    expect(boxes).toEqual([
      [20, 10, 40, 20],
      [10, 210, 20, 20],
      [7, 8, 5, 6],
    ])
  })

  test('a locked aspect ratio scales the frames around scaling layers, too', () => {
    const scaled = { horizontalConstraint: 'SCALE', verticalConstraint: 'SCALE' }
    const box = { size: { x: 40, y: 20 }, transform: at(10, 30) }
    const resized = { size: { x: 200, y: 200 } }
    // Frame 51 has no constraints but holds a star that scales; frame 53 holds one that does not.
    // Instance 41 has the same size as 40 but no locked ratio, so its frames stay as they are.
    const { graph, find } = resolve(
      symbol(
        50,
        change(51, 'FRAME', { ...box, children: [change(52, 'STAR', { ...box, ...scaled })] }),
        change(53, 'FRAME', { ...box, children: [change(54, 'STAR', box)] }),
      ),
      instance(40, 50, [], { ...resized, targetAspectRatio: { value: { x: 1, y: 1 } } }),
      instance(41, 50, [], resized),
    )
    // The boxes are 40 wide in the component, so a width above 40 means that the box was scaled.
    const isDoubled = { n51: true, n52: true, n53: false, n54: false }
    // The second time as an edit of the component leaves them.
    for (const edited of [false, true]) {
      if (edited) graph.updateNode(find('n50', 'n51', 'n52').id, { opacity: 0.5 })
      if (edited) graph.syncInstances(find('n50').id)
      const widths = graph
        .flattenTree(find('n40').id)
        .map(({ node }) => [node.name, node.width > 40])
      expect(Object.fromEntries(widths)).toEqual(isDoubled)
      // Twice the component's values: 10, 30, 40 and 20 become 20, 60, 80 and 40. A second scaling
      // during the sync would double them again.
      expect(find('n40', 'n51')).toMatchObject({ x: 20, y: 60, width: 80, height: 40 })
      expect(find('n41', 'n51')).toMatchObject({ x: 10, y: 30, width: 40, height: 20 })
    }
  })

  test('resolution terminates for components that contain each other', () => {
    const hide = (id: number) => [{ guidPath: guidPath(id), opacity: 0.5 }]
    // 50 holds 60, 60 holds 70, and 70 holds both 50 and itself. The overrides target the instance
    // one step further along the cycle. The bound of 100 is generous, as the point is that filling
    // ends at all.
    const { graph } = resolve(
      symbol(50, instance(51, 60, hide(61))),
      symbol(60, instance(61, 70, hide(71))),
      symbol(70, instance(71, 50, hide(51)), instance(72, 70)),
      instance(40, 50),
    )
    expect(graph.nodes.size).toBeLessThan(100)
  })

  // The icon slot of instance 40 receives button 20 itself. The button inside keeps its usual icon
  // 10, so the path ends at ellipse 11 and the nesting goes no deeper.
  test('a property may swap in the component whose instance it belongs to', () => {
    const componentPropAssignments = [{ defID: guid(3), value: { guidValue: guid(20) } }]
    const { find } = resolve(instance(40, 20, [], { componentPropAssignments }))
    expect(find('n40', 'n22', 'n22', 'n11').childIds).toEqual([])
  })

  test('a component inside another one is copied as a frame', () => {
    const { find } = resolve(symbol(50, symbol(51)), instance(40, 50))
    expect(find('n40', 'n51').type).toBe('FRAME')
  })

  // The number 51 is the id of the text in component 50 and the override key of text 61 in
  // component 60. The same path must find the right text in each instance.
  test('components that share an override key are told apart', () => {
    const variant = (id: number, fields: ChangeTree) => symbol(id, text(id + 1, 'Label', fields))
    const override = [{ guidPath: guidPath(51), textData: { characters: 'Mine' } }]
    const { find } = resolve(
      variant(50, {}),
      variant(60, { overrideKey: guid(51) }),
      instance(40, 50, override),
      instance(41, 60, override),
    )
    expect([find('n40', 'n51').text, find('n41', 'n61').text]).toEqual(['Mine', 'Mine'])
  })

  // Styles 0, 0, 1, 1 make one run that starts at character 2 and is 2 long. An override of the
  // paint alone keeps that run and the stroke's weight and alignment. New characters drop the run,
  // since its positions belong to the old text.
  test('an override keeps what it does not store, except for the styles of another text', () => {
    const textData = {
      characters: 'Label',
      characterStyleIDs: [0, 0, 1, 1],
      styleOverrideTable: [{ styleID: 1, fontSize: 30 }],
    }
    const stroked = { strokePaints: solid(0, 0, 1), strokeWeight: 3, strokeAlign: 'INSIDE' }
    const { find } = resolve(
      symbol(
        50,
        change(51, 'TEXT', {
          textData,
          ...stroked,
          componentPropRefs: [{ defID: guid(1), componentPropNodeField: 'TEXT_DATA' }],
        }),
      ),
      instance(40, 50, [{ guidPath: guidPath(51), strokePaints: solid(1, 0, 0) }]),
      instance(41, 50, [{ guidPath: guidPath(51), textData: { characters: 'Mine' } }]),
      instance(42, 50, [], {
        componentPropAssignments: [{ defID: guid(1), value: { textValue: 'Mine' } }],
      }),
    )
    expect(find('n40', 'n51')).toMatchObject({
      strokes: [{ color: RED, weight: 3, align: 'INSIDE' }],
      styleRuns: [{ start: 2, length: 2 }],
    })
    // Instance 41 gets its text from an override and 42 from a property, and both ways must clear
    // the runs.
    for (const name of ['n41', 'n42']) {
      expect(find(name, 'n51')).toMatchObject({ text: 'Mine', styleRuns: [] })
    }
  })
})

describe.each(['all', 'first-page'])(
  'populating %s, in either order of the changes',
  (populate) => {
    /** The same instances, numbered from 40 and from 140, lie on the first and on a later page. */
    function resolveBothWays(
      components: ChangeTree[],
      instances: (firstId: number) => ChangeTree[],
    ) {
      const changes = documentChanges(instances(40), components, instances(140))
      // Reversing the list puts changes before the ones they depend on. Two orders and two sets of
      // instances give four finders for each call.
      return [changes, changes.toReversed()].flatMap((ordered) => {
        const graph = importFigDocument(ordered, [], undefined, { populate })
        // With 'first-page', this is the step that fills the third page, where the instances from
        // 140 lie.
        populateLazyFigPages(graph, [graph.getPages()[2]!.id])
        return [40, 140].map(
          (firstId) =>
            (index: number, ...names: string[]) =>
              findNode(graph, `n${firstId + index}`, ...names),
        )
      })
    }

    // Star 11 follows two sizes: that of instance 21 and that of the instance around it. It is 50
    // wide in the plain one and 150 in the one that is 300 wide. Applying either factor again
    // would give another number.
    test('a resized nested instance is scaled once', () => {
      const scaled = { horizontalConstraint: 'SCALE', verticalConstraint: 'SCALE' }
      const components = [
        symbol(10, change(11, 'STAR', scaled)),
        symbol(20, instance(21, 10, [], { size: { x: 50, y: 50 }, ...scaled })),
      ]
      const instances = (id: number) => [
        instance(id, 20),
        instance(id + 1, 20, [], { size: { x: 300, y: 300 } }),
      ]
      for (const find of resolveBothWays(components, instances)) {
        expect([0, 1].map((index) => find(index, 'n21', 'n11').width)).toEqual([50, 150])
      }
    })

    describe('swaps', () => {
      const swapRef = (id: number) => ({
        componentPropRefs: [{ defID: guid(id), componentPropNodeField: 'OVERRIDDEN_SYMBOL_ID' }],
      })
      // A pair names a property and then a component: [1, 12] puts component 12 into the slot that
      // property 1 controls.
      const assign = (...pairs: [property: number, component: number][]) => ({
        componentPropAssignments: pairs.map(([property, component]) => ({
          defID: guid(property),
          value: { guidValue: guid(component) },
        })),
      })
      // Icon 10 holds star 11, and so on. The button's two slots hold icons 10 and 12.
      const button = [
        ...[10, 12, 14].map((id) => symbol(id, change(id + 1, 'STAR'))),
        symbol(20, instance(21, 10, [], swapRef(1)), instance(22, 12, [], swapRef(2))),
      ]
      // Swaps the left slot by an override instead of a property.
      const swapLeft = { guidPath: guidPath(21), overriddenSymbolID: guid(12) }

      test('two slots that exchange their icons each follow their own property', () => {
        // After the exchange, slot 21 holds icon 12 with star 13, and slot 22 holds icon 10 with
        // star 11. Matching the slots by the component they hold would mix them up midway.
        const instances = (id: number) => [instance(id, 20, [], assign([1, 12], [2, 10]))]
        for (const find of resolveBothWays(button, instances)) {
          expect(find(0, 'n21', 'n13').type).toBe('STAR')
          expect(find(0, 'n22', 'n11').type).toBe('STAR')
        }
      })

      // Property 1 is set at three levels: to 12 in component 30, to 10 in component 50 and to 14
      // in the instance. Star 15 exists only in component 14, so finding it proves that the
      // outermost value won.
      test('an outer swap property wins over an inner one and keeps its derived size', () => {
        const components = [
          ...button,
          symbol(30, instance(31, 20, [], assign([1, 12]))),
          symbol(50, instance(51, 30, [{ guidPath: guidPath(31), ...assign([1, 10]) }])),
        ]
        const instances = (id: number) => [
          instance(id, 50, [{ guidPath: guidPath(51, 31), ...assign([1, 14]) }], {
            derivedSymbolData: [{ guidPath: guidPath(51, 31, 21, 15), size: { x: 5, y: 5 } }],
          }),
        ]
        for (const find of resolveBothWays(components, instances)) {
          expect(find(0, 'n51', 'n31', 'n21', 'n15').width).toBe(5)
        }
      })

      // The outer override stores just an opacity for button 31. Updating the button for it must
      // not bring back icon 10 in the left slot.
      test('an override of a nested instance keeps the swap inside it', () => {
        const components = [...button, symbol(30, instance(31, 20, [swapLeft]))]
        const instances = (id: number) => [
          instance(id, 30, [{ guidPath: guidPath(31), opacity: 0.5 }]),
        ]
        for (const find of resolveBothWays(components, instances)) {
          expect(find(0, 'n31', 'n21', 'n13').type).toBe('STAR')
        }
      })
    })

    test('the outermost value of a nested property wins', () => {
      const assign = (characters: string, boolValue: boolean, ...path: number[]) => ({
        guidPath: guidPath(...path),
        componentPropAssignments: [
          { defID: guid(1), value: { textValue: { characters } } },
          { defID: guid(2), value: { boolValue } },
        ],
      })
      // Leaves out the library's card and puts one with two buttons in its place, so that button
      // 31 can show that values for 32 do not spill over.
      const components = [
        ...library().slice(0, 3),
        symbol(30, instance(31, 20), instance(32, 20)),
        symbol(50, instance(51, 30, [assign('Inner', false, 32)])),
        symbol(
          60,
          instance(61, 50, [
            { guidPath: guidPath(51, 32, 921), textData: { characters: 'Middle' } },
          ]),
        ),
      ]
      const instances = (id: number) => [
        instance(id, 60),
        instance(id + 1, 60, [assign('Outer', true, 61, 51, 32)]),
      ]
      for (const find of resolveBothWays(components, instances)) {
        const look = (index: number, button: string) => [
          find(index, 'n61', 'n51', button, 'n21').text,
          find(index, 'n61', 'n51', button, 'n22').visible,
        ]
        // The first instance has its text from component 60, but its icon is still hidden by
        // component 50, as 'Middle' sets no visibility. The second overrides both. Button 31 keeps
        // the defaults.
        expect([look(0, 'n32'), look(1, 'n32'), look(1, 'n31')]).toEqual([
          ['Middle', false],
          ['Outer', true],
          ['Label', true],
        ])
      }
    })
  },
)

describe('limits', () => {
  const times = <T>(length: number, make: (index: number) => T) =>
    Array.from({ length }, (_, index) => make(index))
  // The ids start at 5000 to stay clear of the small ids that the components use.
  const stars = (count: number) => times(count, (index) => change(5000 + index, 'STAR'))
  /** Components 1 to `count` + 1. `hold` builds each one's children from the previous one's id. */
  const levels = (count: number, hold: (previous: number) => ChangeTree[]) => [
    symbol(1, change(99, 'STAR')),
    ...times(count, (index) => symbol(index + 2, ...hold(index + 1))),
  ]
  // Each level has two instances of the one before, so component n + 1 expands to 2 to the power n
  // stars: 512 for a count of 9 and 1,048,576 for 20.
  const doubling = (count: number) =>
    levels(count, (id) => [instance(100 + id, id), instance(200 + id, id)])
  /** Each component holds an instance of the next one. */
  const chain = (count: number) =>
    times(count, (index) => symbol(index + 1, instance(count + index + 1, index + 2)))
  const swapTo = (id: number, slot: number) => ({
    guidPath: guidPath(slot),
    overriddenSymbolID: guid(id),
  })
  // Wraps the node from the inside out, so `firstId` is the innermost frame. Callers pass ids far
  // enough apart that the frames of two levels do not collide.
  const inFrames = (count: number, node: ChangeTree, firstId: number) =>
    times(count, (index) => firstId + index).reduce(
      (child, id) => change(id, 'FRAME', { children: [child] }),
      node,
    )

  // The documents are small as stored and grow large or deep when they are resolved. Two levels of
  // 150 frames, for instance, make 300 nested ones. The case with 2,000 overrides repeated by 100
  // instances creates few nodes but 200,000 applications, so counting nodes alone would not reject
  // it.
  test.each([
    ['doubling', doubling(20), 'expand to more than'],
    [
      'doubling through swaps',
      [
        symbol(90, instance(91, 1), instance(92, 1)),
        ...levels(20, (id) => [instance(100 + id, 90, [swapTo(id, 91), swapTo(id, 92)])]),
      ],
      'expand to more than',
    ],
    [
      'many instances of a doubled component',
      [...doubling(9), ...times(400, (index) => instance(1000 + index, 10))],
      'expand to more than',
    ],
    ['a chain', levels(40, (id) => [instance(100 + id, id)]), 'instances are nested too'],
    ['a long chain', chain(9000), 'instances are nested too'],
    [
      'frames that are too deep once filled',
      levels(2, (id) => [inFrames(150, instance(100 + id, id), id * 1000)]),
      'layers are nested too',
    ],
    [
      'overrides that many swapped instances repeat',
      [
        symbol(1, change(2, 'STAR', { name: 'a' })),
        symbol(3, change(4, 'STAR', { name: 'a' })),
        symbol(
          5,
          instance(
            6,
            1,
            times(2000, () => ({ guidPath: guidPath(2), opacity: 0.5 })),
          ),
        ),
        ...times(100, (index) => instance(1000 + index, 5, [swapTo(3, 6)])),
      ],
      'expand to more than',
    ],
    [
      'an endless path',
      [
        symbol(1, change(2, 'FRAME')),
        instance(3, 1, [{ guidPath: guidPath(...times(9000, () => 2)) }]),
      ],
      'layers are nested too',
    ],
  ])('rejects %s', (_, nodes, message) => {
    // Only a part of the message is compared, which tells the kinds of limit apart.
    expect(() => importFigDocument(documentChanges(nodes))).toThrow(message)
  })

  // The counterpart of the cases above: many nodes, but honest ones, which the limits have to let
  // through.
  test('accepts a large table of nested row and cell instances', () => {
    const graph = importFigDocument(
      documentChanges([
        symbol(1, ...stars(9)),
        symbol(2, ...times(20, (index) => instance(100 + index, 1))),
        symbol(3, ...times(50, (index) => instance(200 + index, 2))),
        instance(4, 3),
      ]),
    )
    // A cell is an instance with 9 stars, so 10 nodes. A row has 20 cells and itself, which makes
    // 201, and there are 50 rows.
    expect(graph.countDescendants(findNode(graph, 'n4').id)).toBe(50 * 201)
  })
})

// An override counts as stored even while it equals the component's value, so star 51 stays blue
// when the component turns red. Its position is not stored and follows to 90. Star 52 is the
// reverse: it turns red but keeps the derived x of 7.
test('an edit of a component after the import keeps what the file stores', () => {
  const blue = solid(0, 0, 1)
  const graph = importFigDocument(
    documentChanges([
      change(50, 'SYMBOL', {
        children: [51, 52].map((id) => change(id, 'STAR', { fillPaints: blue })),
      }),
      // The override equals the component's value.
      instance(40, 50, [{ guidPath: guidPath(51), fillPaints: blue }], {
        derivedSymbolData: [{ guidPath: guidPath(52), transform: at(7, 8) }],
      }),
    ]),
  )
  const component = findNode(graph, 'n50')
  for (const id of component.childIds) graph.updateNode(id, { fills: redFills(), x: 90 })
  graph.syncInstances(component.id)
  expect(graph.getChildren(findNode(graph, 'n40').id)).toMatchObject([
    { fills: [{ color: { b: 1 } }], x: 90 },
    { fills: redFills(), x: 7 },
  ])
})

test('a swapped icon follows the color that its button gives the icon', () => {
  // The stars have different ids, 11 and 16, but share the name 'shape'. That lets a color stored
  // for the old icon's star pass to the new one.
  const graph = importFigDocument(
    documentChanges([
      ...[10, 15].map((id) => symbol(id, change(id + 1, 'STAR', { name: 'shape' }))),
      symbol(20, instance(21, 10, [{ guidPath: guidPath(11), fillPaints: solid(0, 0, 1) }])),
      instance(40, 20, [{ guidPath: guidPath(21), overriddenSymbolID: guid(15) }]),
    ]),
  )
  const { id } = findNode(graph, 'n20', 'n21', 'shape')
  expect(findNode(graph, 'n40', 'n21', 'shape').fills).toMatchObject([{ color: { b: 1 } }])
  // The edit is made in button 20, whose star is not in the swapped icon. The star in instance 40
  // has to follow it all the same.
  graph.updateNode(id, { fills: redFills() })
  graph.syncInstances(findNode(graph, 'n20').id)
  expect(findNode(graph, 'n40', 'n21', 'shape').fills).toEqual(redFills())
})

describe('a page that is populated later', () => {
  function importFirstPage(...pages: ChangeTree[][]) {
    const graph = importFigDocument(documentChanges(...pages), [], undefined, {
      populate: 'first-page',
    })
    // The last page is the one populated on demand, so a test controls what happens between the
    // import and that moment.
    return { graph, populate: () => populateLazyFigPages(graph, [graph.getPages().at(-1)!.id]) }
  }

  // Instance 40 is on the first page and is filled at import; 41 and 42 wait on the third. The
  // components are edited in between, so the later pages must start from the edited values and not
  // from those in the file.
  test('follows the edits made until then and leaves the other pages alone', () => {
    const overridden = instance(40, 10, [{ guidPath: guidPath(11), fillPaints: solid(1, 0, 0) }], {
      derivedSymbolData: [{ guidPath: guidPath(11), transform: at(7, 8) }],
    })
    const star = { guidPath: guidPath(31, 22, 11), opacity: 0.5 }
    const translucent = instance(41, 30, [star], { opacity: 0.5 })
    const { graph, populate } = importFirstPage([overridden], library(), [
      translucent,
      instance(42, 30),
    ])
    const green = solidFill({ r: 0, g: 1, b: 0, a: 1 })
    graph.updateNode(findNode(graph, 'n10', 'n11').id, { fills: [green] })
    // This star is a copy within the card, separate from the one in component 10, so the edit
    // tests whether values of nested copies are passed on, too.
    graph.updateNode(findNode(graph, 'n30', 'n31', 'n22', 'n11').id, { fills: [green] })
    graph.updateNode(findNode(graph, 'n30').id, { opacity: 0.75, cornerRadius: 5 })
    // As in an editor, where the edit reaches the instances at once.
    graph.syncInstances(findNode(graph, 'n30').id)

    expect(populate()).toBe(true)
    // The stored red and the derived x outlast the component's change to green.
    expect(findNode(graph, 'n40', 'n11')).toMatchObject({ x: 7, fills: [{ color: RED }] })
    expect(findNode(graph, 'n10', 'n11').fills).toEqual([green])
    // Instance 41 stores an opacity of its own and takes just the corner radius; 42 stores neither
    // and takes both.
    expect(findNode(graph, 'n41')).toMatchObject({ opacity: 0.5, cornerRadius: 5 })
    expect(findNode(graph, 'n42')).toMatchObject({ opacity: 0.75, cornerRadius: 5 })
    // A single child shows that the instance was not filled twice.
    expect(graph.getChildren(findNode(graph, 'n41').id)).toHaveLength(1)
    expect(findNode(graph, 'n41', 'n31', 'n22', 'n11')).toMatchObject({
      opacity: 0.5,
      fills: [green],
    })
  })

  test('keeps the instances that the user put there', () => {
    const { graph, populate } = importFirstPage([instance(40, 10)], library(), [])
    const edited = findNode(graph, 'n40')
    const star = findNode(graph, 'n40', 'n11')
    graph.updateNode(star.id, { fills: redFills() })
    // Registers the color as the user's edit, so that it belongs to the instance from here on.
    recordOwnEdits(graph, edited)
    const page = graph.getPages()[2]!
    graph.reparentNode(edited.id, page.id)
    const added = graph.createInstance(findNode(graph, 'n10').id, page.id)!
    populate()
    // Compares identity, so a star that was deleted and created again would fail even with equal
    // values.
    expect(findNode(graph, 'n40', 'n11')).toBe(star)
    expect(added.childIds).toHaveLength(1)
  })

  // The paint stores blue but is bound to variable 60, whose value is red. The variable is on the
  // first page and the instance on the last, so the lookup has to work across pages after the
  // import.
  test('takes the colors of bound paints from their variables', () => {
    const colorValue = { r: 1, g: 0, b: 0, a: 1 }
    const brand = change(60, 'VARIABLE', {
      variableResolvedType: 'COLOR',
      variableDataValues: {
        entries: [{ modeID: guid(61), variableData: { value: { colorValue } } }],
      },
    })
    const bound = [{ ...solid(0, 0, 1)[0]!, colorVar: { value: { alias: { guid: guid(60) } } } }]
    const { graph, populate } = importFirstPage(
      [brand, ...library()],
      [instance(40, 10, [{ guidPath: guidPath(11), fillPaints: bound }])],
    )
    populate()
    expect(findNode(graph, 'n40', 'n11').fills).toMatchObject([{ color: RED }])
  })
})
