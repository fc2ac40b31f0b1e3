/*
 * Exercises components, sets, variants and instances through the editor commands, mostly on a
 * shared fixture with a small and a large variant and an instance of the small one. Changes to a
 * component reach its instances in a microtask, so the tests await a resolved promise before they
 * look at an instance. Nodes taken from the fixture are live records: the assertions read them
 * again after an edit instead of fetching them anew.
 */
import { describe, expect, test } from 'vitest'
import type { SceneNodeType } from '../../../document/records/scene-node'
import { componentFixture } from '../../testing/component-fixture'
import { documentState, editorFixture } from '../../testing/editor-fixture'

describe('making components', () => {
  // Each row holds the selected types, the types on the page afterwards with parents before their
  // children, and the number of undo entries. A lone frame is converted in place, other selections
  // get a wrapper, and an existing component is left alone.
  test.each<[SceneNodeType[], SceneNodeType[], number]>([
    [['FRAME'], ['COMPONENT'], 1],
    [['RECTANGLE'], ['COMPONENT', 'RECTANGLE'], 1],
    [['FRAME', 'GROUP'], ['COMPONENT', 'FRAME', 'GROUP'], 1],
    [['COMPONENT'], ['COMPONENT'], 0],
  ])('a selection of %j gives %j', (selected, result, entryCount) => {
    const { editor, graph, page, add } = editorFixture()
    editor.select(selected.map((type) => add(type).id))
    editor.createComponentFromSelection()
    expect(graph.flattenTree(page.id).map(({ node }) => node.type)).toEqual(result)
    expect(editor.undo.undoStack).toHaveLength(entryCount)
  })

  // `before` is captured once the components exist but before the set does, so it is the state
  // that a single undo must restore. When no set is made, the parent is still the page, which has
  // no definitions.
  function makeSet(...names: string[]) {
    const fixture = editorFixture()
    const components = names.map((name) => fixture.add('COMPONENT', { name }))
    const before = documentState(fixture.graph)
    fixture.editor.select(components.map(({ id }) => id))
    fixture.editor.createComponentSetFromComponents()
    const definitions = fixture.editor.getComponentSetPropertyDefs(components[0]!.parentId!)
    return { ...fixture, components, before, definitions }
  }

  test('a set takes its properties from the names, and one undo brings the names back', () => {
    // The second name has spaces around its slashes to show that the segments are trimmed.
    // "Button" is dropped from both.
    const { editor, graph, components, before, definitions } = makeSet(
      'Button/Primary/Large',
      'Button / Secondary / Large',
    )
    expect(definitions).toMatchObject([
      { name: 'Variant', defaultValue: 'Primary', variantOptions: ['Primary', 'Secondary'] },
      { name: 'Property 2', defaultValue: 'Large', variantOptions: ['Large'] },
    ])
    // Eight random bytes, written as 16 hex digits.
    expect(definitions[0]!.id).toMatch(/^prop:[0-9a-f]{16}$/)
    expect(components[1]).toMatchObject({
      name: 'Secondary, Large',
      componentPropertyValues: { Variant: 'Secondary', 'Property 2': 'Large' },
    })
    // Wrapping and defining the properties are separate steps, but they share one batch and so one
    // label.
    expect(editor.undo.undoLabel).toBe('Create component set')
    editor.undoAction()
    expect(documentState(graph)).toEqual(before)
  })

  test('names of different depths give no properties, and a single component makes no set', () => {
    // The set itself is still made: the page ends up with one child instead of two.
    expect(makeSet('A/B', 'A/B/C')).toMatchObject({
      definitions: [],
      page: { childIds: [expect.anything()] },
    })
    expect(makeSet('A/B').editor.undo.canUndo).toBe(false)
  })
})

describe('instances', () => {
  test('a new instance stands beside its component on the page', () => {
    const { editor, graph, large, set } = componentFixture()
    const id = editor.createInstanceFromComponent(large.id)!
    // The instance stands 40 to the right of the component, whose right edge is therefore at 660,
    // and shares its top edge.
    expect(graph.getNode(id)).toMatchObject({ x: 700, y: 200, componentId: large.id })
    expect([...editor.state.selectedIds]).toEqual([id])
    // A set is no component, so it can't be instantiated itself.
    expect(editor.createInstanceFromComponent(set.id)).toBeNull()
  })

  test('a detached instance follows its component again after undo', () => {
    const { editor, graph, small, instance, listen } = componentFixture()
    const updates = listen('node:updated')
    editor.select([instance.id])
    editor.detachInstance()
    // Detaching must send exactly one update with nothing but the type, and the component must no
    // longer count the node as its instance.
    expect([updates, graph.getInstances(small.id)]).toEqual([
      [[instance.id, { type: 'FRAME' }]],
      [],
    ])
    editor.undoAction()
    expect(graph.getInstances(small.id)).toEqual([instance])
  })

  test('going to the main component switches the page and centers it, also when rotated', async () => {
    const { editor, graph, page, state, add } = editorFixture()
    // The component is on another page than its instance, so the command has to switch pages
    // before it can center anything.
    const component = add('COMPONENT', { x: 50, y: 20, rotation: 90 }, graph.addPage('Other'))
    editor.select([graph.createInstance(component.id, page.id)!.id])
    await editor.goToMainComponent()
    expect(state).toMatchObject({
      currentPageId: component.parentId,
      selectedIds: new Set([component.id]),
      panX: expect.closeTo(400),
      panY: expect.closeTo(330),
    })
  })
})

describe('variants', () => {
  test('a lookup picks by position, and the default variant is the one with default values', () => {
    const { editor, set, small, large } = componentFixture()
    expect(editor.collectVariantOptions(set.id)).toEqual(
      new Map([['Size', new Set(['Large', 'Small'])]]),
    )
    // An empty request rules out neither variant, so only their position decides.
    expect(editor.findVariantByValues(set.id, {})).toBe(small)
    expect(editor.getDefaultVariantForComponentSet(set.id)).toBe(large)
    // The id of a variant instead of a set gives no default.
    expect(editor.getDefaultVariantForComponentSet(small.id)).toBeUndefined()
  })

  test('values follow a renamed property, and conflict once it is removed', () => {
    const { editor, set, small, large } = componentFixture()
    // Every plain object inherits a member called "constructor". The name shows that only a
    // variant's own values are read.
    editor.addPropertyDefinition(set.id, 'constructor')
    // "Size" is the property's id as well as its name. The rename changes the name only, so the
    // removal below still finds the property under "Size".
    editor.renamePropertyDefinition(set.id, 'Size', 'Scale')
    expect(small.componentPropertyValues).toEqual({ Scale: 'Small' })
    expect(editor.getComponentSetVariantConflicts(set.id)).toEqual([])
    editor.removePropertyDefinition(set.id, 'Size')
    // Without "Scale" nothing tells the two variants apart. Neither has a value for the remaining
    // property, which is reported as an empty string.
    expect(editor.getComponentSetVariantConflicts(set.id)).toEqual([
      { values: { constructor: '' }, componentIds: [large.id, small.id] },
    ])
  })

  test('a value that no variant has changes nothing', () => {
    const { editor, instance } = componentFixture()
    editor.switchInstanceVariant(instance.id, 'Size', 'Huge')
    expect(editor.undo.canUndo).toBe(false)
  })
})

test('instance properties show in the content, and outlast a variant switch and a sync', async () => {
  const { editor, graph, instance, large, heart } = componentFixture()
  // The keys are property ids. Size comes last, so the switch has to carry over the three values
  // set before it. The icon is given by component key, and the value read back below is the
  // component's id.
  const values = { Label: 'Buy', Badge: 'false', Icon: 'heart-key', Size: 'Large' }
  for (const [id, value] of Object.entries(values))
    editor.setInstanceComponentProperty(instance.id, id, value)
  // A direct graph change adds no undo entry, which is why the labels at the end list only four.
  graph.updateNode(large.id, { opacity: 0.5 })
  await Promise.resolve()

  expect(instance).toMatchObject({ name: 'Large', width: 160, opacity: 0.5 })
  expect(graph.flattenTree(instance.id).map(({ node }) => node)).toMatchObject([
    { type: 'FRAME' },
    { text: 'Buy' },
    { name: 'badge', visible: false },
    { name: 'heart', componentId: heart.id },
    { name: 'heart outline' },
  ])
  const shown = editor
    .getInstanceComponentPropertyDefinitions(instance.id)
    .map((definition) => editor.getInstanceComponentPropertyValue(instance.id, definition))
  // The set's own property comes first, followed by those of the variant.
  expect(shown).toEqual(['Large', 'Buy', 'false', heart.id])
  expect(editor.undo.undoStack.map(({ label }) => label)).toEqual([
    'Change Label',
    'Change Badge',
    'Change Icon',
    'Switch variant',
  ])
})

describe('nested instances', () => {
  // One turn of the microtask queue is enough for a pending sync to run.
  const syncDone = () => Promise.resolve()

  test('a change of the inner component reaches the instances of the outer one', async () => {
    const { editor, graph, instance, star } = componentFixture()
    await syncDone()
    editor.updateNodeWithUndo(star.id, { opacity: 0.5 })
    await syncDone()
    // The instance's last child is the nested icon, so the change has to pass through two levels:
    // from the star to the nested instance and on into the outer one.
    expect(graph.getChildren(instance.id).at(-1)?.opacity).toBe(0.5)
  })

  test('a swapped nested instance keeps the size of its new component', async () => {
    const { editor, graph, instance, small, heart } = componentFixture()
    // Gives the new icon a width of its own. The later change of `small` triggers a sync of the
    // outer instance, which must not bring the old icon's width back.
    editor.updateNode(heart.id, { width: 24 })
    editor.setInstanceComponentProperty(instance.id, 'Icon', heart.id)
    await syncDone()
    editor.updateNode(small.id, { opacity: 0.5 })
    await syncDone()
    expect(graph.getChildren(instance.id).at(-1)?.width).toBe(24)
  })

  test('a binding inside a nested instance survives a sync of the outer instance', async () => {
    const { editor, graph, instance, small } = componentFixture()
    const { id } = graph.createVariable('gap', 'FLOAT', graph.createCollection('sizes').id)
    // The last node of the flattened tree lies inside the nested icon, not directly in the outer
    // instance.
    const outline = graph.flattenTree(instance.id).at(-1)!.node
    editor.bindVariable(outline.id, 'x', id)
    editor.updateNode(small.id, { opacity: 0.5 })
    await syncDone()
    expect(outline.boundVariables).toEqual({ x: id })
  })

  test('a nested instance has the properties, variants and main component of a direct one', async () => {
    const { editor, graph, page, add, small, large } = componentFixture()
    // Builds a second level: the card contains an instance of `small`, and `button` is the copy of
    // it inside an instance of the card.
    const card = add('COMPONENT')
    graph.createInstance(small.id, card.id)
    const button = graph.getChildren(graph.createInstance(card.id, page.id)!.id)[0]!
    // Size from the set, and Label, Badge and Icon.
    expect(editor.getInstanceComponentPropertyDefinitions(button.id)).toHaveLength(4)
    editor.setInstanceComponentProperty(button.id, 'Label', 'Buy')
    editor.switchInstanceVariant(button.id, 'Size', 'Large')
    await syncDone()
    // The outer component's edits don't bring the old variant back.
    editor.updateNode(card.id, { opacity: 0.5 })
    // Only a button that now follows `large` picks up 0.25. The width of 160 is that of `large`
    // too, while the text is the button's own.
    editor.updateNode(large.id, { opacity: 0.25 })
    await syncDone()
    const label = graph.flattenTree(button.id).find(({ node }) => node.type === 'TEXT')!.node
    expect([button.width, button.opacity, label.text]).toEqual([160, 0.25, 'Buy'])
    editor.select([button.id])
    await editor.goToMainComponent()
    expect([...editor.state.selectedIds]).toEqual([large.id])
  })
})

// Undo has to sync the instance both when the entry holds the component's old width and when the
// entry concerns another node.
test.each(['a drag', 'two entries'])(
  'after undo, an instance follows a component that was edited by %s',
  async (kind) => {
    const { editor, instance, small, add } = componentFixture()
    const other = add('STAR')
    await Promise.resolve()
    if (kind === 'a drag') {
      // A drag updates the node without history and then commits once with the values from before
      // it. Undo therefore goes back to 80, not to the 90 in between.
      editor.updateNode(small.id, { width: 90 })
      await Promise.resolve()
      editor.updateNode(small.id, { width: 95 })
      editor.commitNodeUpdate(small.id, { width: 80 })
    } else {
      // Undo takes back only the star's move, so the component and its instance stay at 95.
      editor.updateNodeWithUndo(small.id, { width: 95 })
      editor.updateNodeWithUndo(other.id, { x: 5 })
    }
    await Promise.resolve()
    editor.undoAction()
    await Promise.resolve()
    expect(instance.width).toBe(kind === 'a drag' ? 80 : 95)
  },
)
