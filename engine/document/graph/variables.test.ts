/*
 * Exercises variables through the graph: their values per mode, aliases, the removal of modes and
 * collections, and the bindings on nodes. The tests share a collection with a default mode and a
 * "dark" one, holding a number and a color.
 */
import { expect, test } from 'vitest'
import { graphFixture, RED, redFills } from '../testing/graph-fixture'

/**
 * `size` exists before the dark mode is added and `color` is created after it, so the tests cover
 * both ways in which a mode receives its value.
 */
function setup() {
  const fixture = graphFixture()
  const { graph } = fixture
  const collection = graph.createCollection('Theme')
  const size = graph.createVariable('size', 'FLOAT', collection.id, 1)
  graph.addMode(collection.id, 'dark', 'Dark')
  return {
    ...fixture,
    collection,
    size,
    color: graph.createVariable('color', 'COLOR', collection.id, RED),
  }
}

test('each mode gets its own copy of a value', () => {
  const { graph, size, color } = setup()
  const [light, dark] = Object.values(color.valuesByMode)
  expect([dark, size.valuesByMode.dark]).toEqual([RED, 1])
  // Equal contents are not enough: with a shared object, editing the color of one mode would
  // change the other.
  expect(light).not.toBe(dark)
  expect(() => graph.createVariable('x', 'FLOAT', 'nope')).toThrow('Collection "nope" not found')
})

test('a value resolves in the mode of the nearest ancestor that picks one, through aliases', () => {
  const { graph, add, collection, size } = setup()
  size.valuesByMode.dark = 2
  const alias = graph.createVariable('alias', 'FLOAT', collection.id, { aliasId: size.id })
  const inside = add('TEXT', {}, add('FRAME', { variableModes: { [collection.id]: 'dark' } }))
  // The first text sits in a frame that picks "dark", so the alias leads to 2. The second has no
  // such ancestor and gets the 1 of the active default mode.
  expect(
    [inside, add('TEXT')].map(({ id }) => graph.resolveNumberVariableForNode(id, alias.id)),
  ).toEqual([2, 1])
  // An unknown mode falls back to the value 1, and asking for a color from a number variable gives
  // undefined.
  expect([graph.resolveVariable(size.id, 'unknown'), graph.resolveColorVariable(size.id)]).toEqual([
    1,
    undefined,
  ])
  // Now `size` and `alias` point at each other in dark mode. Resolving has to end with undefined
  // instead of looping.
  size.valuesByMode.dark = { aliasId: alias.id }
  expect(graph.resolveVariable(alias.id, 'dark')).toBeUndefined()
})

test('an alias into another collection resolves in the mode that the node has there', () => {
  const { graph, add, collection, size } = setup()
  size.valuesByMode.dark = 2
  const tokens = graph.createCollection('tokens')
  const alias = graph.createVariable('alias', 'FLOAT', tokens.id, { aliasId: size.id })
  // The frame picks a mode for the collection of `size` only. The alias lives in `tokens`, which
  // has no "dark" mode, so 2 can only come from looking up the mode again for the target's
  // collection.
  const inside = add('TEXT', {}, add('FRAME', { variableModes: { [collection.id]: 'dark' } }))
  const resolve = () =>
    [inside, add('TEXT')].map(({ id }) => graph.resolveNumberVariableForNode(id, alias.id))
  expect(resolve()).toEqual([2, 1])
  // With dark active, the text outside the frame also gets 2, and so does a lookup without a node.
  graph.activeMode.set(collection.id, 'dark')
  expect([...resolve(), graph.resolveVariable(alias.id, tokens.defaultModeId)]).toEqual([2, 2, 2])
})

test('removing the default mode promotes the next one, and the last mode stays', () => {
  const { graph, collection, size } = setup()
  // The first call makes "dark" both the default and the active mode. The second would leave no
  // mode, so it changes nothing.
  graph.removeMode(collection.id, collection.defaultModeId)
  graph.removeMode(collection.id, 'dark')
  expect([
    collection.defaultModeId,
    graph.getActiveModeId(collection.id),
    size.valuesByMode,
  ]).toEqual(['dark', 'dark', { dark: 1 }])
})

test.each([
  ['fills/0/color', 'size', 'Cannot bind FLOAT variable to color field "fills/0/color"'],
  ['fills/3/color', 'color', 'Index 3 out of range for fills (length 1)'],
  ['opacity', 'color', 'Cannot bind COLOR variable to scalar field "opacity"'],
  ['fontFamily', 'size', 'Cannot bind FLOAT variable to string field "fontFamily"'],
  ['visible', 'size', 'Cannot bind FLOAT variable to boolean field "visible"'],
  ['cornerSmoothing', 'size', 'Unknown binding field "cornerSmoothing"'],
] as const)(
  'binding %s to the %s variable throws and changes nothing',
  (key, variable, message) => {
    const fixture = setup()
    // The "whole" binding would be dropped by a successful paint binding, so finding it intact
    // shows that validation comes before the write.
    const node = fixture.add('RECTANGLE', { fills: redFills(), boundVariables: { fills: 'whole' } })
    expect(() => fixture.graph.bindVariable(node.id, key, fixture[variable].id)).toThrow(message)
    expect(node.boundVariables).toEqual({ fills: 'whole' })
  },
)

test('removing a collection removes its variables and all bindings to them', () => {
  const { graph, add, recordEvents, collection, color } = setup()
  const node = add('RECTANGLE', {
    fills: redFills(2),
    boundVariables: { fills: 'whole', x: 'other' },
  })
  // This first binding displaces "whole", which is why only `x` is left at the end.
  graph.bindVariable(node.id, 'fills/0/color', color.id)
  graph.bindVariable(node.id, 'fills/1/color', color.id)
  const events = recordEvents()
  graph.removeCollection(collection.id)
  // Both paint bindings go in a single event, and `size`, which is bound nowhere, causes none.
  expect(events).toEqual([['updated', node.id, { boundVariables: { x: 'other' } }]])
  expect([graph.variables.size, graph.activeMode.size]).toEqual([0, 0])
})
