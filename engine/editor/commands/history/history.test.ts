/*
 * Checks that undo and redo lead back to the recorded document states. Two tests run seeded random
 * commands, undo everything and compare with the start, then redo everything and compare with the
 * end. Their command lists are built once per seed, but the closures pick their targets when they
 * run, so they follow the changing tree. The other tests pin single cases: sizes overwritten by
 * layout, stacking after a move between parents, and a page snapshot that is used twice.
 */
import { expect, test } from 'vitest'
import { resizeGeometry, snapshotGeometry } from '../../../document/geometry/resize-geometry'
import { CONTAINER_TYPES, type SceneNodeType } from '../../../document/records/scene-node'
import type { Variable } from '../../../document/records/variable'
import {
  expectConsistentTree,
  geometryPath,
  redFills,
} from '../../../document/testing/graph-fixture'
import { type SeededRandom, seededRandom } from '../../../document/testing/seeded-random'
import { loadTestFonts } from '../../../fonts/testing/test-fonts'
import { encodeClipboardHtml } from '../../../interchange/clipboard/clipboard-html'
import { componentFixture } from '../../testing/component-fixture'
import { documentState, editorFixture, withLayoutTolerance } from '../../testing/editor-fixture'
import { capturePositions } from './changes-entry'
import { capturePlacements } from './placements'

const LAYOUT_MODES = ['NONE', 'HORIZONTAL', 'VERTICAL', 'GRID'] as const
/**
 * ABSOLUTE and AUTO are both listed, so a later pick can take back an earlier one.
 */
const LAYOUT_CHANGES = [
  { itemSpacing: 7, paddingLeft: 3 },
  { primaryAxisAlign: 'CENTER', layoutWrap: 'WRAP' },
  { layoutPositioning: 'ABSOLUTE' },
  { layoutPositioning: 'AUTO' },
  { visible: false },
  { counterAxisAlign: 'STRETCH' },
  { layoutGrow: 1 },
  { counterAxisSizing: 'FIXED', primaryAxisSizing: 'FIXED' },
  { maxWidth: 80 },
] as const

/**
 * Choices made outside a closure, such as the one between `bringForward` and `bringToFront`, are
 * made while the list is built. One seed therefore uses the same variant in all its steps.
 */
function randomCommands(
  { editor, graph, page }: ReturnType<typeof editorFixture>,
  random: SeededRandom,
): (() => unknown)[] {
  const nodes = () => graph.flattenTree(page.id).map(({ node }) => node)
  const anyNode = () => random.pick(nodes())
  // The page is added by hand, so there is a container to pick even when no layer is one.
  const anyContainerId = () =>
    random.pick([page, ...nodes().filter(({ type }) => CONTAINER_TYPES.has(type))]).id
  // Picks can repeat, and the set removes the duplicates: a, b, a gives a, b and 'missing'. The
  // last id names no node, so the commands must also cope with unknown ids.
  const someIds = () => [...new Set([anyNode().id, anyNode().id, anyNode().id, 'missing'])]
  // Lengths can be fractional. Where one is used as a repeat count, the fraction is dropped: 12.7
  // gives 12 letters.
  const length = () => random.float(1, 300)
  const axis = () => random.pick(['horizontal', 'vertical'] as const)
  return [
    () => {
      const type = random.pick(['FRAME', 'GROUP', 'SECTION', 'TEXT', 'VECTOR'] as const)
      const id = editor.createShape(type, length(), length(), length(), length(), anyContainerId())
      // These fields are set after the shape was created and without the undo variant of the
      // command, yet redo has to bring them back.
      editor.updateNode(id, {
        textAutoResize: 'HEIGHT',
        horizontalConstraint: 'SCALE',
        fillGeometry: [geometryPath(['moveTo', 3, 4])],
      })
    },
    () =>
      editor.updateNodeWithUndo(anyNode().id, { text: 'x'.repeat(length()), fills: redFills(2) }),
    () => editor.select(someIds()),
    () => editor.nudgeSelected(1, -10),
    () => editor.setOpacity(random.float()),
    () => editor.alignNodes(someIds(), axis(), random.pick(['min', 'center', 'max'] as const)),
    () => editor.distributeNodes(someIds(), axis()),
    () => editor.flipNodes(someIds(), axis()),
    () => editor.rotateNodes(someIds(), length()),
    () => editor.createFrameFromPreset({ width: length(), height: length() }),
    () => editor.resizeFrameToPreset(anyContainerId(), { width: length(), height: length() }),
    () =>
      editor.adoptNodesIntoSection(editor.createShape('SECTION', 0, 0, 400, 400, anyContainerId())),
    () => {
      // Plays a drag: capture the positions, change the nodes directly, then commit. Capturing
      // after the change would record a move from the new place to itself.
      const before = capturePositions(graph, someIds())
      for (const id of before.keys()) editor.updateNode(id, { x: length() })
      editor.commitMove(before)
    },
    () => {
      const before = capturePlacements(graph, someIds())
      // Drawn once, so all nodes head for one parent. It may be one of the moved nodes or lie
      // inside one.
      const targetId = anyContainerId()
      for (const id of before.keys()) graph.reparentNode(id, targetId)
      editor.commitMoveWithReparent(before)
    },
    () => {
      const { id, parentId } = anyNode()
      // The clone is already in the tree when it is committed. The original's id is passed as the
      // selection that undo returns to.
      editor.commitDuplicateMove([graph.cloneTree(id, parentId!, { x: length() })!.id], [id])
    },
    () => {
      const node = anyNode()
      const before = snapshotGeometry(node)
      // The new geometry is computed from the snapshot with only the width changed, and the commit
      // gets that same snapshot as the state to restore.
      editor.updateNode(node.id, resizeGeometry(node.type, before, { ...before, width: length() }))
      editor.commitResize(node.id, before)
    },
    () => {
      // The rotation is read out first because the update changes the node in place.
      const { id, rotation } = anyNode()
      graph.updateNode(id, { rotation: length() })
      editor.commitRotation(id, rotation)
    },
    () =>
      editor.select(
        graph
          .getNode(anyNode().parentId!)!
          .childIds.filter(() => random.float() < 0.7)
          .reverse(),
      ),
    random.pick([editor.bringForward, editor.bringToFront]),
    random.pick([editor.sendBackward, editor.sendToBack]),
    editor.groupSelected,
    editor.frameSelection,
    editor.wrapInAutoLayout,
    editor.ungroupSelected,
    () => editor.booleanOperationSelected(random.pick(['UNION', 'SUBTRACT', 'EXCLUDE'] as const)),
    editor.flattenSelected,
    editor.duplicateSelected,
    () => editor.deleteSelected(),
    () => {
      const html = encodeClipboardHtml([anyNode()], graph)
      // Returned so that the test loop can await the paste before it runs the next command.
      return editor.pasteFromHTML(
        html,
        { x: length(), y: 0 },
        { replaceSelection: random.float() < 0.5 },
      )
    },
    () => editor.renameSelected({ replacement: '$& $n' }),
    () => editor.setLayoutMode(anyContainerId(), random.pick(LAYOUT_MODES)),
    () => editor.updateNodeWithUndo(anyNode().id, random.pick(LAYOUT_CHANGES)),
    () => editor.reorderInAutoLayout(anyNode().id, anyContainerId(), random.int(0, 3)),
    () => editor.reorderChildWithUndo(anyNode().id, anyContainerId(), random.int(0, 3)),
    editor.createComponentFromSelection,
    () => editor.undoAction(),
  ]
}

test.each(Array.from({ length: 25 }, (_, seed) => seed))(
  'random commands undo and redo exactly (seed %i)',
  async (seed) => {
    const fixture = editorFixture()
    await loadTestFonts()
    await fixture.addRenderer()
    const { editor, graph, page, add } = fixture
    const frame = add('FRAME', { x: 20, rotation: 15 })
    // The rectangle at 50 goes into the rotated frame; those at 0 and 100 go onto the page.
    for (const x of [0, 50, 100]) add('RECTANGLE', { x }, x === 50 ? frame : undefined)
    const random = seededRandom(seed)
    const commands = randomCommands(fixture, random)
    // The nodes added above belong to the start state, so undoing everything must leave them in
    // place.
    const start = documentState(graph)
    for (let step = 0; step < 100; step++) {
      // Commands pick from the layers of the page, so an empty page first gets a star to work on.
      if (page.childIds.length === 0) editor.createShape('STAR', 0, 0, 50, 50)
      await random.pick(commands)()
    }
    // An edit clears the steps that could still be redone.
    editor.updateNodeWithUndo(page.id, {})
    expectConsistentTree(graph)
    const end = documentState(graph)

    while (editor.undo.canUndo) editor.undoAction()
    // Undo and redo run the layout again, so the states are compared with a tolerance for its
    // results.
    expect(documentState(graph)).toEqual(withLayoutTolerance(start))
    while (editor.undo.canRedo) editor.redoAction()
    expect(documentState(graph)).toEqual(withLayoutTolerance(end))
  },
)

/**
 * The counterpart for components, instances, properties and variables. The `with` helpers wrap a
 * command so that its arguments are looked up when it runs, after earlier commands may have
 * renamed or removed things.
 */
function randomComponentCommands(
  { editor, graph, page, small, heart, star }: ReturnType<typeof componentFixture>,
  random: SeededRandom,
): (() => unknown)[] {
  const nodes = () => graph.flattenTree(page.id).map(({ node }) => node)
  // Needs at least one node of the type on the page, because the id is read from the pick without
  // a fallback.
  const anyId = (type: SceneNodeType) => random.pick(nodes().filter((it) => it.type === type)).id
  // Picks only instances that lie directly on the page, not those nested in other layers.
  const anyInstanceId = () =>
    random.pick(graph.getChildren(page.id).filter((it) => it.componentId))?.id ?? ''
  // With just three names, additions and renames often meet a name that is already in use.
  const name = () => random.pick(['Size', 'State', 'Tone'])
  const withProperty = (command: (setId: string, id: string, name: string) => void) => () => {
    const setId = anyId('COMPONENT_SET')
    command(setId, random.pick(editor.getComponentSetPropertyDefs(setId))?.id ?? '', name())
  }
  const withMode =
    (command: (collectionId: string, modeId: string, name: string) => unknown) => () => {
      const collection = random.pick(editor.getCollections())
      // Commands in the list can remove collections, so there may be none left to pick.
      if (collection) command(collection.id, random.pick(collection.modes).modeId, name())
    }
  const withVariable = (command: (variable: Variable) => void) => () => {
    const variable = random.pick(editor.getVariablesByType('FLOAT'))
    if (variable) command(variable)
  }
  // Only the picked mode gets a value; other modes of the collection have no entry in
  // `valuesByMode`.
  const addVariable = withMode((collectionId, modeId) =>
    editor.addVariable({
      id: graph.generateNodeId(),
      name: name(),
      type: 'FLOAT',
      collectionId,
      valuesByMode: { [modeId]: random.float() },
      description: '',
      hiddenFromPublishing: false,
    }),
  )
  const anyMasterId = () => random.pick([small, star, heart]).id
  const withMasterChild = (command: (id: string) => unknown) => () => {
    const { id } = random.pick(graph.getChildren(anyMasterId()))
    // Commands such as `groupSelected` work on the selection, so the child is selected first.
    // Commands that need an id receive it as an argument.
    editor.select([id])
    return command(id)
  }
  // Listed twice below, like `addVariable`, which makes both more likely to be drawn.
  const bind = withVariable(({ id }) => editor.bindVariable(random.pick(nodes()).id, 'x', id))
  return [
    () => {
      // Creating a component leaves it selected, which is how its id is read here. Both components
      // are then selected together to form a set.
      const ids = ['A/Small', 'A/Large'].map((name) => {
        editor.select([editor.createShape('FRAME', 0, 0, 9, 9, page.id, name)])
        editor.createComponentFromSelection()
        return editor.getSelectedNode()!.id
      })
      editor.select(ids)
      editor.createComponentSetFromComponents()
    },
    () => editor.createInstanceFromComponent(anyId('COMPONENT')),
    () => {
      editor.select([anyInstanceId()])
      editor.detachInstance()
    },
    () => editor.updateNodeWithUndo(anyId('COMPONENT'), { opacity: random.float() }),
    () => editor.createShape('ELLIPSE', 0, 0, 9, 9, anyMasterId()),
    () => editor.setLayoutMode(anyMasterId(), random.pick(LAYOUT_MODES)),
    withMasterChild((id) => editor.updateNodeWithUndo(id, { width: random.int(5, 50) })),
    withMasterChild(random.pick([editor.groupSelected, editor.wrapInAutoLayout])),
    withMasterChild(editor.bringToFront),
    () => editor.updateNodeWithUndo(anyId('ELLIPSE'), { x: random.float() }),
    () => editor.updateNodeWithUndo(anyId('TEXT'), { rotation: random.float() }),
    () => editor.addPropertyDefinition(anyId('COMPONENT_SET'), name()),
    withProperty(editor.renamePropertyDefinition),
    withProperty(editor.removePropertyDefinition),
    ...Object.entries({
      Size: ['Small', 'Large'],
      Label: ['Buy', 'Sell'],
      Badge: ['true', 'false'],
      Icon: [heart.id, star.id],
    }).map(
      ([id, values]) =>
        () =>
          editor.setInstanceComponentProperty(anyInstanceId(), id, random.pick(values)),
    ),

    () => {
      // Collections made here share the mode id 'light', which the command that updates variable
      // values also writes to.
      const modes = [{ modeId: 'light', name: 'Light' }]
      const id = graph.generateNodeId()
      editor.addCollection({ id, name: name(), modes, defaultModeId: 'light', variableIds: [] })
    },
    withMode(random.pick([editor.renameCollection, editor.removeCollection])),
    withMode(random.pick([editor.addMode, editor.duplicateMode])),
    withMode(editor.removeMode),
    withMode(random.pick([editor.renameMode, editor.setDefaultMode])),
    addVariable,
    addVariable,
    withVariable(({ id }) => editor.renameVariable(id, name())),
    withVariable(({ id }) => editor.updateVariableValue(id, 'light', random.float())),
    withVariable(({ id }) => editor.removeVariable(id)),
    bind,
    bind,
    () =>
      editor.unbindVariable(
        random.pick(nodes().filter((it) => it.boundVariables.x))?.id ?? '',
        'x',
      ),
    () => editor.undoAction(),
  ]
}

test.each(Array.from({ length: 17 }, (_, seed) => seed))(
  'random component and variable commands undo and redo exactly (seed %i)',
  async (seed) => {
    const fixture = componentFixture()
    const { editor, graph } = fixture
    const random = seededRandom(seed)
    const commands = randomComponentCommands(fixture, random)
    // The variables and active modes are copied, since live references would change with the graph
    // and the comparison would prove nothing. Instance ids are sorted so that their order in the
    // index does not matter.
    const state = () => ({
      nodes: documentState(graph),
      instances: [...graph.instanceIndex.values()].flatMap((ids) => [...ids]).sort(),
      variables: structuredClone([...graph.variables, ...graph.variableCollections]),
      activeModes: new Map(graph.activeMode),
    })
    // Awaiting this async wrapper gives queued microtasks a turn after each command.
    const runAndSync = async (command: () => unknown) => command()
    // The empty command lets work that the fixture queued finish before the start state is taken.
    await runAndSync(() => {})
    const start = state()
    for (let step = 0; step < 120; step++) await runAndSync(random.pick(commands))
    // A new entry drops steps left to redo. If the last random command was an undo, the redo loop
    // would otherwise run one step past `end`.
    editor.createShape('LINE', 0, 0, 1, 1)
    expectConsistentTree(graph)
    const end = state()

    while (editor.undo.canUndo) await runAndSync(editor.undoAction)
    expect(state()).toEqual(start)
    while (editor.undo.canRedo) await runAndSync(editor.redoAction)
    expect(state()).toEqual(end)
  },
)

test('undo restores a size that layout overwrote, and leaves no gap for a hidden layer', () => {
  const { editor, add } = editorFixture()
  const row = add('FRAME', { layoutMode: 'HORIZONTAL', counterAxisAlign: 'STRETCH' })
  const [first, second] = [add('STAR', {}, row), add('STAR', { x: 100 }, row)]
  const dropped = add('STAR', { height: 30 })
  // The new order is dropped, first, second, and the row stretches the dropped star from 30 to its
  // own height of 100.
  editor.reorderChildWithUndo(dropped.id, row.id, 0)
  expect(dropped.height).toBe(100)
  // Hiding adds no undo entry, so the undo that follows reverts the reorder and `first` stays
  // hidden.
  editor.toggleNodeVisibility(first.id)
  editor.undoAction()
  // Before the reorder `second` stood at 100, behind a visible `first`. With `first` hidden that
  // value is stale, so undo has to run the layout again, which moves it to 0.
  expect([dropped.height, second.x]).toEqual([30, 0])
})

test('undo of a move between parents restores the stacking, whatever the selection order', () => {
  const { editor, graph, page, add } = editorFixture()
  const ids = Array.from({ length: 4 }, () => add('FRAME').id)
  // Captured in reverse stacking order on purpose. After the move the page holds 1 and 3. Putting
  // 2 back at index 2 and then 0 at index 0 would give 0, 1, 3, 2, so undo must not simply follow
  // the order of the selection.
  const before = capturePlacements(graph, [ids[2]!, ids[0]!])
  for (const id of before.keys()) graph.reparentNode(id, ids[3]!)
  editor.commitMoveWithReparent(before)
  editor.undoAction()
  expect(page.childIds).toEqual(ids)
})

test('undo of a move into an auto layout restores the size that the layout overwrote', () => {
  const { editor, graph, add } = editorFixture()
  const node = add('RECTANGLE', { layoutAlignSelf: 'STRETCH' })
  const before = capturePlacements(graph, [node.id])
  graph.reparentNode(node.id, add('FRAME', { width: 300, layoutMode: 'VERTICAL' }).id)
  editor.commitMoveWithReparent(before)
  expect(node.width).toBe(300)
  editor.undoAction()
  // The layout had widened the node from 100 to 300 to fill the frame, so undo must restore the
  // width as well as the parent.
  expect(node.width).toBe(100)
})

test('a page snapshot can be restored more than once', () => {
  const { editor, graph, add } = editorFixture()
  const child = add('TEXT', {}, add('FRAME'))
  const [snapshot, before] = [editor.snapshotPage(), documentState(graph)]
  // The second round shows that the first restore left the snapshot intact. If the graph shared
  // its records, the change to x = 2 would reach the snapshot too.
  for (const x of [1, 2]) {
    graph.updateNode(child.id, { x })
    // A node that the snapshot does not contain, so restoring must also remove additions.
    add('STAR')
    editor.restorePageFromSnapshot(snapshot)
    expect(documentState(graph)).toEqual(before)
  }
})
