/*
 * Checks the scene graph through its public methods: first the tree edits, then the two kinds of
 * node update. Cases build a fresh graph with `graphFixture`, make nodes through its `add`, and
 * compare the node records or the event log with literal expectations. `recordEvents` is called
 * after the setup, so the log holds just what the edits under test emit. Tree edits are also run
 * as a long random sequence, where a consistency check and a comparison of cached with recomputed
 * positions replace fixed expectations.
 */
import { describe, expect, test } from 'vitest'
import { type Color, opaqueBlack } from '../records/color'
import { nextNodeId } from '../records/node-id'
import type { NodeChanges } from '../records/scene-node'
import {
  closeTo,
  expectConsistentTree,
  graphFixture,
  RED,
  redFills,
} from '../testing/graph-fixture'
import { seededRandom } from '../testing/seeded-random'

describe('the tree', () => {
  test('a new graph holds the root and one page, and skips ids that are taken', () => {
    const { graph, page, add } = graphFixture()
    expect([...graph.getAllNodes()]).toMatchObject([
      { type: 'FRAME', name: 'Document', parentId: null, childIds: [page.id] },
      { type: 'CANVAS', name: 'Page 1', width: 0 },
    ])
    // Drawing an id here advances the shared counter, so the id after it is the one `add` would
    // get next. If the draw gives 0:7, then 0:8 is taken and `generateNodeId` has to go on to 0:9.
    // The `id` in the overrides must lose to the explicit argument.
    const taken = `0:${Number(nextNodeId().slice(2)) + 1}`
    graph.createNodeWithId(taken, 'TEXT', page.id, { id: 'ignored' })
    expect(add('BOOLEAN_OPERATION').name).toBe('Boolean_operation')
    expect(graph.getChildren(page.id).map((node) => node.id === taken)).toEqual([true, false])
  })

  test('random edits with any ids keep the tree consistent and cached positions correct', () => {
    // The fixed seed makes a failing sequence repeatable.
    const random = seededRandom(3)
    const { graph, page, add } = graphFixture()
    const anyId = () => random.pick([...graph.nodes.keys()])
    // `flattenTree` leaves out its start node, so the root is never picked for replacement.
    // Picking leaves means that no replaced node has children that would lose their parent.
    const anyLeafId = () =>
      random.pick(graph.flattenTree().filter(({ node }) => node.childIds.length === 0)).node.id
    // Ids are drawn when an edit runs, from the nodes that exist then. Many draws are invalid on
    // purpose, such as a node moved into its own subtree, a missing id, index -1, or a whole
    // record of another node passed as changes with its `id`, `parentId` and `childIds`. The size
    // guards keep the tree from dying out or growing without end.
    const edits = [
      () => add('FRAME', { x: random.int(0, 50), rotation: random.pick([0, 30]) }, { id: anyId() }),
      () => add('FRAME', { childIds: [anyId()] }),
      () => graph.createNodeWithId(anyLeafId(), 'FRAME', anyId(), { x: 7 }),
      () => graph.reparentNode(anyId(), anyId()),
      () => graph.reorderChild(anyId(), anyId(), random.int(-1, 9)),
      () => graph.insertChildAt(random.pick([anyId(), 'missing']), anyId(), random.int(-1, 9)),
      () => graph.updateNode(anyId(), { ...graph.getNode(anyId()) }),
      () => graph.updateNodePreview(anyId(), { flipX: random.chance(0.5) }),
      () => graph.nodes.size < 40 && graph.cloneTree(anyId(), anyId()),
      () => graph.nodes.size > 20 && graph.deleteNode(anyId()),
    ]
    const positions = () => [...graph.nodes.keys()].map((id) => graph.getAbsolutePosition(id))
    for (let step = 0; step < 600; step++) {
      // An earlier step may have deleted the page, which `add` uses as its default parent, so it
      // comes back under the same id.
      if (!graph.getNode(page.id)) graph.createNodeWithId(page.id, 'CANVAS', graph.rootId)
      random.pick(edits)()
      expectConsistentTree(graph)
      // The last `positions()` of a step leaves the cache filled, so the next edit runs against a
      // warm cache. An entry that the edit should have dropped then differs from the value
      // computed after the clear.
      const cached = positions()
      graph.clearAbsPosCache()
      expect(cached).toEqual(positions())
    }
  })

  test('a rejected move emits nothing', () => {
    const { graph, page, add, recordEvents } = graphFixture()
    const frame = add('FRAME')
    const child = add('FRAME', {}, frame)
    const events = recordEvents()
    for (const [id, parentId] of [
      [frame.id, child.id],
      [frame.id, frame.id],
      [graph.rootId, page.id],
      [frame.id, 'missing'],
    ] as const) {
      graph.reparentNode(id, parentId)
      graph.reorderChild(id, parentId, 0)
      graph.insertChildAt(id, parentId, 0)
    }
    // Moving a node to the parent it already has counts as no move, and the root can't be deleted.
    graph.reparentNode(child.id, frame.id)
    graph.deleteNode(graph.rootId)
    expect(events).toEqual([])
  })

  test('reparenting keeps the center on the page, also of a rotated and flipped node', () => {
    const { graph, page, add, recordEvents } = graphFixture()
    const upright = add('FRAME', { x: 100, y: 50 })
    const rotated = add('FRAME', { x: 30, rotation: 40, flipY: true }, upright)
    const node = add('RECTANGLE', { x: 150, y: 80, height: 20, rotation: 90, flipX: true })
    const events = recordEvents()
    graph.reparentNode(node.id, upright.id)
    // The parent is neither rotated nor flipped, so its origin is just subtracted: 150 - 100 = 50
    // and 80 - 50 = 30.
    expect(node).toMatchObject({ x: 50, y: 30, rotation: 90, flipX: true })
    expect(events).toEqual([['reparented', node.id, page.id, upright.id]])
    graph.reparentNode(node.id, rotated.id)
    // Under a rotated and flipped parent the local `x` and `y` change, so the box origin on the
    // page is compared instead, with a tolerance for rounding.
    expect(graph.getBoxOrigin(node.id)).toEqual(closeTo({ x: 150, y: 80 }))
  })

  test('a reorder index excludes the moved node, and an index past the end puts it on top', () => {
    const { graph, page, add, recordEvents } = graphFixture()
    const [a, b, c] = [add('TEXT').id, add('TEXT').id, add('TEXT').id]
    const events = recordEvents()
    // Without `a` the list is [b, c], so 99 is cut to 2 and gives [b, c, a]; the event reports the
    // 2. Without `b` that leaves [c, a], and index 1 gives [c, b, a].
    graph.reorderChild(a, page.id, 99)
    graph.insertChildAt(b, page.id, 1)
    expect(page.childIds).toEqual([c, b, a])
    expect(events).toEqual([
      ['reordered', a, page.id, 2],
      ['reordered', b, page.id, 1],
    ])
  })

  test('a subtree is cloned top-down and deleted bottom-up, through the public methods', () => {
    const { graph, page, add, recordEvents } = graphFixture()
    const frame = add('FRAME')
    add('TEXT', {}, frame)
    Object.assign(frame.source, { format: 'fig', id: '1:2', orderKey: '!' })
    const events = recordEvents()
    const copy = graph.cloneTree(frame.id, page.id, { x: 5 })!
    const childId = copy.childIds[0]!
    expect(copy).toMatchObject({ x: 5, source: { format: 'fig', id: null, orderKey: null } })

    // The wrapper shadows the method on this one graph. It sees the child's id only if the
    // deletion recurses through `graph.deleteNode`. Requests arrive parent first, while the events
    // show the child gone first.
    const deleteNode = graph.deleteNode.bind(graph)
    const requested: string[] = []
    graph.deleteNode = (id) => {
      requested.push(id)
      deleteNode(id)
    }
    graph.deleteNode(copy.id)
    expect(requested).toEqual([copy.id, childId])
    expect(events).toEqual([
      ['created', copy.id],
      ['created', childId],
      ['deleted', childId],
      ['deleted', copy.id],
    ])
  })
})

describe('updates', () => {
  test('new fills detach the shared style and drop the bindings that no longer fit', () => {
    const { graph, add, recordEvents } = graphFixture()
    const kept = { 'fills/1/color': 'v', 'strokes/5/color': 'v' }
    const node = add('RECTANGLE', {
      fills: redFills(3),
      fillStyleId: 's',
      strokeStyleId: 's',
      boundVariables: { ...kept, fills: 'v', 'fills/2/color': 'v' },
    })
    const events = recordEvents()
    // Two fills leave indexes 0 and 1, so the binding of `fills/2/color` goes, as does the one for
    // the whole list. The stroke binding stays because strokes weren't updated.
    graph.updateNode(node.id, { fills: redFills(2), x: undefined })
    // The strict comparison also fails on a key that is present but undefined, so it proves that
    // `x` was left out of the event.
    expect(events).toStrictEqual([
      ['updated', node.id, { fills: redFills(2), fillStyleId: null, boundVariables: kept }],
    ])
    expect(node).toMatchObject({
      x: 0,
      strokeStyleId: 's',
      source: { editedFields: ['fills', 'fillStyleId'] },
    })
  })

  // The last column says whether the picture and the glyphs survive, in that order. Alignment
  // costs a text only its picture, and glyphs supplied in the same update are not cleared by it.
  test.each([
    ['TEXT', { fontSize: 20 }, [false, false]],
    ['TEXT', { textAlignHorizontal: 'RIGHT' }, [false, true]],
    ['TEXT', { fontSize: 20, figmaDerivedTextGlyphs: [] as never[] }, [false, true]],
    ['RECTANGLE', { fontSize: 20 }, [true, true]],
  ] as const)('a %s updated with %j keeps its picture and glyphs: %j', (type, changes, kept) => {
    const { graph, add } = graphFixture()
    const node = add(type, { textPicture: new Uint8Array(1), figmaDerivedTextGlyphs: [] })
    graph.updateNode(node.id, changes)
    expect([node.textPicture !== null, node.figmaDerivedTextGlyphs !== null]).toEqual(kept)
  })

  const stroke = (weight: number, color: Color) => ({
    color,
    weight,
    opacity: 1,
    visible: true,
    align: 'INSIDE' as const,
  })
  // The last column counts the outlines left for fill and stroke. A weight going from 1 to 12
  // drops the stroke outline alone, whereas a new color, or a width set to the 100 it already has,
  // drops nothing. A VECTOR keeps both when resized.
  test.each([
    ['FRAME', { width: 50 }, [0, 0]],
    ['FRAME', { cornerRadius: 5 }, [0, 0]],
    ['ELLIPSE', { arcData: { startingAngle: 0, endingAngle: 1, innerRadius: 0 } }, [0, 0]],
    ['FRAME', { strokes: [stroke(12, opaqueBlack)] }, [1, 0]],
    ['FRAME', { strokes: [stroke(1, RED)], width: 100, x: 5 }, [1, 1]],
    ['VECTOR', { width: 50 }, [1, 1]],
    ['VECTOR', { borderTopWeight: 2, strokes: [stroke(2, opaqueBlack)] }, [1, 0]],
  ] as const)(
    'an imported %s updated with %j keeps its fill and stroke outlines: %j',
    (type, changes, kept) => {
      const { graph, add } = graphFixture()
      const outline = [{ windingRule: 'NONZERO' as const, commandsBlob: new Uint8Array(1) }]
      const fields = {
        strokes: [stroke(1, opaqueBlack)],
        fillGeometry: outline,
        strokeGeometry: outline,
      }
      // Previews must drop stale outlines just as full updates do. Each method gets a new node,
      // since the first update may already have emptied the lists.
      for (const update of ['updateNode', 'updateNodePreview'] as const) {
        const node = add(type, { ...fields, width: 100 })
        graph[update](node.id, changes as NodeChanges)
        expect([node.fillGeometry.length, node.strokeGeometry.length]).toEqual(kept)
      }
    },
  )

  test('previews skip unchanged values and all bookkeeping', () => {
    const { graph, add, recordEvents } = graphFixture()
    const node = add('TEXT', { textStyleId: 's' })
    const events = recordEvents()
    // The node is already at 0, 0, so this neither emits an event nor raises
    // `positionPreviewVersion`; the 1 below comes from the font size alone.
    graph.updateNodePositionPreview(node.id, 0, 0)
    graph.runPreviewUpdates(() => graph.updateNode(node.id, { fontSize: 20 }))
    expect(events).toEqual([['previewUpdated', node.id, { fontSize: 20 }]])
    expect([graph.positionPreviewVersion, node.textStyleId, node.source.editedFields]).toEqual([
      1,
      's',
      [],
    ])
  })

  test('edit tracking resumes after a preserving scope, also one that throws', () => {
    const { graph, add } = graphFixture()
    const node = add('TEXT')
    const failingImport = () => {
      graph.updateNode(node.id, { x: 1 })
      throw new Error('failed')
    }
    // The error must pass through, yet the scope's depth counter still has to drop back to 0.
    // Otherwise the `y` updates below would go unrecorded too.
    expect(() => graph.preserveSourceMetadataDuring(failingImport)).toThrow('failed')
    graph.updateNode(node.id, { y: 1 })
    graph.updateNode(node.id, { y: 2 })
    // `x` was set inside the scope and stays out, and two updates of `y` list it once.
    expect(node.source.editedFields).toEqual(['y'])
  })
})
