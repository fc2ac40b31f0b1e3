/*
 * Checks that instances take over changes of their components and still keep what the user changed
 * in them, across undo and redo, detaching, moving and variant switches. Copies are updated some
 * time after an edit, so the tests await `syncDone` before they read them. The first random test
 * repeats the recorded edits in a new instance and compares the two; the second compares whole
 * document states for each depth of the undo stack. The remaining tests each set up one situation
 * on the button or card fixture.
 */
import { expect, test } from 'vitest'
import { followsComponent } from '../document/graph/instance-links'
import { createSceneNode } from '../document/records/create-scene-node'
import type { NodeId } from '../document/records/node-id'
import { solidFill } from '../document/records/paint'
import { keysOf, pickKeys, valuesEqual } from '../document/records/plain-data'
import { CONTAINER_TYPES, type NodeChanges, type SceneNode } from '../document/records/scene-node'
import { closeTo, expectConsistentTree, RED, redFills } from '../document/testing/graph-fixture'
import { type SeededRandom, seededRandom } from '../document/testing/seeded-random'
import { loadTestFonts } from '../fonts/testing/test-fonts'
import { readBack } from '../interchange/fig/testing/read-back'
import { withTextAutoResize } from './commands/nodes/text-auto-resize'
import { componentFixture } from './testing/component-fixture'
import { documentState, withLayoutTolerance } from './testing/editor-fixture'

/**
 * Awaiting a resolved promise lets the microtasks queued before it run first, and the tests count
 * on the sync having happened by then.
 */
const syncDone = () => Promise.resolve()

/** The buttons of the component fixture, a card that holds one of them, and instances of both. */
function cardFixture() {
  const fixture = componentFixture()
  const { graph, page, add, small, instance } = fixture
  const card = add('COMPONENT', { name: 'Card', x: 900, width: 200, height: 120 })
  add('RECTANGLE', { name: 'background', width: 200, height: 120 }, card)
  const row = add('FRAME', { name: 'row', layoutMode: 'HORIZONTAL', width: 180 }, card)
  add('TEXT', { name: 'title', text: 'Title', textAutoResize: 'WIDTH_AND_HEIGHT' }, row)
  // A nested instance inside the card, so each card instance contains a copy of an instance. Many
  // tests look it up by its name, "Small".
  const button = graph.createInstance(small.id, row.id)!
  // Its right edge is at 190 of 200, so it keeps 10 units to the right side when an instance is
  // widened.
  add('RECTANGLE', { name: 'pin', x: 170, width: 20, horizontalConstraint: 'MAX' }, card)
  const cards = [0, 300].map((x) => graph.createInstance(card.id, page.id, { x, y: 500 })!)
  // Remembers the component that each instance started with. Switching a variant changes
  // `componentId`, but a comparison has to start from the first component and repeat the switch.
  const componentIds = new Map([instance, button, ...cards].map((it) => [it.id, it.componentId!]))
  // This lays out the page.
  fixture.editor.updateNode(page.id, {})
  return { ...fixture, card, cards, componentIds }
}

type Fixture = ReturnType<typeof cardFixture>

/** Something that the user did in an instance, repeatable in another one. */
interface OwnEdit {
  instanceId: NodeId
  /** The length of the undo stack with this edit. */
  depth: number
  /** For a switch of the variant, the layers of both: their names decide which edits are kept. */
  variantLayers: string | null
  /**
   * Takes the target as an argument because the layers of another instance have other ids.
   */
  apply(instance: SceneNode): void
}

/**
 * Ids and links differ between any two instances. The box is left out because it is compared
 * separately, with a tolerance.
 */
const UNCOMPARED_FIELDS = new Set([
  ...['id', 'parentId', 'childIds', 'componentId', 'overrides', 'source'],
  ...['x', 'y', 'width', 'height'],
])

/** The node's box and whatever else differs from a new node of its type, with its children. */
function contentOf(
  { graph }: Pick<Fixture, 'graph'>,
  node: SceneNode,
  boxMatcher: (box: object) => object = (box) => box,
  isRoot = true,
): object {
  const { x, y, width, height } = node
  // Only fields that differ from a new node are kept, which makes a failed comparison short enough
  // to read.
  const defaults = createSceneNode(() => '', node.type)
  // An instance that existed when its component was renamed has the former name.
  const hasOwnName = followsComponent(graph, node)
  const changed = keysOf(node).filter(
    (field) =>
      !UNCOMPARED_FIELDS.has(field) &&
      !(field === 'name' && hasOwnName) &&
      !valuesEqual(node[field], defaults[field]),
  )
  // The root's position is left out, since the instance to compare with is created elsewhere on
  // the page. The children's positions are relative and do count.
  return {
    ...pickKeys(node, [...changed, 'type']),
    box: boxMatcher(isRoot ? { width, height } : { x, y, width, height }),
    children: graph
      .getChildren(node.id)
      .map((child) => contentOf({ graph }, child, boxMatcher, false)),
  }
}

function findCopy({ graph }: Fixture, instance: SceneNode, originalId: NodeId) {
  return graph
    .flattenTree(instance.id)
    .map(({ node }) => node)
    .find(({ id, componentId }) => {
      // An instance whose variant was switched points to the new variant. The outer instance's
      // overrides then still hold the component it had before, which is the one that identifies
      // the layer.
      const beforeSwap = instance.overrides[`${id}:sourceComponentId`]
      return (beforeSwap ?? componentId) === originalId
    })
}

/**
 * The value is the number of the step, so two edits in one run rarely write the same thing and a
 * lost one shows up. As an opacity it stays below 1 for the 40 steps of the test.
 */
function randomChanges(random: SeededRandom, value: number): NodeChanges {
  return random.pick<NodeChanges>([
    { text: `text ${value}`, name: `name ${value}` },
    { fills: [{ ...solidFill(RED), opacity: value / 100 }], opacity: value / 1000 },
    { width: 20 + value },
    { x: value },
    { fontSize: 10 + (value % 30), cornerRadius: value },
  ])
}

/**
 * One line for each layer, with its depth, type and name. Equal strings mean that a variant switch
 * would match the same layers.
 */
function variantLayersOf({ graph, set }: Fixture): string {
  return graph
    .flattenTree(set.id)
    .map(({ node, depth }) => [depth, node.type, node.name].join())
    .join('\n')
}

/** Makes an edit in an instance and returns how to repeat it in another one. */
function editInstance(fixture: Fixture, random: SeededRandom, value: number) {
  const { editor, graph } = fixture
  const instance = graph.getNode(random.pick([...fixture.componentIds.keys()]))
  // The instance may have been deleted by an earlier step.
  if (!instance) return null
  const originalIds = graph.flattenTree(instance.id).flatMap(({ node: { id, componentId } }) => {
    const beforeSwap = instance.overrides[`${id}:sourceComponentId`]
    // The empty array makes `flatMap` skip layers without an original, which are those that the
    // user added to the instance.
    return (beforeSwap ?? componentId ?? []) as NodeId
  })
  // In about one of five cases the edit goes to the instance itself, marked by null.
  const originalId = random.chance(0.2) ? null : random.pick(originalIds)
  // Wraps an edit so that it finds the copy of the same original in whichever instance it is
  // given. If that layer is gone, the edit does nothing.
  const onCopy = (edit: (id: NodeId) => void) => (target: SceneNode) => {
    const copy = originalId ? findCopy(fixture, target, originalId) : target
    if (copy) edit(copy.id)
  }
  const changes = randomChanges(random, value)
  const edited = originalId ? findCopy(fixture, instance, originalId) : instance
  // Auto layout places its children, so moving one is no edit.
  if ('x' in changes && graph.getNode(edited?.parentId ?? '')?.layoutMode !== 'NONE') return null
  // The changes, the size and the command are drawn here, once. Drawing inside the commands would
  // make the repetition in a new instance differ from the first run.
  const size = random.pick(['Large', 'Small'])
  const update = onCopy((id) => editor.updateNodeWithUndo(id, changes))
  const switchVariant = onCopy((id) => editor.switchInstanceVariant(id, 'Size', size))
  // The three equal entries give plain updates three of the seven chances.
  const apply = random.pick<OwnEdit['apply']>([
    update,
    update,
    update,
    (target) => void editor.createShape('STAR', 0, 0, 9, 9, target.id),
    onCopy((id) => {
      // With no layer chosen the selection is emptied, so that the instance itself is not deleted.
      editor.select(originalId ? [id] : [])
      editor.deleteSelected()
    }),
    switchVariant,
    onCopy((id) => editor.setInstanceComponentProperty(id, 'Label', `label ${value}`)),
  ])
  // Taken before the edit is applied, because the names at the time of the switch decide what it
  // keeps.
  const variantLayers = apply === switchVariant ? variantLayersOf(fixture) : null
  apply(instance)
  return { instanceId: instance.id, variantLayers, apply }
}

function editComponent(fixture: Fixture, random: SeededRandom, value: number): void {
  const { editor, graph, card, small, large, star } = fixture
  const component = random.pick([card, small, large, star])
  // Looks up through all ancestors, since a layer can be nested several levels below an instance.
  const isInInstance = (node: SceneNode): boolean => {
    const parent = graph.getNode(node.parentId ?? '')
    return parent !== undefined && (parent.type === 'INSTANCE' || isInInstance(parent))
  }
  const nodes = [component, ...graph.flattenTree(component.id).map(({ node }) => node)]
  // Layers inside an instance, and instances themselves, are left out, so the edit changes
  // something that the component defines on its own.
  const node = random.pick(nodes.filter((it) => !isInInstance(it) && it.type !== 'INSTANCE'))
  const update = () => editor.updateNodeWithUndo(node.id, randomChanges(random, value))
  // Deleting, grouping or reordering is meant for the layers of a component, so these commands are
  // skipped when the component itself was picked.
  const onLayer = (edit: () => void) => () => {
    if (node === component) return
    editor.select([node.id])
    edit()
  }
  random.pick<() => void>([
    update,
    update,
    update,
    () => editor.createShape('ELLIPSE', 1, 2, 30, 30, component.id),
    onLayer(() => editor.deleteSelected()),
    onLayer(() => editor.groupSelected()),
    onLayer(() => editor.frameSelection()),
    onLayer(() => editor.bringToFront()),
    onLayer(() => editor.sendBackward()),
    () => editor.setLayoutMode(node.id, random.pick(['NONE', 'VERTICAL', 'HORIZONTAL'])),
    () => {
      // The variable goes to the first fill, so the node must have one.
      const [variable] = editor.getVariablesByType('COLOR')
      if (variable && node.fills.length > 0)
        editor.bindVariable(node.id, 'fills/0/color', variable.id)
    },
  ])()
}

/**
 * Boxes are matched approximately because layout can leave small differences. All other fields are
 * compared exactly.
 */
const withTolerance = (box: object) => closeTo(box, 1)

/**
 * A switch of the variant passes edits on to layers of the same name. It can't be repeated after those
 * have changed, nor in a new instance of an outer component that was switched itself.
 */
function canRepeat(fixture: Fixture, edits: readonly OwnEdit[], instanceId: NodeId): boolean {
  const { graph, card } = fixture
  return edits.every((edit, index) => {
    // Edits other than a variant switch can be repeated at any time.
    if (edit.variantLayers === null) return true
    // A switch in this instance is repeatable only while the variants still have the layers and
    // names that they had then.
    if (edit.instanceId === instanceId) return edit.variantLayers === variantLayersOf(fixture)
    // The button in the card was switched there. A new card instance starts with the switched
    // button, whereas this one went through the switch with the edits it had by then. The two are
    // comparable only if this instance had no earlier edits.
    const isInCard = graph.isDescendant(edit.instanceId, card.id)
    return !isInCard || edits.slice(0, index).every((earlier) => earlier.instanceId !== instanceId)
  })
}

/** Expects each instance to equal a new one in which the user's edits are repeated. */
async function expectInSync(fixture: Fixture, edits: readonly OwnEdit[]): Promise<void> {
  const { editor, graph, page } = fixture
  // Repeating edits adds steps to the undo history. The stacks are set aside here and put back at
  // the end, so the steps of the test stay as they were.
  const { undoStack, redoStack } = editor.undo
  editor.undo.clear()
  for (const [instanceId, componentId] of fixture.componentIds) {
    const instance = graph.getNode(instanceId)
    if (!instance) continue
    const ownEdits = edits.filter((edit) => edit.instanceId === instanceId)
    if (!canRepeat(fixture, edits, instanceId)) continue
    // Starts from the original component, not the current one, because `ownEdits` includes any
    // switch of the variant.
    const fresh = graph.createInstance(componentId, page.id)!
    for (const edit of ownEdits) {
      edit.apply(fresh)
      // The sync runs between the repeated edits as it did between the first ones, so each edit
      // meets an up-to-date instance.
      await syncDone()
    }
    await syncDone()
    // The matchers belong on the expected side only, so the instance under test is passed without
    // a tolerance.
    expect(contentOf(fixture, instance)).toEqual(contentOf(fixture, fresh, withTolerance))
    // Removed before the next instance is compared, so it can't show up in the document states
    // that are compared later.
    graph.deleteNode(fresh.id)
    await syncDone()
  }
  Object.assign(editor.undo, { undoStack, redoStack })
}

/** A file with each instance on its own page reads the same whole and page by page. */
function expectSamePagesInFile({ graph, page }: Fixture): void {
  const layers = graph.getChildren(page.id)
  const instances = layers.filter(({ type }) => type === 'INSTANCE')
  // Everything but the instances goes on the first page, and each instance gets a page of its own.
  // An instance then has to find its component on a page other than its own.
  const others = layers.filter((layer) => !instances.includes(layer))
  const [whole, byPage] = (['all', 'first-page'] as const).map((populate) => {
    const copy = readBack(graph, [others, ...instances.map((instance) => [instance])], populate)
    return copy
      .getPages()
      .map(({ id }) => copy.getChildren(id).map((n) => contentOf({ graph: copy }, n)))
  })
  // How the pages are populated must make no difference to their content.
  expect(byPage).toEqual(whole)
}

test.each(Array.from({ length: 20 }, (_, seed) => seed))(
  'after edits on both sides, instances equal new ones with the same edits (seed %i)',
  async (seed) => {
    const fixture = cardFixture()
    const { editor, graph } = fixture
    // Needed by the command that binds a color variable, which does nothing if there is no
    // variable.
    editor.addCollection({
      id: 'colors',
      name: '',
      modes: [{ modeId: 'a', name: '' }],
      defaultModeId: 'a',
      variableIds: [],
    })
    graph.createVariable('red', 'COLOR', 'colors')
    // The second turn also covers work that was queued during the first one.
    await syncDone()
    await syncDone()
    const random = seededRandom(seed)
    // Read after the first sync, so that undoing everything is compared with a settled document.
    const start = documentState(graph)
    let edits: OwnEdit[] = []
    for (let step = 1; step <= 40; step++) {
      const depth = editor.undo.undoStack.length
      // An undone edit stays in the list. The filter on `depth` below ignores it for as long as
      // the stack is shorter.
      if (random.chance(0.15)) editor.undoAction()
      else if (random.chance(0.5)) {
        const edit = editInstance(fixture, random, step)
        if (edit && editor.undo.undoStack.length > depth) {
          // A new step discards the steps that could be redone, so edits deeper than the current
          // stack are gone for good. With 3 steps left after two undos, edits of depth 4 and 5 are
          // dropped and the new one gets depth 4.
          edits = edits.filter((it) => it.depth <= depth)
          edits.push({ ...edit, depth: depth + 1 })
        }
      } else {
        editComponent(fixture, random, step)
        // A change of the component discards them too, but it is no edit of an instance and so
        // isn't recorded.
        if (editor.undo.undoStack.length > depth) edits = edits.filter((it) => it.depth <= depth)
      }
      await syncDone()
      // Keeps just the edits whose step is on the undo stack at this moment.
      const active = edits.filter((it) => it.depth <= editor.undo.undoStack.length)
      await expectInSync(fixture, active)
      expectConsistentTree(graph)
    }
    // Clears the redo stack that a random undo may have left.
    editor.createShape('LINE', 0, 0, 1, 1)
    const end = documentState(graph)
    // Each undo is followed by a sync, so a sync that writes over restored values would show up in
    // the comparison with the start.
    while (editor.undo.canUndo) {
      editor.undoAction()
      await syncDone()
    }
    expect(documentState(graph)).toEqual(withLayoutTolerance(start))
    while (editor.undo.canRedo) {
      editor.redoAction()
      await syncDone()
    }
    expect(documentState(graph)).toEqual(withLayoutTolerance(end))
    expectSamePagesInFile(fixture)
  },
)

function runRandomStructureCommand(
  { editor, graph, page, heart, star }: Fixture,
  random: SeededRandom,
): void {
  const nodes = graph.flattenTree(page.id).map(({ node }) => node)
  // Falls back to the page when no instance is left, so the commands below have an id to work
  // with.
  const instance = random.pick(nodes.filter(({ type }) => type === 'INSTANCE')) ?? page
  const node = random.pick(nodes)
  const { id: parentId } = random.pick(nodes.filter(({ type }) => CONTAINER_TYPES.has(type)))
  const value = random.int(1, 99)
  // Most of the commands act on the selection, so it has to be set before one of them runs.
  editor.select([node.id])
  random.pick<() => void>([
    editor.groupSelected,
    editor.frameSelection,
    editor.wrapInAutoLayout,
    editor.deleteSelected,
    editor.duplicateSelected,
    editor.createComponentFromSelection,
    () => {
      editor.select([instance.id])
      editor.detachInstance()
    },
    () => {
      // Groups are added to the choice, since a random node is seldom one that can be ungrouped.
      editor.select([random.pick([node, ...nodes.filter(({ type }) => type === 'GROUP')]).id])
      editor.ungroupSelected()
    },
    () => editor.reorderChildWithUndo(node.id, parentId, value),
    () => editor.createShape('STAR', 0, 0, 9, 9, parentId),
    () => {
      const component = random.pick(nodes.filter(({ type }) => type === 'COMPONENT'))
      if (component) editor.createInstanceFromComponent(component.id)
    },
    () => editor.switchInstanceVariant(instance.id, 'Size', random.pick(['Large', 'Small'])),
    () => editor.setInstanceComponentProperty(instance.id, 'Label', `label ${value}`),
    () => editor.setInstanceComponentProperty(instance.id, 'Icon', random.pick([heart, star]).id),
    () => editor.updateNodeWithUndo(node.id, { width: value, text: `text ${value}` }),
  ])()
}

test.each([0, 1, 2, 3, 15, 23, 131, 187, 266, 770])(
  'random structural commands leave nothing to sync, and undo and redo step by step (seed %i)',
  async (seed) => {
    const fixture = cardFixture()
    const { editor, graph, page } = fixture
    const random = seededRandom(seed)
    /** One string for each node, which is faster to compare. */
    const state = () => {
      const withoutSource = (key: string, value: unknown) => {
        // Rounding to one decimal hides tiny differences that a repeated layout may produce.
        if (typeof value === 'number') return Number(value.toFixed(1))
        // The order of the keys has no meaning.
        if (key === 'overrides') return Object.entries(value as object).sort()
        // Returning undefined makes `JSON.stringify` leave the key out.
        return key === 'source' ? undefined : value
      }
      return new Map(
        [...graph.nodes].map(([id, node]) => [id, JSON.stringify(node, withoutSource)]),
      )
    }
    await syncDone()
    await syncDone()
    const states = [state()]
    for (let step = 0; step < 20; step++) {
      runRandomStructureCommand(fixture, random)
      await syncDone()
      const current = state()
      // Indexed by the depth of the undo stack. A command that adds no step overwrites the entry
      // of its depth, so a change made without an undo step still counts as part of that state.
      states[editor.undo.undoStack.length] = current
      // Syncs from each node by hand and lays out the page again. If the command had left
      // something unsynced, the state would change now. The list is copied first because syncing
      // can add or remove nodes.
      for (const { id } of [...graph.nodes.values()])
        graph.syncInstances(id, { fitText: withTextAutoResize })
      editor.updateNode(page.id, {})
      expect(state()).toEqual(current)
      await syncDone()
    }
    // Redo can create an instance again, whose record the second undo has to restore.
    for (let round = 0; round < 2; round++) {
      while (editor.undo.canUndo) {
        editor.undoAction()
        await syncDone()
        // The stack has become shorter by the undone step, so its length picks the state that was
        // recorded before that step.
        expect(state()).toEqual(states[editor.undo.undoStack.length])
      }
      while (editor.undo.canRedo) {
        editor.redoAction()
        await syncDone()
        expect(state()).toEqual(states[editor.undo.undoStack.length])
      }
    }
  },
)

// The number is the change in the instance's layer count: a group or frame adds one, a deletion
// removes one, and detaching the nested button only changes its type. Framing and then deleting or
// moving the frame takes the pin away as well.
test.each<[string, string, number, (fixture: Fixture) => void]>([
  ['grouped', 'pin', 1, ({ editor }) => editor.groupSelected()],
  ['framed', 'row', 1, ({ editor }) => editor.frameSelection()],
  ['deleted', 'background', -1, ({ editor }) => editor.deleteSelected()],
  ['detached', 'Small', 0, ({ editor }) => editor.detachInstance()],
  [
    'framed and deleted',
    'pin',
    -1,
    ({ editor }) => {
      editor.frameSelection()
      editor.deleteSelected()
    },
  ],
  [
    'framed and moved out',
    'pin',
    -1,
    ({ editor, page }) => editor.reorderChildWithUndo(editor.frameSelection()!, page.id, 0),
  ],
])('a layer that is %s in an instance does not come back', async (_edit, name, growth, edit) => {
  const fixture = cardFixture()
  const { editor, graph, card, cards, findLayer } = fixture
  const instance = cards[0]!
  await syncDone()
  const count = graph.countDescendants(instance.id)
  const before = documentState(graph)
  editor.select([findLayer(instance, name).id])
  edit(fixture)
  await syncDone()
  // Makes the component sync once more. A layer that the user removed or moved must not be created
  // again by this.
  editor.updateNodeWithUndo(card.id, { cornerRadius: 4 })
  const added = editor.createShape('STAR', 0, 0, 9, 9, card.id)
  await syncDone()
  // The one extra layer is the copy of the star just added to the card.
  expect(graph.countDescendants(instance.id)).toBe(count + growth + 1)
  graph.deleteNode(added)
  while (editor.undo.canUndo) editor.undoAction()
  await syncDone()
  // The undos also pass the user's edit, so the instance has to be as it was before it.
  expect(documentState(graph)).toEqual(withLayoutTolerance(before))
})

test('a nested instance that the component detaches keeps one copy of each layer', async () => {
  const { editor, graph, card, cards, findLayer } = cardFixture()
  const [button, copy] = [card, cards[0]!].map((root) => findLayer(root, 'Small'))
  // The user groups a layer in the copy of the nested button, so that copy's structure differs
  // from the original when the component detaches it.
  editor.select([copy!.childIds[1]!])
  editor.groupSelected()
  await syncDone()
  const count = graph.countDescendants(copy!.id)
  editor.select([button!.id])
  editor.detachInstance()
  await syncDone()
  // The copy has to become a frame as well, with its layers matched to those it already has. A
  // count above the old one would mean that a second set was created.
  expect([copy!.type, graph.countDescendants(copy!.id)]).toEqual(['FRAME', count])
})

test('an added layer keeps its place in the stack', async () => {
  const { editor, graph, card, page } = cardFixture()
  const instance = graph.createInstance(card.id, page.id)!
  const [badge, shadow] = ['badge', 'shadow'].map((name) =>
    editor.createShape('STAR', 0, 0, 9, 9, instance.id, name),
  )
  // The instance now has background, shadow, row, pin, badge: one own layer between the copies and
  // one at the end.
  graph.reorderChild(shadow!, instance.id, 1)
  editor.createShape('ELLIPSE', 0, 0, 9, 9, card.id, 'new')
  await syncDone()
  const names = graph.getChildren(instance.id).map(({ name }) => name)
  // The new copy goes behind the pin, which precedes it in the card, and not to the end of the
  // stack, so the badge stays on top.
  expect(names).toEqual(['background', 'shadow', 'row', 'pin', 'new', 'badge'])
  expect(graph.getNode(badge!)?.parentId).toBe(instance.id)
})

test('a widened instance stays wide, and its pinned layer keeps its distance', async () => {
  const { editor, graph, card, page } = cardFixture()
  const instance = graph.createInstance(card.id, page.id)!
  // The pin moves along with the right side, from 170 to 270.
  editor.updateNodeWithUndo(instance.id, { width: 300 })
  await syncDone()
  editor.updateNodeWithUndo(card.id, { cornerRadius: 4 })
  const pin = graph.getChildren(card.id).at(-1)!
  // In the card the pin now ends at 180 of 200, a distance of 20. In the instance that gives 300 -
  // 20 - 20 = 260.
  editor.updateNodeWithUndo(pin.id, { x: 160 })
  await syncDone()
  expect([instance, graph.getChildren(instance.id).at(-1)]).toMatchObject([
    { width: 300, cornerRadius: 4 },
    { x: 260 },
  ])
})

test('a text that was made narrower in an instance grows with the text of the component', async () => {
  const { editor, card, cards, findLayer } = cardFixture()
  const [title, copy] = [card, cards[0]!].map((root) => findLayer(root, 'title'))
  editor.updateNodeWithUndo(copy!.id, { width: 30 })
  await syncDone()
  // Copied out now, because `copy` is the live record and its height changes with the next sync.
  const { height } = copy!
  editor.updateNodeWithUndo(title!.id, { text: 'Title of the card' })
  await syncDone()
  expect(copy).toMatchObject({ text: 'Title of the card', width: 30 })
  // The longer text has to wrap at the user's width of 30, which takes more lines.
  expect(copy!.height).toBeGreaterThan(height)
})

test.each(['duplicated', 'pasted', 'moved out', 'detached'])(
  'a text that was widened in a nested instance stays wide when the instance is %s',
  async (action) => {
    const { editor, graph, page, small, add, findLayer } = componentFixture()
    const texts = [
      add('TEXT', { name: 'title', text: 'Title', textAutoResize: 'WIDTH_AND_HEIGHT' }, small),
      add('TEXT', { name: 'note', text: 'Note', textAutoResize: 'HEIGHT' }, small),
    ]
    const card = add('COMPONENT')
    graph.createInstance(small.id, card.id)
    // The widened texts are two levels down: the card's instance holds a copy of the button, and
    // the button holds the texts.
    const outer = graph.createInstance(card.id, page.id)!
    await syncDone()
    const button = graph.getNode(outer.childIds[0]!)!
    for (const { name } of texts)
      editor.updateNodeWithUndo(findLayer(button, name).id, { width: 150 })
    await syncDone()

    editor.select([action === 'detached' ? outer.id : button.id])
    if (action === 'duplicated') editor.duplicateSelected()
    if (action === 'pasted') {
      const formats: string[] = []
      // Collects what would go to the clipboard. The first entry is what gets pasted as HTML.
      await editor.writeCopyData({ setData: (_type, data) => void formats.push(data) })
      await editor.pasteFromHTML(formats[0]!)
    }
    if (action === 'moved out') editor.reorderChildWithUndo(button.id, page.id, 0)
    if (action === 'detached') editor.detachInstance()
    await syncDone()
    // Detaching the outer instance leaves the button where it is. After the other actions the
    // released button is the selected node, which may be a copy with a new id.
    const released = action === 'detached' ? button : editor.getSelectedNode()!
    for (const { id } of texts)
      editor.updateNodeWithUndo(id, { text: 'A text that is too long for a single line' })
    await syncDone()
    for (const { name } of texts) {
      const { width, height } = findLayer(released, name)
      expect(width).toBe(150)
      // The height shows that the text wraps at 150 rather than being laid out on one line.
      expect(height).toBeGreaterThan(30)
    }
  },
)

test.each(['ungroupSelected', 'createComponentFromSelection'] as const)(
  '%s restores the size of a layer whose group was resized in an outer instance',
  async (command) => {
    const { editor, graph, page, star, heart, findLayer } = componentFixture()
    editor.select([heart.childIds[0]!])
    editor.groupSelected()
    graph.createInstance(heart.id, star.id)
    // The group is now nested two deep: a star instance holds a heart instance, which holds the
    // group and the outline.
    const instance = graph.createInstance(star.id, page.id)!
    await syncDone()
    const [group, outline] = ['Group', 'heart outline'].map((name) => findLayer(instance, name))
    editor.updateNodeWithUndo(group!.id, { width: 12 })
    await syncDone()
    // Resizing the group scales the outline in it, though the user never set the outline's width.
    expect(outline!.width).toBe(12)
    // The heart's first child is the group by now. Both commands take the group out of the heart
    // as it was, and with it the reason for the outline's changed width.
    editor.select([heart.childIds[0]!])
    editor[command]()
    await syncDone()
    // The width of 12 was a result of the resized group, not an own edit of the outline, so it
    // must not stay behind.
    expect(outline!.width).toBe(100)
  },
)

test('a pinned layer in a widened nested instance follows a resize of the inner component', async () => {
  const { editor, graph, page, small, add } = componentFixture()
  add('RECTANGLE', { name: 'pin', x: 60, width: 20, horizontalConstraint: 'MAX' }, small)
  const card = add('COMPONENT')
  graph.createInstance(small.id, card.id)
  const instance = graph.createInstance(card.id, page.id)!
  await syncDone()
  const button = graph.getNode(instance.childIds[0]!)!
  // Widens the nested button in the outer instance only. This width is an own edit that the inner
  // component's resize must not replace.
  editor.updateNodeWithUndo(button.id, { width: 200 })
  await syncDone()
  editor.updateNodeWithUndo(small.id, { width: 100 })
  await syncDone()
  // The pin ends at 180 of the button's own width of 200. Its distance to the right side, 20, has
  // to be applied to that width and not to the component's 100.
  expect(graph.getNode(button.childIds.at(-1)!)!.x).toBe(160)
})

test.each([
  'typing',
  'typing and styling',
  'typing while a shape is added',
  'an update',
  'a slider',
  'a nudge',
])(
  'undo after %s in an instance keeps an own value that the component has by now too',
  async (kind) => {
    const { editor, graph, small, instance, addRenderer, findLayer } = componentFixture()
    await loadTestFonts()
    await (await addRenderer()).loadFonts()
    const [label, copy] = [small, instance].map((root) => findLayer(root, 'label'))
    const isTyping = kind.startsWith('typing')
    // The value that both layers get first, the one that the edit sets, and the one that the
    // component gets at the end.
    const [own, edited, later]: NodeChanges[] = {
      typing: [{ text: 'Sale' }, { text: 'Sale!' }, { text: 'New' }],
      'an update': [{ fills: redFills() }, { fills: redFills(2) }, { fills: redFills(3) }],
      'a slider': [{ opacity: 0.5 }, { opacity: 0.6 }, { opacity: 0.7 }],
      'a nudge': [{ x: 5 }, { x: 6 }, { x: 7 }],
    }[isTyping ? 'typing' : kind]!
    // The instance's copy comes first and the component's label second. From then on both have the
    // same value, and only the overrides tell that the copy's is an own one.
    for (const node of [copy!, label!]) {
      editor.updateNodeWithUndo(node.id, own!)
      await syncDone()
    }
    // A copy, since the instance's record is live. This is what each undo has to bring back.
    const overrides = { ...instance.overrides }
    const depth = editor.undo.undoStack.length
    if (isTyping) {
      editor.startTextEditing(copy!.id)
      editor.textEditor!.insert('!', copy!)
    }
    // Typing and dragging a slider write to the graph right away, and the undo step comes with the
    // commit below. The nudge makes its own change later.
    if (kind === 'an update') editor.updateNodeWithUndo(copy!.id, edited!)
    else if (kind !== 'a nudge') graph.updateNode(copy!.id, edited!)
    await syncDone()
    // An undoable update in the middle of the typing, so the edit may consist of more than one
    // step.
    if (kind === 'typing and styling') editor.updateNodeWithUndo(copy!.id, { fills: redFills() })
    if (kind === 'typing while a shape is added') editor.createShape('STAR', 0, 0, 9, 9)
    if (isTyping) editor.commitTextEdit()
    // Passes the values from before the drag, which the graph no longer has at this point.
    if (kind === 'a slider') editor.commitNodeUpdate(copy!.id, own!)
    if (kind === 'a nudge') {
      editor.select([copy!.id])
      editor.nudgeSelected(1, 0)
    }
    await syncDone()
    expect(copy).toMatchObject(edited!)
    const editedOverrides = { ...instance.overrides }
    const undoEdit = () => {
      // Undoes at least once, then goes on until the stack is back at its depth before the edit,
      // however many steps the edit took.
      do editor.undoAction()
      while (editor.undo.undoStack.length > depth)
    }
    const redoEdit = () => {
      while (editor.undo.canRedo) editor.redoAction()
    }
    // The second undo checks that redoing has not lost or altered what the first one restored.
    for (const [step, expected] of [
      [undoEdit, overrides],
      [redoEdit, editedOverrides],
      [undoEdit, overrides],
    ] as const) {
      step()
      await syncDone()
      expect(instance.overrides).toEqual(expected)
    }
    editor.updateNodeWithUndo(label!.id, later!)
    await syncDone()
    // The final change of the component must not reach the copy. If an undo had dropped the
    // override because both values were equal, the copy would follow it.
    expect(copy).toMatchObject(own!)
  },
)

test('undone nudges of two layers of an instance, in quick succession, are no own edits', async () => {
  const { editor, instance, findLayer } = componentFixture()
  await syncDone()
  for (const name of ['label', 'badge']) {
    editor.select([findLayer(instance, name).id])
    editor.nudgeSelected(1, 0)
    await syncDone()
  }
  while (editor.undo.canUndo) editor.undoAction()
  // Not even an entry with the original value may remain, or the layers would stop following the
  // component.
  expect(instance.overrides).toEqual({})
})

test('redoing two steps at once keeps what a slider changed in an instance', async () => {
  const { editor, instance, findLayer } = componentFixture()
  await syncDone()
  const badge = findLayer(instance, 'badge')
  editor.select([badge.id])
  // Both values of the slider belong to one undo step, and the update of `x` is the second. Two
  // undos therefore go back to the start.
  for (const opacity of [0.5, 0.4]) editor.setOpacity(opacity, 'slider')
  await syncDone()
  editor.updateNodeWithUndo(badge.id, { x: 7 })
  await syncDone()
  const { undoAction, redoAction } = editor
  // All four steps run without a sync in between, so the sync afterwards sees only their combined
  // result and still has to know that both changes are the instance's own.
  for (const step of [undoAction, undoAction, redoAction, redoAction]) step()
  await syncDone()
  expect(badge).toMatchObject({ opacity: 0.4, x: 7 })
})

test('style runs follow the text, and runs of an instance stay on their characters', async () => {
  const { graph, page, add } = componentFixture()
  // Five characters are the length of "world", the word that the runs mark.
  const bold = (start: number) => [{ start, length: 5, style: { fontWeight: 700 } }]
  const component = add('COMPONENT')
  const label = add('TEXT', { text: 'Hello world', styleRuns: bold(6) }, component)
  const copies = [0, 1].map(() => graph.createInstance(component.id, page.id)!.childIds[0]!)
  const italic = [{ start: 6, length: 5, style: { italic: true } }]
  // Gives the second copy runs of its own, so it must ignore the component's bold but still follow
  // the text.
  graph.updateNode(copies[1]!, { styleRuns: italic })
  await syncDone()
  // The four characters put in front move "world" from 6 to 10. The component's runs are written
  // with the text, while the italic run has to be shifted from 6 to 10 by the sync.
  graph.updateNode(label.id, { text: 'Big Hello world', styleRuns: bold(10) })
  await syncDone()
  expect(copies.map((id) => graph.getNode(id))).toMatchObject([
    { text: 'Big Hello world', styleRuns: bold(10) },
    { text: 'Big Hello world', styleRuns: [{ ...italic[0], start: 10 }] },
  ])
})

test('edits in a layer that became a component reach the outer instances', async () => {
  const { editor, graph, card, page } = cardFixture()
  const instance = graph.createInstance(card.id, page.id)!
  const row = graph.getChildren(card.id)[1]!
  editor.select([row.id])
  editor.createComponentFromSelection()
  // No sync is awaited between making the component and editing its title, so both changes have to
  // arrive in the card's instance together.
  editor.updateNodeWithUndo(row.childIds[0]!, { text: 'New' })
  await syncDone()
  const copy = graph.getChildren(instance.id)[1]!
  expect([copy, ...graph.getChildren(copy.id)]).toMatchObject([
    { type: 'FRAME' },
    { text: 'New' },
    { type: 'INSTANCE' },
  ])
})

test('an instance taken out of another one follows its component and keeps its edits', async () => {
  const { editor, graph, page, small, cards } = cardFixture()
  const button = graph.flattenTree(cards[0]!.id).find(({ node }) => node.type === 'INSTANCE')!.node
  // The label is the first layer in the button's first child.
  const [label] = graph.getChildren(graph.getChildren(button.id)[0]!.id)
  editor.updateNodeWithUndo(label!.id, { text: 'Buy' })
  const before = documentState(graph)
  // Takes the button out in two ways, as a clone and by moving the original. Each has to carry the
  // text that the user set inside the outer instance.
  const copy = graph.cloneTree(button.id, page.id)!
  editor.reorderChildWithUndo(button.id, page.id, 0)
  await syncDone()
  editor.updateNode(small.id, { cornerRadius: 4 })
  await syncDone()
  for (const { id } of [button, copy]) {
    // Outside the card instance the button must be linked to the small button directly, or the
    // change of its radius would not arrive.
    expect(graph.getNode(id)).toMatchObject({ cornerRadius: 4, componentId: small.id })
    expect(graph.flattenTree(id)[1]!.node.text).toBe('Buy')
  }
  // The radius was changed with `updateNode` and the clone was made on the graph, so both are
  // taken back by hand. The undo then covers the move.
  editor.updateNode(small.id, { cornerRadius: 0 })
  graph.deleteNode(copy.id)
  editor.undoAction()
  await syncDone()
  expect(documentState(graph)).toEqual(withLayoutTolerance(before))
})

test('components that contain each other do not grow', async () => {
  const { editor, graph, page, star, heart } = componentFixture()
  for (const [component, target] of [
    [star, heart],
    [heart, star],
  ] as const) {
    // Puts a star instance into the heart and a heart instance into the star, so expanding each of
    // them in full would never end.
    graph.reparentNode(graph.createInstance(component.id, page.id)!.id, target.id)
    await syncDone()
  }
  const counts: number[] = []
  for (let count = 1; count <= 5; count++) {
    // Each new name makes the star sync again. If a sync nested the two one level deeper, the
    // number of nodes would rise from round to round.
    editor.updateNode(star.childIds[0]!, { name: 'x'.repeat(count) })
    await syncDone()
    counts.push(graph.nodes.size)
  }
  expect(new Set(counts).size).toBe(1)
  expect(counts[0]).toBeLessThan(100)
})

test.each(['row', 'Small'])(
  'a component made of the copy of "%s" does not grow when it is placed in the original',
  async (name) => {
    const { editor, graph, card, cards, findLayer } = cardFixture()
    const [original, copy] = [card, cards[0]!].map((root) => findLayer(root, name))
    editor.select([copy!.id])
    // The copy in the card instance becomes a component while it still corresponds to a layer of
    // the card.
    editor.createComponentFromSelection()
    await syncDone()
    // Placing it in the original closes a circle: the card now contains a component that was made
    // from the card's own copy. The bound on the node count shows that the expansion stops.
    graph.createInstance(editor.getSelectedNode()!.id, original!.id)
    await syncDone()
    expect(graph.nodes.size).toBeLessThan(200)
  },
)

test.each(['the instance', 'the component around it'])(
  "switching the variant in %s keeps the user's text and badge",
  async (place) => {
    const { editor, graph, card, cards, findLayer } = cardFixture()
    const button = findLayer(cards[0]!, 'Small')
    // The text must outlast the switch, whereas `textAutoResize` is expected to end up as NONE in
    // the large button.
    const ownText = { text: 'Buy', textAutoResize: 'HEIGHT' } as const
    editor.updateNodeWithUndo(findLayer(button, 'label').id, ownText)
    editor.createShape('STAR', 0, 0, 9, 9, button.id, 'new')
    // This own layer goes into the button's first child, not into the button. After the switch it
    // is expected directly in the button, behind the frame.
    editor.createShape('LINE', 0, 0, 9, 9, button.childIds[0]!)
    await syncDone()
    const before = documentState(graph)
    // For the second case the switch happens in the card, so it reaches the user's button only
    // through the sync.
    const switched = place === 'the instance' ? button : findLayer(card, 'Small')
    editor.switchInstanceVariant(switched.id, 'Size', 'Large')
    await syncDone()
    // The width of the large variant, which shows that the switch has arrived in this instance.
    expect(button.width).toBe(160)
    expect(findLayer(button, 'label')).toMatchObject({ text: 'Buy', textAutoResize: 'NONE' })
    expect(graph.getChildren(button.id).map(({ type }) => type)).toEqual([
      ...['FRAME', 'LINE', 'ELLIPSE', 'INSTANCE', 'STAR'],
    ])
    // Redo has to arrive at this state again, with the own text and layers kept a second time.
    const after = documentState(graph)
    editor.undoAction()
    await syncDone()
    expect(documentState(graph)).toEqual(withLayoutTolerance(before))
    editor.redoAction()
    await syncDone()
    expect(documentState(graph)).toEqual(withLayoutTolerance(after))
  },
)

/** Two cards whose buttons the user switched to another variant, before the card edits its button. */
async function switchedButtonsFixture() {
  const fixture = cardFixture()
  const { editor, graph, card, cards, findLayer } = fixture
  const original = findLayer(card, 'Small')
  const buttons = cards.map((it) => findLayer(it, 'Small')) as [SceneNode, SceneNode]
  for (const { id } of buttons) editor.switchInstanceVariant(id, 'Size', 'Large')
  // Only the second button gets own values for the radius and the label. The first differs from
  // the card's button by its variant alone.
  editor.updateNodeWithUndo(buttons[1].id, { cornerRadius: 3 })
  editor.setInstanceComponentProperty(buttons[1].id, 'Label', 'Own')
  await syncDone()
  // Three undoable edits of the card's button follow, and three undos have to come back to this
  // state.
  const before = documentState(graph)
  editor.updateNodeWithUndo(original.id, { cornerRadius: 9, height: 44 })
  editor.setInstanceComponentProperty(original.id, 'Label', 'Buy')
  editor.updateNodeWithUndo(findLayer(original, 'badge').id, { opacity: 0.5 })
  await syncDone()
  return { ...fixture, original, buttons, before }
}

// The first button takes the radius 9 and the text "Buy" from the card, and the second keeps its
// own 3 and "Own". Both stay 160 wide because of their variant and take the height 44, which
// neither of them had set.
test("a nested instance of another variant follows the outer component's edits of it", async () => {
  const { editor, graph, buttons, before, findLayer } = await switchedButtonsFixture()
  for (const [node, cornerRadius, text] of [
    [buttons[0], 9, 'Buy'],
    [buttons[1], 3, 'Own'],
  ] as const) {
    expect(node).toMatchObject({ cornerRadius, width: 160, height: 44 })
    expect([findLayer(node, 'label').text, findLayer(node, 'badge').opacity]).toEqual([text, 0.5])
  }
  for (let step = 0; step < 3; step++) editor.undoAction()
  await syncDone()
  expect(documentState(graph)).toEqual(withLayoutTolerance(before))
})

// Each release cuts the link between the buttons and the card's button in another way. In the last
// one the two buttons are released differently, one by moving it and the other by detaching the
// instance around it.
test.each<[string, (fixture: Awaited<ReturnType<typeof switchedButtonsFixture>>) => void]>([
  [
    'the outer component detaches the original',
    ({ editor, original }) => {
      editor.select([original.id])
      editor.detachInstance()
    },
  ],
  [
    'the outer component is deleted',
    ({ editor, card }) => {
      editor.select([card.id])
      editor.deleteSelected()
    },
  ],
  [
    'it is moved out and the instance around it detached',
    ({ editor, page, cards, buttons }) => {
      editor.reorderChildWithUndo(buttons[0].id, page.id, 0)
      editor.select([cards[1]!.id])
      editor.detachInstance()
    },
  ],
])("a nested instance keeps the outer component's edits of it when %s", async (_name, release) => {
  const fixture = await switchedButtonsFixture()
  const { editor, large, buttons, findLayer } = fixture
  release(fixture)
  await syncDone()
  // The buttons must remain instances of the large variant, so its new opacity arrives, while the
  // height and the badge's opacity that came from the card have to stay as their own.
  editor.updateNode(large.id, { opacity: 0.7 })
  await syncDone()
  for (const node of buttons) {
    expect(node).toMatchObject({ height: 44, opacity: 0.7 })
    expect(findLayer(node, 'badge').opacity).toBe(0.5)
  }
})

test('a layer of a detached instance stays where it is put in another instance', async () => {
  const { editor, graph, card, cards, instance } = cardFixture()
  // The badge begins as a copy in an instance of the button, so it may still refer to an original
  // when it is moved.
  const badge = graph.getChildren(instance.id)[1]!
  editor.select([instance.id])
  editor.detachInstance()
  await syncDone()
  editor.reorderChildWithUndo(badge.id, cards[0]!.id, 0)
  await syncDone()
  // Makes the card sync into the instance that now holds the badge. The card has no such layer,
  // and the sync must treat the badge as the user's and not remove it.
  editor.createShape('STAR', 0, 0, 9, 9, card.id)
  await syncDone()
  expect(graph.getNode(badge.id)?.parentId).toBe(cards[0]!.id)
})

test('redo brings a copy back under its id, also where a layer that moved away has it', async () => {
  const { editor, graph, page, card, cards, findLayer } = cardFixture()
  const [button, copy] = [card, cards[0]!].map((root) => findLayer(root, 'Small'))
  // The star goes into the first child of the card's button, so the sync gives each card instance
  // a copy of it inside its own button.
  const star = editor.createShape('STAR', 0, 0, 9, 9, button!.childIds[0])
  await syncDone()
  editor.reorderChildWithUndo(copy!.id, page.id, 0)
  // The moved button took its copy of the star along. In the card the star now lies outside the
  // button, so the instance needs a copy while the earlier one still exists on the page.
  editor.reorderChildWithUndo(star, card.id, 0)
  await syncDone()
  const after = documentState(graph)
  // Takes back the move of the star alone. The button stays on the page, so the conflict over the
  // id arises again on redo.
  editor.undoAction()
  await syncDone()
  editor.redoAction()
  await syncDone()
  expect(documentState(graph)).toEqual(withLayoutTolerance(after))
})

test.each(['row', 'Small'])(
  'a moved layer stays where it is when the component loses its new parent "%s"',
  async (parentName) => {
    const { editor, graph, card, cards, findLayer } = cardFixture()
    const instance = cards[0]!
    const count = graph.countDescendants(instance.id)
    const [pin, parent] = [findLayer(instance, 'pin'), findLayer(instance, parentName)]
    // Counted before the pin moves in, so the pin is not among the layers that are expected to
    // disappear.
    const lostCount = 1 + graph.countDescendants(parent.id)
    const { parentId } = parent
    // The pin moves in the instance only. In the card it remains a direct child, so deleting the
    // parent there does not delete the pin's original.
    graph.reorderChild(pin.id, parent.id, 0)
    await syncDone()
    graph.deleteNode(findLayer(card, parentName).id)
    await syncDone()
    // Read after the parent has gone. The next sync changes only the opacity and must not set the
    // position back to the component's.
    const { x } = pin
    editor.updateNode(findLayer(card, 'pin').id, { opacity: 0.5 })
    await syncDone()
    // The pin goes up to the parent of its lost parent and goes on following its original.
    expect(graph.getNode(pin.id)).toMatchObject({ x, opacity: 0.5, parentId })
    expect(graph.countDescendants(instance.id)).toBe(count - lostCount)
  },
)

test('a layer moved to another instance returns on undo, and a grouped one goes with its original', async () => {
  const { editor, graph, card, cards } = cardFixture()
  const [from, to] = cards
  await syncDone()
  const before = documentState(graph)
  const pin = graph.getChildren(from!.id).at(-1)!
  editor.reorderChildWithUndo(pin.id, to!.id, 0)
  await syncDone()
  // The second card instance has the pin twice, once as its own copy and once moved in. The first
  // must not get a new one in its place.
  expect(cards.map(({ childIds }) => childIds.length)).toEqual([2, 4])
  editor.undoAction()
  await syncDone()
  expect(documentState(graph)).toEqual(withLayoutTolerance(before))

  // The group moves the layer away from the copies of its original's siblings.
  editor.select([pin.id])
  const groupId = editor.groupSelected()!
  // The group with the pin goes into the instance's row, a place that has no counterpart in the
  // card.
  graph.reorderChild(groupId, from!.childIds[1]!, 0)
  await syncDone()
  // The last child of the card is the original of the pin. Deleting it has to remove the copy
  // wherever it was moved, and the group that is left empty goes with it.
  graph.deleteNode(card.childIds.at(-1)!)
  await syncDone()
  expect([graph.getNode(pin.id), graph.getNode(groupId)]).toEqual([undefined, undefined])
})
