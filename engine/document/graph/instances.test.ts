/*
 * Checks how instances follow their component through creating, syncing, swapping, cloning,
 * detaching and deleting. Each test starts from the same small graph: a component with one text
 * label, and an instance of it on the page. A test then changes nodes or writes `overrides` by
 * hand and compares the result, in most cases after `syncInstances` has carried the component's
 * state over.
 */
import { expect, test } from 'vitest'
import { overrideKeyOf } from '../records/component-fields'
import { graphFixture, redFills } from '../testing/graph-fixture'
import { recordCopyEdits } from './own-edits'

function setup() {
  const fixture = graphFixture()
  const { graph, page, add } = fixture
  const component = add('COMPONENT', { name: 'Button', x: 300, width: 80 })
  const label = add('TEXT', { text: 'OK' }, component)
  const instance = graph.createInstance(component.id, page.id)!
  return { ...fixture, component, label, instance, labelCopy: graph.getChildren(instance.id)[0]! }
}

test('a sync copies what is not overridden, without update events', () => {
  const { graph, recordEvents, component, label, instance, labelCopy } = setup()
  // The component sits at 300, so an `x` of 0 shows that creation leaves the position out, while
  // the width of 80 and the text are copied.
  expect([instance, labelCopy]).toMatchObject([
    { name: 'Button', x: 0, width: 80 },
    { text: 'OK', componentId: label.id },
  ])
  // Pins the width of 80 and the text "OK". The instance's own field has a plain key, the label's
  // is prefixed with the id of the copy.
  instance.overrides = { width: true, [overrideKeyOf(labelCopy.id, 'text')]: 'OK' }
  const variable = graph.createVariable('size', 'FLOAT', graph.createCollection('Sizes').id)
  // The label itself has no such binding, and the sync must not take it from the copy.
  graph.bindVariable(labelCopy.id, 'opacity', variable.id)
  graph.updateNode(component.id, { width: 10, opacity: 0.5 })
  graph.updateNode(label.id, { text: 'Cancel', fills: redFills(), x: 9 })
  // Recording starts after the edits above, so that only events of the sync itself would be
  // caught.
  const events = recordEvents()

  // The result lists the fields that the sync wrote, by node. The width of 10 and the text
  // "Cancel" are missing because overrides hold them back.
  expect(graph.syncInstances(component.id)).toEqual(
    new Map<string, object>([
      [instance.id, { opacity: 0.5 }],
      [labelCopy.id, { fills: redFills(), x: 9 }],
    ]),
  )
  expect([instance, labelCopy]).toMatchObject([
    { width: 80, opacity: 0.5 },
    { text: 'OK', x: 9, fills: redFills(), boundVariables: { opacity: variable.id } },
  ])
  // The values are equal but must not be one shared object, or changing the label's fills in place
  // would change the copy too.
  expect(labelCopy.fills).not.toBe(label.fills)
  expect(events).toEqual([])
})

test('a sync adds and reorders children, and leaves the content of a swapped instance alone', () => {
  const { graph, add, component, label, instance } = setup()
  const icon = add('INSTANCE', {}, component)
  add('ELLIPSE', {}, icon)
  graph.reorderChild(icon.id, component.id, 0)
  add('STAR', {}, instance)
  graph.syncInstances(component.id)
  const children = graph.getChildren(instance.id)
  // The copies take the component's order, with the icon first. The star has no original, hence
  // the null, and stays behind them.
  expect(children.map((child) => child.componentId)).toEqual([icon.id, label.id, null])

  const iconCopy = children[0]!
  const other = add('COMPONENT')
  // Once `componentId` names the other component, only `sourceComponentId` still tells which layer
  // the copy stands for.
  instance.overrides = {
    [overrideKeyOf(iconCopy.id, 'componentId')]: other.id,
    [overrideKeyOf(iconCopy.id, 'sourceComponentId')]: icon.id,
  }
  graph.swapInstanceComponent(iconCopy.id, other.id)
  graph.syncInstances(component.id)
  // A count of 3 shows that the swapped copy was recognised and no second icon was added. Its
  // content stays empty like its new component, without the icon's ellipse.
  expect([instance.childIds.length, iconCopy.childIds]).toEqual([3, []])
})

test('an instance is named after its component until it is renamed, and its layers follow theirs', () => {
  const { graph, page, add, component, label, instance, labelCopy } = setup()
  const renamed = graph.createInstance(component.id, page.id)!
  graph.updateNode(renamed.id, { name: 'Mine' })
  const [small, large] = ['Small', 'Large'].map((name) => add('COMPONENT', { name }))
  const nested = graph.createInstance(small!.id, component.id)!
  graph.updateNode(component.id, { name: 'Link' })
  graph.updateNode(label.id, { name: 'Title' })
  graph.updateNode(nested.id, { name: 'Icon' })
  graph.syncInstances(component.id)
  const copy = graph.getChildren(instance.id)[1]!
  // The component's new name "Link" does not reach the instance through a sync, whereas layers
  // take the names of their originals, a nested instance included.
  expect([instance, labelCopy, copy].map(({ name }) => name)).toEqual(['Button', 'Title', 'Icon'])

  // Named like its component again, the nested instance no longer counts as renamed, so swapping
  // its copy yields "Large", while "Mine" survives the swap.
  graph.updateNode(nested.id, { name: 'Small' })
  graph.syncInstances(component.id)
  for (const { id } of [copy, renamed]) graph.swapInstanceComponent(id, large!.id)
  graph.syncInstances(component.id)
  expect([copy.name, renamed.name]).toEqual(['Large', 'Mine'])
})

test('an imported instance keeps the width that its file stores for an edited text', () => {
  const { graph, component, label, instance, labelCopy } = setup()
  // Both texts get the same resize mode, so that it is no difference to record.
  for (const { id } of [label, labelCopy]) graph.updateNode(id, { textAutoResize: 'HEIGHT' })
  graph.updateNode(labelCopy.id, { text: 'Cancel', width: 60 })
  recordCopyEdits(graph, instance, [labelCopy])
  // This fitter returns the changes as they are, so the width of 60 can only come from the
  // recorded edit.
  graph.syncInstances(component.id, { fitText: (_text, changes) => changes })
  expect(labelCopy).toMatchObject({ text: 'Cancel', width: 60 })
})

test('a sync drops the caches of the nodes that it changes', () => {
  const { graph, component, label, instance, labelCopy } = setup()
  // Written straight to the record, because an update through the graph might clear the caches
  // itself.
  Object.assign(labelCopy, { textPicture: new Uint8Array(1), figmaDerivedTextGlyphs: [] })
  graph.syncInstances(component.id)
  // Nothing differed from the component yet, so the caches are still valid and have to stay.
  expect(labelCopy.textPicture).not.toBeNull()

  graph.updateNode(instance.id, { flipX: true })
  graph.updateNode(label.id, { text: 'Cancel' })
  graph.updateNode(component.id, { width: 200 })
  // Flipped at `x` 0, the instance has its origin at its width, 80. Reading it before the sync
  // would let a stale cached position show up below, where 200 is expected.
  expect(graph.getAbsolutePosition(instance.id).x).toBe(80)
  graph.syncInstances(component.id)
  expect([
    labelCopy.textPicture,
    labelCopy.figmaDerivedTextGlyphs,
    graph.getAbsolutePosition(instance.id).x,
  ]).toEqual([null, null, 200])
})

test('an instance inside its own component is neither created nor synced', () => {
  const { graph, component, label, instance } = setup()
  // The first call fails because the parent is the component itself, the second because a text is
  // no component.
  expect([
    graph.createInstance(component.id, component.id),
    graph.createInstance(label.id, instance.id),
  ]).toEqual([null, null])
  // Moving gets the instance into its component without `createInstance`, so here the sync has to
  // refuse. An unchanged node count shows that it copied nothing.
  graph.reparentNode(instance.id, component.id)
  const nodeCount = graph.nodes.size
  graph.syncInstances(component.id)
  expect(graph.nodes.size).toBe(nodeCount)
})

test('a cloned instance keeps its overridden text through the next sync', () => {
  const { graph, page, component, instance, labelCopy } = setup()
  graph.updateNode(labelCopy.id, { text: 'Buy' })
  instance.overrides = { width: true, [overrideKeyOf(labelCopy.id, 'text')]: 'Buy' }
  const clone = graph.cloneTree(instance.id, page.id)!
  graph.syncInstances(component.id)
  const [text] = graph.getChildren(clone.id)
  // The key must name the clone's own text. If it kept the old id, the sync would find no edit for
  // the new text and reset it to "OK".
  expect([text!.text, clone.overrides]).toEqual([
    'Buy',
    { width: true, [`${text!.id}:text`]: 'Buy' },
  ])
})

test('swapping, detaching and deleting keep the instance index current', () => {
  const { graph, page, add, component, instance } = setup()
  const named = graph.createInstance(component.id, page.id, {
    name: 'Mine',
    overrides: { width: true },
  })!
  const other = add('COMPONENT', { name: 'Link', width: 30 })
  add('LINE', {}, other)
  for (const { id } of [instance, named]) graph.swapInstanceComponent(id, other.id)
  expect(graph.getInstances(component.id)).toEqual([])
  // Both were 80 wide. Only the instance without a width override takes the 30 of its new
  // component.
  expect(graph.getInstances(other.id)).toMatchObject([
    { name: 'Link', width: 30 },
    { name: 'Mine', width: 80 },
  ])
  expect(graph.getChildren(instance.id)).toMatchObject([{ type: 'LINE' }])

  graph.detachInstance(named.id)
  graph.deleteNode(instance.id)
  // Detaching removes one id from the index and deleting the other, which leaves an empty set
  // instead of no entry.
  expect([
    named.type,
    named.componentId,
    named.overrides,
    graph.instanceIndex.get(other.id)?.size,
  ]).toEqual(['FRAME', null, {}, 0])
})
