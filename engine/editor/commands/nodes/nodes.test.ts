/*
 * Drives the node commands through the editor and checks both the nodes and the undo stack. Each
 * test builds its own editor and graph, so only the text measurer and the fake timers reach beyond
 * a test, and both are put back afterwards. Several undo tests compare the state of the whole
 * document, which also catches fields that they don't name.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { fillColorResolution } from '../../../document/color/resolve-color'
import { decomposeAbsoluteTransform } from '../../../document/geometry/node-transform'
import { closeTo, redFills } from '../../../document/testing/graph-fixture'
import { setTextMeasurer } from '../../../layout/text-measurer'
import { documentState, editorFixture } from '../../testing/editor-fixture'

describe('updates', () => {
  // The estimate for 'hello' at size 10 is 30 wide and 14 high; in a box 20 wide it takes two
  // lines, hence 28. A new line height refits only the height, and moving the text or having no
  // auto resize leaves the box at 100 × 100.
  test.each([
    ['WIDTH_AND_HEIGHT', { fontSize: 10 }, 30, 14],
    ['WIDTH_AND_HEIGHT', { lineHeight: 50 }, 100, 50],
    ['HEIGHT', { fontSize: 10, width: 20 }, 20, 28],
    ['HEIGHT', { x: 1 }, 100, 100],
    ['NONE', { fontSize: 10 }, 100, 100],
  ] as const)(
    'a %s text updated with %j becomes %i × %i',
    (textAutoResize, changes, width, height) => {
      const { editor, add } = editorFixture()
      const node = add('TEXT', { text: 'hello', fontFamily: 'Not loaded', textAutoResize })
      editor.updateNode(node.id, changes)
      expect(node).toMatchObject({ width, height })
    },
  )

  test('an installed measurer wins over the estimate', () => {
    const { editor, add } = editorFixture()
    setTextMeasurer((node) => ({ width: node.text.length, height: 7 }))
    // The measurer is shared by all editors, so leaving it installed would change the sizes in
    // later tests.
    onTestFinished(() => setTextMeasurer(null))
    const node = add('TEXT', { textAutoResize: 'WIDTH_AND_HEIGHT' })
    editor.updateNode(node.id, { text: 'abc' })
    expect(node).toMatchObject({ width: 3, height: 7 })
  })

  // Removing the second paint also removes what its binding refers to. `textStyleId` is covered
  // only by the comparison of the whole state after the undo.
  test('undo brings back the style links, bindings and glyphs that an update dropped', () => {
    const { editor, graph, add } = editorFixture()
    const node = add('TEXT', {
      fills: redFills(2),
      fillStyleId: 's',
      textStyleId: 't',
      boundVariables: { 'fills/1/color': 'v' },
      figmaDerivedTextGlyphs: [],
    })
    const before = documentState(graph)
    editor.updateNodeWithUndo(node.id, { fills: redFills(1), fontSize: 30 })
    expect([node.fillStyleId, node.boundVariables, node.figmaDerivedTextGlyphs]).toEqual([
      null,
      {},
      null,
    ])
    editor.undoAction()
    expect(documentState(graph)).toEqual(before)
  })

  test('a recolored paint loses its OKLCH color, until an undo', () => {
    const { editor, graph, add } = editorFixture()
    const okhcl = (kind: string, index: number) => ({
      pluginId: 'tessaline',
      key: 'okhcl',
      value: JSON.stringify({ version: 1, kind, index, color: { l: 1, c: 0, h: 0 } }),
    })
    const [first, second] = redFills(2)
    const node = add('STAR', {
      fills: [first!, second!],
      pluginData: [okhcl('fill', 0), okhcl('fill', 1), okhcl('stroke', 0)],
    })
    const before = documentState(graph)
    const blue = { r: 0, g: 0, b: 1, a: 1 }
    editor.updateNodeWithUndo(node.id, { fills: [first!, { ...second!, color: blue }] })
    // Only the entry of the recolored fill goes. The first fill is unchanged, and the stroke entry
    // with the same kind of index belongs to another list.
    expect(node.pluginData).toEqual([okhcl('fill', 0), okhcl('stroke', 0)])
    expect(fillColorResolution(node.fills[1]!, 1, node).color).toEqual(blue)
    editor.undoAction()
    expect(documentState(graph)).toEqual(before)
  })

  test('an opacity slider makes one entry, and no change makes none', () => {
    const { editor, add } = editorFixture()
    const node = add('TEXT')
    editor.select([node.id])
    for (const value of [1.5, NaN]) editor.setOpacity(value)
    expect(editor.undo.canUndo).toBe(false)
    for (const value of [0.5, -1]) editor.setOpacity(value, 'slider')
    // The array is evaluated from left to right, so the opacity is read before and after the undo.
    // One undo leads from 0 back to 1, which shows that both slider steps share an entry.
    expect([node.opacity, editor.undo.undo(), node.opacity]).toEqual([0, 'Set opacity', 1])
  })

  test('slider steps share one undo entry only while the selection stays the same', () => {
    const { editor, add } = editorFixture()
    const nodes = [add('TEXT'), add('TEXT')]
    for (const { id } of nodes) {
      editor.select([id])
      for (const value of [0.5, 0.4]) editor.setOpacity(value, 'slider')
    }
    editor.undoAction()
    // Steps merged across the two selections would give [1, 1], and steps not merged at all would
    // give [0.4, 0.5].
    expect(nodes.map(({ opacity }) => opacity)).toEqual([0.4, 1])
  })

  // The first step sets 0.5, which the second node already has, so that node first changes in the
  // step to 0.4. The merged entry must still take in its old value, or undo would leave it at 0.4.
  test('undo of a slider drag restores a node whose opacity the first step did not change', () => {
    const { editor, add } = editorFixture()
    const nodes = [add('TEXT'), add('TEXT', { opacity: 0.5 })]
    editor.select(nodes.map(({ id }) => id))
    for (const value of [0.5, 0.4]) editor.setOpacity(value, 'slider')
    editor.undoAction()
    expect(nodes.map(({ opacity }) => opacity)).toEqual([1, 0.5])
  })

  // Only the first resize switches the text to `HEIGHT`; the second finds it already set. The
  // merged entry has to keep that change from the first step, along with the width from the last.
  test('redo of a text resized in several steps wraps it again', () => {
    const { editor, graph, add } = editorFixture()
    const text = add('TEXT', { text: 'some words', textAutoResize: 'WIDTH_AND_HEIGHT' })
    for (const width of [60, 50])
      editor.undo.runBatch('', () => editor.updateNodeWithUndo(text.id, { width }), 'slider')
    const after = documentState(graph)
    editor.undoAction()
    editor.redoAction()
    expect([text.textAutoResize, documentState(graph)]).toEqual(['HEIGHT', after])
  })

  test("redo counts only the step's own fields as edited, which keeps a text's imported layout", () => {
    const { editor, add } = editorFixture()
    const text = add('TEXT', { text: 'some words' })
    editor.updateNodeWithUndo(text.id, { opacity: 0.5 })
    editor.undoAction()
    editor.redoAction()
    expect(text.source.editedFields).toEqual(['opacity'])
  })
})

describe('nudging', () => {
  // The end of a run depends on a timer, so the tests advance the clock themselves.
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  // The locked node stays in the selection to show that a nudge passes over it.
  function setup() {
    const { editor, add } = editorFixture()
    const [node, locked] = [add('TEXT'), add('TEXT', { locked: true })]
    editor.select([node.id, locked.id])
    return { editor, node, locked }
  }

  // Pauses of 299 ms keep the run open, so the first three nudges form one entry. The first pause
  // of 300 ms ends it and the fourth nudge gets its own, which the last pause records. One undo
  // therefore goes from 4 to 3.
  test('nudges less than 300 ms apart make one entry', () => {
    const { editor, node, locked } = setup()
    for (const pauseMs of [299, 299, 300, 300]) {
      editor.nudgeSelected(1, 0)
      vi.advanceTimersByTime(pauseMs)
    }
    expect([node.x, locked.x, editor.undo.undoStack.length]).toEqual([4, 0, 2])
    editor.undoAction()
    expect(node.x).toBe(3)
  })

  test('undo during a run undoes the run, not the edit before it', () => {
    const { editor, node } = setup()
    editor.rotateNodes([node.id], -30)
    editor.nudgeSelected(1, 0)
    editor.undoAction()
    // Lets any leftover timer fire, which must not disturb the undone state.
    vi.runAllTimers()
    expect([node.x, node.rotation, editor.undo.redoLabel]).toEqual([0, 330, 'Nudge'])
  })

  // The positions go 1, 50, 51. The second nudge must not join the first across the update, so
  // three undos lead back through 50 and 1 to 0.
  test('a later edit ends the run and stays out of its entry', () => {
    const { editor, node } = setup()
    editor.nudgeSelected(1, 0)
    editor.updateNodeWithUndo(node.id, { x: 50 })
    editor.nudgeSelected(1, 0)
    const steps = (['undo', 'undo', 'undo', 'redo'] as const).map((step) => [
      editor.undo[step](),
      node.x,
    ])
    expect(steps).toEqual([
      ['Nudge', 50],
      ['Update', 1],
      ['Nudge', 0],
      ['Nudge', 1],
    ])
  })
})

describe('aligning', () => {
  test.each([
    ['min', 0],
    ['center', 100],
    ['max', 200],
  ] as const)('one node goes to the %s of its parent', (alignment, y) => {
    // The frame's own `y` of 50 must not show up in the result, because the node's position is
    // relative to the frame.
    const { editor, add } = editorFixture()
    const node = add('TEXT', { x: 7, y: 7 }, add('FRAME', { y: 50, height: 300 }))
    editor.alignNodes([node.id], 'vertical', alignment)
    expect(node).toMatchObject({ x: 7, y })
  })

  test('several nodes align by their upright boxes, whatever is rotated or flipped', () => {
    const { editor, graph, add } = editorFixture()
    const nodes = [
      add('RECTANGLE', { x: 400, flipX: true }),
      add('RECTANGLE', { height: 50, rotation: 90 }),
      add('RECTANGLE', { width: 20, height: 20 }, add('FRAME', { rotation: 90 })),
    ]
    editor.alignNodes(
      nodes.map(({ id }) => id),
      'horizontal',
      'max',
    )
    // The boxes span 0 to 500, so the right edges meet at 500: the nodes 100 wide start at 400,
    // the one 20 wide at 480.
    expect(nodes.map(({ id }) => graph.getBoxOrigin(id))).toEqual(
      [400, 400, 480].map((x) => closeTo({ x, y: 0 })),
    )
  })

  // When distributing, the frame goes from 200 to 300 and takes its star from 220 to 320. The star
  // then needs only 280 more to reach 600; a distance measured before the frame moved would take
  // it to 700.
  test.each([
    ['aligned', [0, 0, 0, 0]],
    ['distributed', [600, 300, 0, 900]],
  ])('a node that is %s together with its container moves once', (action, expected) => {
    const { editor, graph, add } = editorFixture()
    const frame = add('FRAME', { x: 200 })
    const nodes = [add('STAR', { x: 20 }, frame), frame, add('STAR'), add('STAR', { x: 900 })]
    const ids = nodes.map(({ id }) => id)
    if (action === 'aligned') editor.alignNodes(ids, 'horizontal', 'min')
    else editor.distributeNodes(ids, 'horizontal')
    expect(ids.map((id) => graph.getBoxOrigin(id).x)).toEqual(expected)
  })

  test('distributing evens the gaps between rotated bounds, unless auto layout places a node', () => {
    const { editor, graph, add } = editorFixture()
    const middle = add('RECTANGLE', { rotation: 45 }, add('FRAME', { x: 120, flipX: true }))
    const ids = [add('RECTANGLE', { x: 900 }).id, middle.id, add('RECTANGLE').id]
    editor.distributeNodes(ids, 'horizontal')
    // The rotated square is about 141 wide, which leaves gaps of about 329 between 0 and 1000. It
    // therefore starts near 429 and its center lands at 500.
    expect(decomposeAbsoluteTransform(middle, graph)).toMatchObject(
      closeTo({ centerX: 500, centerY: 50 }),
    )
    const inFlow = add('RECTANGLE', {}, add('FRAME', { layoutMode: 'VERTICAL' }))
    // The first list fails because one node is placed by its parent's auto layout, the second
    // because only two of its three ids exist.
    expect(
      [
        [...ids, inFlow.id],
        [...ids.slice(1), 'missing'],
      ].map((list) => editor.canDistributeNodes(list)),
    ).toEqual([false, false])
  })
})

test('converting the color space rewrites the paints, assigning does not', () => {
  const { editor, graph, add } = editorFixture()
  const node = add('RECTANGLE', {
    fills: [{ ...redFills()[0]!, color: { r: 1.09, g: 0, b: 0, a: 1 } }],
  })
  editor.setDocumentColorSpace('srgb')
  expect([graph.documentColorSpace, node.fills[0]!.color.r]).toEqual(['srgb', 1.09])
  // Without this step the conversion below would return early, since the document would already be
  // in that space.
  editor.setDocumentColorSpace('display-p3')
  editor.setDocumentColorSpace('srgb', 'convert')
  expect(node.fills[0]!.color.r).toBeCloseTo(1)
})
