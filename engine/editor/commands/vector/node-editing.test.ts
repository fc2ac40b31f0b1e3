/*
 * Exercises vector editing and the pen's continuation of a path through the editor's commands. The
 * `editing` helper builds a vector from path data, enters edit mode and hands out the live edit
 * state, so a test can change it directly or through commands and read the result back as path
 * data. Document state and undo labels show what a finished edit left behind. The last test runs
 * random operations and checks the indices and loops after each of them.
 */
import { describe, expect, test } from 'vitest'
import { absoluteTransform } from '../../../document/geometry/node-transform'
import { vectorNetworkBounds } from '../../../document/geometry/path-bounds'
import { isEndpoint } from '../../../document/geometry/vector-handles'
import { SceneGraph } from '../../../document/graph/scene-graph'
import type { SceneNode } from '../../../document/records/scene-node'
import { copyVectorNetwork, transformVectorNetwork } from '../../../document/records/vector-network'
import { closeTo, geometryPath } from '../../../document/testing/graph-fixture'
import { seededRandom } from '../../../document/testing/seeded-random'
import { pathDataToVectorNetwork } from '../../../render/paths/parse-path-data'
import { vectorNetworkToPathData } from '../../../render/paths/write-path-data'
import { undoLabels } from '../../input/testing/input-fixture'
import { documentState, editorFixture } from '../../testing/editor-fixture'
import { withNodeEditing } from '../../with-node-editing'

const SQUARE = 'M0 0L100 0L100 100L0 100Z'
const CORNER = 'M0 0L100 0L100 100'

/** An editor that is editing a vector at the page's origin. */
function editing(
  pathData: string,
  fields: Partial<SceneNode> = {},
  parentFields?: Partial<SceneNode>,
) {
  const fixture = editorFixture()
  const editor = withNodeEditing(fixture.editor)
  // Without `parentFields` there is no frame and the vector is added without a parent argument.
  const parent = parentFields && fixture.add('FRAME', parentFields)
  const vectorNetwork = pathDataToVectorNetwork(pathData)
  const node = fixture.add('VECTOR', { vectorNetwork, ...fields }, parent)
  editor.enterNodeEditMode(node.id)
  // This is undefined for a vector that can't be entered, despite the assertion; the test of the
  // locked vector relies on that.
  const edit = editor.state.nodeEditState!
  return { ...fixture, editor, node, edit, path: () => vectorNetworkToPathData(edit).join('') }
}

describe('a rotated, flipped vector in a rotated frame', () => {
  // A stand-alone line that does not match the vector, so the test can tell whether a commit has
  // replaced the stored geometry.
  const outline = geometryPath(['moveTo', 0, 0], ['lineTo', 1, 1])
  const setUp = () =>
    editing(
      'M0 0C40 0 100 20 100 100L0 100Z',
      {
        x: 30,
        y: 40,
        rotation: 35,
        flipX: true,
        fillGeometry: [outline],
        strokeGeometry: [outline],
      },
      { x: 200, y: 10, rotation: -70, flipY: true },
    )

  test('an edit mode left without a change leaves the document and its undo history alone', () => {
    const { editor, graph } = setUp()
    const before = documentState(graph)
    // Selecting and pushing history are what a plain click does. Neither changes the network, so
    // even an exit with `commit` must add no undo step.
    editor.nodeEditSelectVertex(0, false)
    editor.nodeEditPushHistory()
    editor.exitNodeEditMode(true)
    expect([documentState(graph), undoLabels(editor), editor.state.nodeEditState]).toEqual([
      before,
      [],
      null,
    ])
  })

  test('moving a vertex moves no other, refits the box and replaces the stored outlines', () => {
    const { editor, graph, node, edit } = setUp()
    const before = documentState(graph)
    // The edit state is in page coordinates, so the vertex is moved there without regard to the
    // rotations and flips.
    Object.assign(edit.vertices[0]!, { x: -300, y: 500 })
    editor.exitNodeEditMode(true)

    // The commit changes the node's box and its local coordinates together. Mapping the local
    // network back through the new transform has to give the edited page positions, including the
    // vertices that were not touched.
    const onPage = transformVectorNetwork(absoluteTransform(node, graph), node.vectorNetwork!)
    expect(onPage.vertices).toEqual(edit.vertices.map((vertex) => closeTo(vertex)))
    expect(onPage.segments[0]!.tangentEnd).toEqual(closeTo(edit.segments[0]!.tangentEnd))
    const { width, height } = node
    // The local network must start at 0, 0 and fill the node's width and height exactly, or the
    // box would no longer fit the drawing.
    expect(vectorNetworkBounds(node.vectorNetwork!)).toEqual(closeTo({ x: 0, y: 0, width, height }))
    expect(node.fillGeometry).not.toEqual([outline])
    expect([node.fillGeometry.length, node.strokeGeometry, undoLabels(editor)]).toEqual([
      1,
      [],
      ['Edit vector'],
    ])
    // One undo has to bring back the box, the network and both outlines, since the commit is a
    // single step.
    editor.undoAction()
    expect(documentState(graph)).toEqual(before)
  })
})

test('a locked vector is not entered', () => {
  // Entering returns before it creates the edit state, so there is nothing to edit.
  expect(editing(SQUARE, { locked: true }).edit).toBeUndefined()
})

type Fixture = ReturnType<typeof editing>

// Switching the tool or the page commits the change as a step. Replacing the graph or deleting the
// frame with the vector in it takes the node away, so the edit is dropped without a label.
test.each<[string, (fixture: Fixture) => unknown, string[]]>([
  ['another tool', ({ editor }) => editor.setTool('HAND'), ['Edit vector']],
  ['a page switch', ({ editor }) => editor.addPage(), ['Edit vector']],
  ['another graph', ({ editor }) => editor.replaceGraph(new SceneGraph()), []],
  ['deleting its frame', ({ graph, node }) => graph.deleteNode(node.parentId!), []],
])('%s ends the edit', (_name, act, labels) => {
  const fixture = editing(SQUARE, {}, {})
  const { editor, edit } = fixture
  editor.nodeEditRemoveVertex(0)
  // Choosing the pen and entering the same node again must not restart the edit. `toBe` checks for
  // the same object, which a new edit with equal content would fail.
  editor.setTool('PEN')
  editor.enterNodeEditMode(edit.nodeId)
  expect(editor.state.nodeEditState).toBe(edit)
  act(fixture)
  expect([editor.state.nodeEditState, undoLabels(editor)]).toEqual([null, labels])
})

test('leaving without a segment deletes the node, undoably', () => {
  const { editor, graph, page } = editing('M0 0L100 100')
  const before = documentState(graph)
  // The path has a single segment, so removing one end leaves none, and the commit deletes the
  // node instead of writing an empty network.
  editor.nodeEditRemoveVertex(0)
  editor.exitNodeEditMode(true)
  expect([page.childIds, undoLabels(editor)]).toEqual([[], ['Edit vector']])
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
})

test('undo and redo step through the changes of the edit, not through the document', () => {
  const { editor, edit } = editing(SQUARE)
  editor.createShape('STAR', 0, 0, 10, 10)
  editor.nodeEditAddVertex(50, 0)
  editor.nodeEditPushHistory()
  editor.nodeEditAddVertex(50, 100)
  editor.nodeEditPushHistory()
  const { undoAction: undo, redoAction: redo, nodeEditPushHistory: click } = editor
  const remove = () => editor.nodeEditRemoveVertex(0)
  // The star is a step of the document and must stay there. After three undos the third finds no
  // differing network and stays at 4. The click then pushes an unchanged network, which must not
  // cost the redo steps, so redo still reaches 5 and 6. Removing a vertex does change the network,
  // so the next redo finds nothing and stays at 4, and the last undo returns to 5.
  const vertexCounts = [undo, undo, undo, click, redo, redo, redo, undo, remove, redo, undo].map(
    (step) => {
      step()
      return edit.vertices.length
    },
  )
  expect(vertexCounts).toEqual([5, 4, 4, 4, 5, 6, 6, 5, 4, 4, 5])
  expect(undoLabels(editor)).toEqual(['Create star'])
})

test('a vertex is added within 8 screen pixels, in the direction that its loop runs', () => {
  const { editor, edit, path } = editing(SQUARE)
  // Turns one side around while the loop still runs clockwise. The side is straight, so swapping
  // its ends needs no swap of tangents.
  Object.assign(edit.segments[1]!, { start: 2, end: 1 })
  // At zoom 2, 8 screen pixels are 4 units. The first point is 5 units from the top side and adds
  // nothing; the second is 3 units from the right side and adds a vertex at 100, 30.
  editor.state.zoom = 2
  editor.nodeEditAddVertex(30, 5)
  editor.nodeEditAddVertex(103, 30)
  expect(path()).toBe('M0 0L100 0L100 30L100 100L0 100L0 0Z')
})

// Removing a vertex between two segments joins them, and the joined curve keeps the outer handles
// as they were. At an end the segment goes too. Where a branch meets a loop there is no single
// pair to join, so all the segments at the vertex go, and the region with them.
test.each([
  ['between two curves', 'M0 0C0 9 41 0 50 0C59 0 100 9 100 0', 1, 'M0 0C0 9 100 9 100 0', 0],
  ['of a loop', SQUARE, 0, 'M0 100L100 0L100 100L0 100Z', 1],
  ['at an end', CORNER, 0, 'M100 0L100 100', 0],
  ['that a branch shares with a loop', `${SQUARE}M0 0L-9 -9`, 0, 'M100 0L100 100L0 100', 0],
])('removing a vertex %s', (_name, pathData, index, expected, regionCount) => {
  const { editor, edit, path } = editing(pathData)
  // Removing a vertex shifts the indices after it, so a selection made before must be empty
  // afterwards.
  editor.nodeEditSelectVertex(2, false)
  editor.nodeEditRemoveVertex(index)
  expect([path(), edit.regions.length, edit.selectedVertexIndices.size]).toEqual([
    expected,
    regionCount,
    0,
  ])
})

test('removing an end of an open hole keeps the hole', () => {
  // Vertices 0 to 3 belong to the square, so 4 is the first end of the open subpath. It has to
  // stay in the region's path data, still without a closing Z.
  const { editor, edit } = editing(`${SQUARE}M9 9L9 50L50 50L50 9`)
  editor.nodeEditRemoveVertex(4)
  expect(vectorNetworkToPathData(edit)).toEqual(['M0 0L100 0L100 100L0 100L0 0ZM9 50L50 50L50 9'])
})

// The first vertex is merged into the second, whose position remains: joining 3 to 0 in the first
// row ends at 0 0, not at 5 5. Closing a lone chain creates a region, while joining two chains
// does not. Joining both ends of a single segment would collapse it, so nothing happens.
test.each([
  ['of one chain closes it', 'M0 0L100 0L100 100L5 5', 3, 0, 'M0 0L100 0L100 100L0 0Z', 1],
  ['of two chains makes one', 'M0 0L50 0M100 0L55 0', 1, 3, 'M0 0L55 0L100 0', 0],
  [
    'of an open hole keeps the hole',
    `${SQUARE}M9 9L9 50L50 50L10 9`,
    7,
    4,
    'M0 0L100 0L100 100L0 100L0 0ZM9 9L9 50L50 50L9 9Z',
    1,
  ],
  [
    'of two open subpaths makes one',
    `${SQUARE}M9 9L9 50L20 50M10 9L50 9L50 20`,
    4,
    7,
    'M0 0L100 0L100 100L0 100L0 0ZM20 50L9 50L10 9L50 9L50 20',
    1,
  ],
  ['of one segment does nothing', 'M0 0L5 0', 0, 1, 'M0 0L5 0', 0],
])('joining the ends %s', (_name, pathData, a, b, expected, regionCount) => {
  const { editor, edit, path } = editing(pathData)
  editor.nodeEditConnectEndpoints(a, b)
  expect([path(), edit.regions.length]).toEqual([expected, regionCount])
})

// The handle is set to (30, 40), of length 50, and the opposite one starts as (-10, 0). ANGLE
// turns the opposite handle and keeps its length of 10, which gives (-6, -8). `continuous` instead
// projects the new handle onto the line of the opposite one, which gives (30, 0). With
// `lockDirection` the opposite handle keeps its direction and takes at most the new length.
test.each([
  ['ANGLE_AND_LENGTH', {}, [30, 40], [-30, -40], 'ANGLE_AND_LENGTH'],
  ['ANGLE', {}, [30, 40], [-6, -8], 'ANGLE'],
  [undefined, {}, [30, 40], [-10, 0], undefined],
  ['ANGLE_AND_LENGTH', { breakMirroring: true }, [30, 40], [-10, 0], 'NONE'],
  ['NONE', { continuous: true }, [30, 0], [-10, 0], 'ANGLE'],
  ['ANGLE_AND_LENGTH', { lockDirection: true }, [30, 40], [-50, 0], 'ANGLE_AND_LENGTH'],
  ['ANGLE', { lockDirection: true }, [30, 40], [-10, 0], 'ANGLE'],
] as const)('a handle set at a %s vertex with %o', (mirroring, options, own, other, after) => {
  const { editor, edit } = editing('M0 0C0 0 40 0 50 0C70 0 100 0 100 0')
  const vertex = Object.assign(edit.vertices[1]!, { handleMirroring: mirroring })
  editor.nodeEditSetHandle(1, 'tangentStart', { x: 30, y: 40 }, options)
  expect([edit.segments[1]!.tangentStart, edit.segments[0]!.tangentEnd]).toEqual(
    [own, other].map(([x, y]) => closeTo({ x, y })),
  )
  expect(vertex.handleMirroring).toBe(after)
})

describe('continuing a path with the pen', () => {
  function resumed(pathData: string) {
    const fixture = editing(pathData, { name: 'Mine', x: 10 })
    const { editor, node, add, graph } = fixture
    // A second child of the page, so the test can see that the vector keeps its place in the
    // stack.
    add('STAR')
    // Leaves the edit mode that `editing` entered. The network is unchanged, so this adds no undo
    // step and the labels start empty.
    editor.exitNodeEditMode(true)
    editor.penResumeFromEndpoint(node.id, 0)
    return { ...fixture, before: documentState(graph) }
  }

  test('writes into the same node', () => {
    const { editor, node, page } = resumed('M0 0C0 50 80 0 100 0L100 100')
    // The node lies at x 10, so this page point becomes 0 100 in its own path. The pen goes on
    // from vertex 0, so the chain is written from its other end, with the curve's two handles
    // swapped.
    editor.penAddVertex(10, 100)
    editor.penSetPendingClose(true)
    editor.penCommit(true)
    expect(vectorNetworkToPathData(node.vectorNetwork!)).toEqual([
      'M100 100L100 0C80 0 0 50 0 0L0 100L100 100Z',
    ])
    // The name, the position and the index in the page show that the node was updated rather than
    // replaced by a new one.
    expect([node.name, node.x, page.childIds.indexOf(node.id), page.childIds.length]).toEqual([
      'Mine',
      10,
      0,
      2,
    ])
    expect([undoLabels(editor), editor.state.penState]).toEqual([['Edit vector'], null])
  })

  test.each<[string, (fixture: Fixture) => void]>([
    [
      'canceled',
      ({ editor }) => {
        editor.penAddVertex(0, 100)
        editor.penCancel()
      },
    ],
    ['committed as it was', ({ editor }) => editor.penCommit(false)],
    [
      'undone',
      ({ editor }) => {
        editor.penAddVertex(0, 100)
        editor.undoAction()
        // The first undo takes back only the added vertex and leaves the three of the corner. The
        // next one goes past the start of the continuation and ends the pen.
        expect(editor.state.penState?.vertices).toHaveLength(3)
        editor.undoAction()
        expect(editor.state.penState).toBeNull()
      },
    ],
  ])('leaves the node untouched when %s', (_name, end) => {
    const fixture = resumed(CORNER)
    end(fixture)
    expect([documentState(fixture.graph), undoLabels(fixture.editor)]).toEqual([fixture.before, []])
  })

  test('ends when the node is deleted, and needs a single open chain', () => {
    const { editor, graph, node } = resumed(CORNER)
    graph.deleteNode(node.id)
    expect(editor.state.penState).toBeNull()
    // A closed loop, two separate chains and a chain with a branch: in each, vertex 0 does not end
    // a single open chain that covers the whole network.
    for (const pathData of [SQUARE, `${CORNER}M5 5L9 9`, `${CORNER}M100 0L200 0`])
      expect(resumed(pathData).state.penState).toBeNull()
  })
})

test('after random operations every index exists and every loop closes', () => {
  for (let seed = 1; seed <= 60; seed++) {
    const random = seededRandom(seed)
    const { editor, edit } = editing(
      `${SQUARE}M20 20L20 60L60 20ZM100 100L150 120L120 150ZM200 0C220 50 250 0 300 0L300 50M0 200L50 250L90 200M0 0L-40 -40`,
    )
    // The open subpaths become branches.
    edit.regions[0]!.loops.length = 3
    // The loops of the three closed subpaths remain in the region, so each loop is closed from the
    // start, as the check after each step demands.
    const original = copyVectorNetwork(edit)
    const anyVertex = () => random.int(0, edit.vertices.length - 1)
    const anyEndpoint = () =>
      random.pick([...edit.vertices.keys()].filter((it) => isEndpoint(edit, it)))
    const operations = [
      () => editor.nodeEditRemoveVertex(anyVertex()),
      () => editor.nodeEditSelectVertex(anyVertex(), true),
      () => {
        // Starts from an existing vertex, so that many of the points land close to a segment. The
        // fallback covers a network whose vertices have all been removed.
        const { x, y } = random.pick(edit.vertices) ?? { x: 0, y: 0 }
        editor.nodeEditAddVertex(x + random.float(-9, 9), y + random.float(-9, 9))
      },
      () => {
        // Keeps the state before the join, so the undos at the end can get back past it.
        editor.nodeEditPushHistory()
        editor.nodeEditConnectEndpoints(anyEndpoint(), anyEndpoint())
      },
      () => random.pick([editor.undoAction, editor.redoAction])(),
    ]
    for (let step = 0; step < 80; step++) {
      random.pick(operations)()
      const { vertices, segments, regions, selectedVertexIndices } = edit
      // The selection is checked along with the segments, since a removal or an undo can leave it
      // pointing past the end of the vertices.
      const used = [...segments.flatMap(({ start, end }) => [start, end]), ...selectedVertexIndices]
      expect(
        used.every((index) => vertices[index]),
        `seed ${seed}`,
      ).toBe(true)
      for (const loop of regions.flatMap(({ loops }) => loops)) {
        expect(
          loop.every((index) => segments[index]),
          `seed ${seed}`,
        ).toBe(true)
        // Each loop is written as a region of its own, so a loop that fails to close can't hide
        // behind another. Only a closed one ends in Z.
        const region = { windingRule: 'NONZERO' as const, loops: [loop] }
        expect(vectorNetworkToPathData({ ...edit, regions: [region] })[0], `seed ${seed}`).toMatch(
          /Z$/,
        )
      }
    }
    // As many undos as there were steps. Those beyond the first state find no differing network
    // and change nothing.
    for (let step = 0; step < 80; step++) editor.undoAction()
    expect(copyVectorNetwork(edit)).toEqual(original)
  }
})
