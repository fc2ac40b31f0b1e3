/*
 * Drives moves through simulated mouse input and checks the resulting document, selection and undo
 * history. The cases go from plain moves through snapping and changes of parent to copies made
 * with Alt, also inside a component that has an instance. Many of them compare whole document
 * snapshots around undo and redo, so a leftover change in any layer fails them. Points are given
 * in page units, which differ from screen pixels once a test sets the zoom.
 */
import { describe, expect, test } from 'vitest'
import { absoluteTransform } from '../../../document/geometry/node-transform'
import { documentState } from '../../testing/editor-fixture'
import { box, createInputFixture, undoLabels, type XY } from '../testing/input-fixture'

/**
 * Builds a square frame. `fields` is spread last, so it can replace the defaults, as the component
 * tests do with `type`.
 */
const frame = (
  id: string,
  x: number,
  y: number,
  size: number,
  children: ReturnType<typeof box>[] = [],
  fields = {},
) => box(id, x, y, size, size, { type: 'FRAME', fills: [], children, ...fields })

test('a move starts at three screen pixels and is one undo step', async () => {
  const { mouse, editor, node, setZoom } = await createInputFixture([box('a', 0, 0, 200, 200)])
  setZoom(0.25)
  // At zoom 0.25, 11 page units are 2.75 screen pixels, which is too short. The 12.4 units below
  // are 3.1 pixels and start a move, whose result is rounded to 12.
  mouse.drag([100, 100], [111, 100])
  expect(undoLabels(editor)).toEqual([])
  mouse.drag([100, 100], [112.4, 100])
  expect([node('a').x, undoLabels(editor)]).toEqual([12, ['Move']])
})

test('locked nodes stay behind, and a child selected with its parent moves once', async () => {
  const { mouse, editor, node } = await createInputFixture([
    frame('parent', 0, 0, 100, [box('child', 10, 10, 50, 50)]),
    box('locked', 500, 500, 50, 50, { locked: true }),
  ])
  editor.select(['child', 'parent', 'locked'])
  mouse.drag([35, 35], [235, 35])
  // The child keeps its x of 10 because that is relative to the parent, which has carried it along
  // by 200.
  expect(['parent', 'child', 'locked'].map((id) => node(id).x)).toEqual([200, 10, 500])
})

test('a node in a rotated frame follows the pointer', async () => {
  const { mouse, graph } = await createInputFixture([
    frame('frame', 0, 0, 300, [box('child', 125, 125, 50, 50)], { rotation: 90 }),
  ])
  // The page delta of (40, 10) has to be turned into the frame's rotated axes before it is stored.
  // On the page the origin then goes from (125, 125) to (165, 135).
  mouse.drag([150, 150], [190, 160])
  expect(graph.getBoxOrigin('child')).toEqual({ x: expect.closeTo(165), y: expect.closeTo(135) })
})

describe('snapping', () => {
  // In the first case the right edge comes to 50 + 146 = 196, 4 short of the sibling's edge at
  // 200, so x becomes 150. In the second the center comes to 247 and snaps to 250. At zoom 2 the
  // limit is 5 / 2 = 2.5 page units, so the same gap of 4 stays.
  test.each([
    { name: 'edge to edge', dx: 146, zoom: 1, rotation: 0, x: 150, position: 200 },
    { name: 'center to center', dx: 222, zoom: 1, rotation: 0, x: 225, position: 250 },
    { name: 'the rotated box', dx: 157, zoom: 1, rotation: 90, x: 160, position: 200 },
    { name: 'not beyond five screen pixels', dx: 146, zoom: 2, rotation: 0, x: 146 },
  ])('$name', async ({ dx, zoom, rotation, x, position }) => {
    // The hidden box would be just 1 unit from the moved one's left edge, so it would win the snap
    // if invisible siblings counted.
    const { mouse, editor, node, setZoom } = await createInputFixture([
      box('moved', 0, 0, 50, 30, { rotation }),
      box('sibling', 200, 200, 100, 100),
      box('hidden', dx + 1, 200, 100, 100, { visible: false }),
    ])
    setZoom(zoom)
    mouse.down([25, 15])
    mouse.move([25 + dx, 15])
    // The guide spans both boxes. Turned by 90 degrees around its center at (25, 15), the 50 by 30
    // box reaches from y -10 to 40.
    const from = expect.closeTo(rotation ? -10 : 0)
    expect(editor.state.snapGuides).toEqual(
      position ? [{ axis: 'x', position, from, to: 300 }] : [],
    )
    mouse.up()
    expect([node('moved').x, editor.state.snapGuides]).toEqual([x, []])
  })
})

describe('dropping', () => {
  // `moved` sits between two siblings so that an undo which restores the parent but not the order
  // is noticed. `stacked` covers `home` exactly and therefore also lies under the press.
  const scene = () => [
    frame('home', 0, 0, 200, [
      box('below', 150, 150, 20, 20),
      box('moved', 20, 20, 40, 40),
      box('above', 150, 100, 20, 20),
    ]),
    frame('stacked', 0, 0, 200),
    frame('other', 300, 0, 200),
    frame('locked', 300, 300, 200, [frame('in locked', 0, 0, 200)], { locked: true }),
  ]

  test.each([
    { name: 'stays under a frame stacked on its parent', to: [90, 70], parent: 'home' },
    { name: 'goes into another frame', to: [400, 100], parent: 'other' },
    { name: 'is pulled out onto the page', to: [100, 400], parent: null },
    { name: 'passes over a locked frame', to: [400, 400], parent: null },
    { name: 'keeps its parent over a frame', to: [400, 100], keepParents: true, parent: 'home' },
    { name: 'keeps its parent outside it', to: [100, 400], keepParents: true, parent: 'home' },
  ] as const)('$name, and undo restores the order', async ({ to, parent, ...options }) => {
    const { mouse, editor, graph, node, pageId } = await createInputFixture(scene(), options)
    const before = documentState(graph)
    mouse.drag([40, 40], to)
    expect(node('moved').parentId).toBe(parent ?? pageId)
    // The press is 20 units inside the box on both axes, and that offset must hold whichever
    // parent the layer ends up in.
    expect(graph.getBoxOrigin('moved')).toEqual({ x: to[0] - 20, y: to[1] - 20 })
    editor.undoAction()
    expect(documentState(graph)).toEqual(before)
  })

  test('a layer dragged within a locked frame stays in it', async () => {
    const { mouse, editor, node } = await createInputFixture([
      frame('around', 0, 0, 400, [frame('home', 0, 0, 200, [box('moved', 20, 20, 40, 40)])]),
    ])
    editor.enterContainer('home')
    editor.select(['moved'])
    // Locked only after the layer inside is selected. The search for a drop target passes over a
    // locked frame and would otherwise offer `around`.
    editor.updateNode('home', { locked: true })
    mouse.drag([40, 40], [100, 100])
    expect(node('moved')).toMatchObject({ parentId: 'home', x: 80, y: 80 })
  })

  describe('keeps the look on the page between frames that are rotated or flipped', () => {
    const tilted = (fields = {}) => [
      frame(
        'tilted',
        0,
        0,
        200,
        [
          frame('inner', 50, 50, 100, [box('a', 20, 20, 20, 20)], {
            rotation: 20,
            flipY: true,
            layoutPositioning: 'ABSOLUTE',
          }),
        ],
        { rotation: 30, ...fields },
      ),
      frame('upright', 300, 0, 200, [box('b', 50, 50, 20, 20, { rotation: 10, flipX: true })]),
    ]

    // The center of `b` starts at (360, 60). Moved by (-260, 40) it lands on (100, 100), the
    // center of both `inner` and `tilted`. Moved by (-260, -40) it lands 80 units above that,
    // beyond the reach of `inner` but still within `tilted`.
    test.each([
      { name: 'out of it', id: 'a', by: [300, 0], parent: 'upright' },
      { name: 'one level up', id: 'a', by: [0, 400], parent: 'tilted' },
      { name: 'into it', id: 'b', by: [-260, 40], parent: 'inner' },
      {
        name: 'into its flow',
        id: 'b',
        by: [-260, -40],
        parent: 'tilted',
        fields: { layoutMode: 'HORIZONTAL' },
      },
    ])('$name', async ({ id, by: [dx = 0, dy = 0], parent, fields }) => {
      const { mouse, editor, graph, node } = await createInputFixture(tilted(fields))
      // Leaves out the position, which the drag is meant to change, and keeps the part that holds
      // rotation and flips.
      const look = () => {
        const [a, b, , c, d] = absoluteTransform(node(id), graph)
        return [a, b, c, d]
      }
      const [before, oldLook] = [documentState(graph), look()]
      const { x, y } = graph.getBoxOrigin(id)
      editor.enterContainer(node(id).parentId!)
      // Pressing 10 units in hits the center of the 20 by 20 box, a point that rotating and
      // flipping leave in place.
      mouse.drag([x + 10, y + 10], [x + 10 + dx, y + 10 + dy])
      expect(node(id).parentId).toBe(parent)
      expect(look()).toEqual(oldLook.map((value) => expect.closeTo(value)))
      const after = documentState(graph)
      editor.undoAction()
      expect(documentState(graph)).toEqual(before)
      editor.redoAction()
      expect(documentState(graph)).toEqual(after)
      // The move and the change of parent must share one undo step.
      expect(undoLabels(editor)).toHaveLength(1)
    })
  })

  test('a section is not dropped into a frame', async () => {
    const { mouse, editor } = await createInputFixture([
      frame('frame', 300, 0, 200),
      box('section', 0, 0, 100, 100, {
        type: 'SECTION',
        children: [box('content', 0, 0, 100, 100)],
      }),
    ])
    // Selecting the content too checks that the section still counts as moved when its child is in
    // the selection.
    editor.select(['section', 'content'])
    mouse.down([50, 50])
    mouse.move([400, 100])
    expect(editor.state.dropTargetId).toBeNull()
  })
})

test('Alt-drag moves a named copy; without movement the copy is discarded', async () => {
  const { mouse, editor, graph, selection, pageId } = await createInputFixture([
    box('a', 0, 0, 50, 50),
  ])
  mouse.click([25, 25], { altKey: true })
  expect([graph.getChildren(pageId).length, selection(), undoLabels(editor)]).toEqual([
    1,
    ['a'],
    [],
  ])

  mouse.drag([25, 25], [225, 125], { altKey: true })
  // The original stays at x 0, and the copy is the one that travels by 200.
  expect(graph.getChildren(pageId)).toMatchObject([
    { name: 'a', x: 0 },
    { name: 'a copy', x: 200 },
  ])
  expect(undoLabels(editor)).toEqual(['Duplicate'])
  editor.undoAction()
  expect([graph.getChildren(pageId).length, selection()]).toEqual([1, ['a']])
})

describe.each(['NONE', 'HORIZONTAL'] as const)(
  'Alt-drag in a component with layout %s',
  (layoutMode) => {
    async function setUp() {
      const fixture = await createInputFixture([
        frame('component', 0, 0, 200, [box('a', 0, 0, 50, 50)], { type: 'COMPONENT', layoutMode }),
        frame('other', 0, 300, 200),
      ])
      const { editor, graph, pageId, mouse } = fixture
      const instance = graph.createInstance('component', pageId, { x: 500 })!
      editor.enterContainer('component')
      editor.select(['a'])
      // Awaiting a resolved promise lets microtasks that are already queued run, such as a pending
      // update of the instances.
      const sync = () => Promise.resolve()
      await sync()
      async function altDrag(to?: XY): Promise<void> {
        mouse.down([25, 25], { altKey: true })
        // Lets instances react to the press alone, before it is known whether the drag will move
        // at all.
        await sync()
        if (to) mouse.move(to, { altKey: true })
        mouse.up()
        await sync()
      }
      return { ...fixture, instance, sync, altDrag, before: documentState(graph) }
    }

    test('a click leaves the instances alone, and later edits reach them', async () => {
      const { editor, graph, instance, sync, altDrag, before } = await setUp()
      await altDrag()
      expect([documentState(graph), undoLabels(editor)]).toEqual([before, []])
      // Shows that the discarded copy has not left the link between component and instance
      // switched off.
      editor.updateNode('component', { opacity: 0.5 })
      await sync()
      expect(instance.opacity).toBe(0.5)
    })

    test('an undo that ends the drag can be redone and undone again', async () => {
      const { editor, graph, mouse, sync, before } = await setUp()
      // Makes the first undo release the mouse while the drag is still in progress, so the drag is
      // recorded and then undone.
      editor.onEditorEvent('history:will-change', mouse.up)
      mouse.down([25, 25], { altKey: true })
      mouse.move([125, 25], { altKey: true })
      for (const step of [editor.undoAction, editor.redoAction, editor.undoAction]) {
        await sync()
        step()
      }
      await sync()
      expect(documentState(graph)).toEqual(before)
    })

    // The first point is still inside the component, which then holds the original and the copy.
    // The second lies in `other`, so the component and its instance keep one layer.
    test.each<[XY, number]>([
      [[125, 25], 2],
      [[25, 425], 1],
    ])('a drag to %j leaves %i layers in the instance, until it is undone', async (to, count) => {
      const { editor, graph, instance, sync, altDrag, before } = await setUp()
      await altDrag(to)
      const positions = (id: string) => graph.getChildren(id).map(({ x }) => x)
      expect(instance.childIds).toHaveLength(count)
      expect(positions(instance.id)).toEqual(positions('component'))
      const after = documentState(graph)
      editor.undoAction()
      // Instances follow a step later, so comparing before this wait could see them out of date.
      await sync()
      expect(documentState(graph)).toEqual(before)
      editor.redoAction()
      await sync()
      expect(documentState(graph)).toEqual(after)
    })
  },
)
