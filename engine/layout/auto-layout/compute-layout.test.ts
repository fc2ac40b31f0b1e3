/*
 * Checks auto layout by building small node trees, laying them out and comparing the boxes. Most
 * cases are table rows: a tree literal goes through build and layOut, which give the boxes back as
 * text, parents before children, with positions relative to the parent. Tests that change a node
 * and lay out again work on the graph itself. The text measurer is shared state, so a test that
 * installs one has it cleared when it ends. The last group covers imported nodes, whose stored
 * derived sizes compete with computed ones.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createNodeSource } from '../../document/records/node-source'
import type { NodeStroke } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { geometryPath, graphFixture, RED } from '../../document/testing/graph-fixture'
import { estimateTextSize } from '../estimate-text-size'
import { setTextMeasurer, type TextMeasurer } from '../text-measurer'
import { computeAllLayouts, computeLayout } from './compute-layout'
import { layoutMemory } from './layout-library'

type Fields = Partial<SceneNode>
type Tree = Fields & { children?: Tree[] }

const ROW = { layoutMode: 'HORIZONTAL' } as const
const COLUMN = { layoutMode: 'VERTICAL' } as const
const HUG = { primaryAxisSizing: 'HUG', counterAxisSizing: 'HUG' } as const
/**
 * The four sides differ, so swapped sides would show in a box: together they add 6 to a width and
 * 4 to a height.
 */
const PADDING = { paddingTop: 1, paddingRight: 2, paddingBottom: 3, paddingLeft: 4 }
/**
 * In a frame 100 wide, the columns are 30 and the remaining 70, so the second one starts at x =
 * 30.
 */
const GRID: Fields = {
  layoutMode: 'GRID',
  gridTemplateColumns: [
    { sizing: 'FIXED', value: 30 },
    { sizing: 'FR', value: 1 },
  ],
}
const size = (width: number, height: number) => ({ width, height })
const imported = (): Fields => ({ source: { ...createNodeSource(), format: 'fig' } })
/**
 * Eight characters: with the monospace measurer that is 80 × 10 on one line, 40 × 20 at a width of
 * 40 and 30 × 30 at a width of 30.
 */
const text = (textAutoResize: SceneNode['textAutoResize'], fields: Fields = {}): Fields => ({
  type: 'TEXT',
  text: 'abcdefgh',
  textAutoResize,
  ...fields,
})

const stroke = (weight: number, visible = true): NodeStroke => ({
  color: RED,
  weight,
  visible,
  opacity: 1,
  align: 'INSIDE',
})

/** Nodes are frames of 100 × 100 unless they say otherwise. */
function build(tree: Tree) {
  const fixture = graphFixture()
  const nodes: SceneNode[] = []
  function add({ children = [], ...fields }: Tree, parent?: SceneNode): void {
    const node = fixture.add(fields.type ?? 'FRAME', fields, parent)
    // Added before its children, so nodes is in depth-first order: the root is 0, its first child
    // 1, and that child's own children come before the next sibling. The tests rely on these
    // indexes.
    nodes.push(node)
    for (const child of children) add(child, node)
  }
  add(tree)
  return { ...fixture, nodes, root: nodes[0]! }
}

/** Every node's box after the layout, as "x y width height", parents first. */
function layOut(tree: Tree): string[] {
  const { graph, nodes } = build(tree)
  computeAllLayouts(graph)
  // toFixed rounds thirds and float errors to two decimals, and Number removes trailing zeros:
  // 33.3333 is "33.33" and 100 is "100".
  return nodes.map(({ x, y, width, height }) =>
    [x, y, width, height].map((value) => Number(value.toFixed(2))).join(' '),
  )
}

/**
 * Has to be called while a test runs, because onTestFinished ties the reset to the current test.
 * Without the reset, a later test that expects no measurer would use this one.
 */
function installMeasurer(measurer: TextMeasurer): void {
  setTextMeasurer(measurer)
  onTestFinished(() => setTextMeasurer(null))
}

/** Characters are 10 × 10. */
const monospace: TextMeasurer = ({ text }, maxWidth = Infinity) => ({
  width: Math.min(text.length * 10, maxWidth),
  height: Math.max(1, Math.ceil((text.length * 10) / maxWidth)) * 10,
})

// In the grid cases, rows without a template are as high as their tallest cell: 20 + 5 + 10 = 35
// for three children in two columns. Size limits depend on the place: a flex frame applies its
// own, while a grid at the root ignores its maximum of 60 and a grid within a flex row is held to
// 20.
describe('flex and grid frames', () => {
  // The boxes follow from sums. Beside hidden and absolute children, the others take 10 + 5 + 20 =
  // 35. Filling frames get 100 / 3 = 33.33, and content 80 wide at their end starts at 33.33 - 80
  // = -46.67. With borders, the inner column is 20 + 4 + 5 + 2 = 31 wide and 10 + 1 + 5 + 3 = 19
  // high; the outer row adds a sibling of 5 and its visible border of 3 on both sides, which makes
  // 42 × 25. Neither the hidden stroke nor one without strokesIncludedInLayout counts.
  test.each<[string, Tree, string[]]>([
    ['an empty hugging frame is its padding', { ...ROW, ...HUG, ...PADDING }, ['0 0 6 4']],
    [
      'hidden and absolute children take no space, and an absolute frame lays out its own',
      {
        ...ROW,
        ...HUG,
        itemSpacing: 5,
        children: [
          { x: 7, visible: false },
          size(10, 10),
          { ...ROW, ...PADDING, x: 9, layoutPositioning: 'ABSOLUTE', children: [size(5, 5)] },
          size(20, 20),
        ],
      },
      ['0 0 35 20', '7 0 100 100', '0 0 10 10', '9 0 100 100', '4 1 5 5', '15 0 20 20'],
    ],
    [
      'fixed children overflow, and space between ignores the spacing',
      { ...ROW, primaryAxisAlign: 'SPACE_BETWEEN', itemSpacing: 9, children: [{}, {}] },
      ['0 0 100 100', '0 0 100 100', '100 0 100 100'],
    ],
    [
      'filling frames get equal fractions, whatever their content',
      {
        ...ROW,
        children: [80, 80, 1].map((width) => ({
          ...ROW,
          primaryAxisSizing: 'FILL',
          primaryAxisAlign: 'MAX',
          children: width > 1 ? [size(width, 1)] : [],
        })),
      },
      [
        '0 0 100 100',
        '0 0 33.33 100',
        '-46.67 0 80 1',
        '33.33 0 33.33 100',
        '-46.67 0 80 1',
        '66.67 0 33.33 100',
      ],
    ],
    [
      'children that fill a hugging frame keep their lengths',
      {
        ...ROW,
        ...HUG,
        children: [
          { ...size(150, 10), layoutGrow: 1 },
          { ...ROW, ...size(30, 10), primaryAxisSizing: 'FILL', children: [size(5, 5)] },
        ],
      },
      ['0 0 180 10', '0 0 150 10', '150 0 30 10', '0 0 5 5'],
    ],
    [
      'a frame that hugs only stretched children keeps its cross-axis length',
      { ...COLUMN, ...HUG, counterAxisAlign: 'STRETCH', children: [size(5, 5), size(9, 5)] },
      ['0 0 100 10', '0 0 100 5', '0 5 100 5'],
    ],
    [
      'a hugging row is as high as the least height of a stretched shape, and no lower than before',
      {
        ...ROW,
        ...HUG,
        children: [120, 40].map((minHeight) => ({
          ...ROW,
          ...HUG,
          counterAxisAlign: 'STRETCH',
          children: [{ ...size(5, 5), minHeight }],
        })),
      },
      ['0 0 10 120', '0 0 5 120', '0 0 5 120', '5 0 5 100', '0 0 5 100'],
    ],
    [
      'borders that take space count as padding',
      {
        ...ROW,
        ...HUG,
        strokes: [stroke(3), stroke(9, false)],
        strokesIncludedInLayout: true,
        children: [
          {
            ...COLUMN,
            ...HUG,
            ...PADDING,
            strokes: [stroke(3)],
            strokesIncludedInLayout: true,
            independentStrokeWeights: true,
            borderTopWeight: 10,
            borderLeftWeight: 20,
            children: [size(5, 5)],
          },
          { ...COLUMN, ...HUG, strokes: [stroke(3)], children: [size(5, 5)] },
        ],
      },
      ['0 0 42 25', '3 3 31 19', '24 11 5 5', '34 3 5 5', '0 0 5 5'],
    ],
    [
      "a frame's own size limits apply",
      { ...ROW, maxWidth: 60, minHeight: 120, primaryAxisAlign: 'MAX', children: [size(9, 9)] },
      ['0 0 60 120', '51 0 9 9'],
    ],
    [
      'only the parent of a grid applies its size limits',
      {
        ...GRID,
        maxWidth: 60,
        minHeight: 120,
        children: [{ ...ROW, ...size(90, 90), children: [{ ...GRID, maxWidth: 20 }] }],
      },
      ['0 0 100 100', '0 0 30 90', '0 0 20 100'],
    ],
    [
      'a row of a grid makes room for the minimum height of a grid in it',
      {
        ...GRID,
        height: 50,
        gridTemplateColumns: [],
        gridTemplateRows: [{ sizing: 'FR', value: 1 }],
        children: [{ ...GRID, height: 50, minHeight: 80 }, size(9, 9)],
      },
      ['0 0 100 50', '0 0 100 80', '0 80 9 9'],
    ],
    [
      'nested frames inherit the direction',
      { layoutDirection: 'RTL', children: [{ ...ROW, children: [size(10, 10)] }] },
      ['0 0 100 100', '0 0 100 100', '90 0 10 10'],
    ],
    [
      'a grid without rows and height takes the height of its content',
      { ...GRID, height: 0, gridRowGap: 5, children: [size(9, 10), size(9, 20), size(9, 10)] },
      ['0 0 100 35', '0 0 9 10', '30 0 9 20', '0 25 9 10'],
    ],
    [
      'a frame in a grid lays its content out in the size of the cell',
      {
        ...GRID,
        children: [
          {
            ...ROW,
            primaryAxisSizing: 'FILL',
            counterAxisSizing: 'HUG',
            primaryAxisAlign: 'MAX',
            layoutAlignSelf: 'STRETCH',
            gridPosition: { column: 2, columnSpan: 1, row: 1, rowSpan: 1 },
            children: [size(10, 10)],
          },
        ],
      },
      ['0 0 100 100', '30 0 70 100', '60 0 10 10'],
    ],
  ])('%s', (_, tree, boxes) => expect(layOut(tree)).toEqual(boxes))

  test.each<[Fields, number[]]>([
    [{ counterAxisAlign: 'MIN' }, [0, 15]],
    [{ counterAxisAlign: 'CENTER' }, [37.5, 52.5]],
    [{ counterAxisAlign: 'MAX' }, [75, 90]],
    [{ counterAxisAlign: 'CENTER', height: 15 }, [-5, 10]],
    [{ counterAxisAlign: 'MAX', height: 15 }, [-10, 5]],
    [{ counterAxisAlign: 'MAX', counterAxisAlignContent: 'SPACE_BETWEEN' }, [0, 90]],
  ])('with %j, wrapped lines start at %j', (fields, tops) => {
    const children = [size(60, 10), size(60, 10)]
    // The case's fields come last so that they can override the default height of 100.
    const boxes = layOut({ ...ROW, layoutWrap: 'WRAP', counterAxisSpacing: 5, children, ...fields })
    expect(boxes.slice(1)).toEqual(tops.map((y) => `0 ${y} 60 10`))
  })

  test('a second layout writes nothing, and 32-bit results never replace exact sizes', () => {
    // Neither number fits a 32-bit float: 70,000.1 would come back as about 70,000.1016. Writing
    // such a result back would change the size of the leaf.
    const item = { ...COLUMN, ...HUG, children: [size(60.1, 70_000.1)] }
    const { graph, nodes, recordEvents } = build({
      ...ROW,
      children: [item, { ...GRID, children: [size(9.1, 9.1)] }],
    })
    computeAllLayouts(graph)
    // Recording starts after the first layout, which does move the grid, so an empty list shows
    // that the second found nothing to change.
    const events = recordEvents()
    computeAllLayouts(graph)
    expect(events).toEqual([])
    expect(nodes[2]).toMatchObject(size(60.1, 70_000.1))
  })

  test("a vector's outline scales with its box, even from a width of 0, and a flat one stays flat", () => {
    const vertices = [
      { x: 0, y: 0 },
      { x: 40, y: 10 },
    ]
    const vectorNetwork = { vertices, segments: [], regions: [] }
    const vector: Tree = { type: 'VECTOR', ...size(40, 10), vectorNetwork, layoutGrow: 1 }
    const straightPath: Tree = { type: 'VECTOR', ...size(20, 0), vectorNetwork }
    const { graph, root, nodes } = build({ ...ROW, children: [vector, straightPath] })
    // The vector gets what the straight path leaves of the row: 80, then 0, then 120. At a width
    // of 0 the points can't simply be scaled by the ratio of the widths, yet the last step has to
    // bring the outline back.
    for (const width of [100, 20, 140]) {
      graph.updateNode(root.id, { width })
      computeAllLayouts(graph)
    }
    expect(nodes[1]).toMatchObject(size(120, 10))
    // The vertex at the right edge goes with the box from x = 40 to 120, and y stays because the
    // height does. closeTo allows for rounding in the scaling.
    expect(nodes[1]!.vectorNetwork!.vertices[1]).toEqual({ x: expect.closeTo(120), y: 10 })
    expect(nodes[2]).toMatchObject({ x: 120, ...size(20, 0) })
  })

  // Rotating a path leaves rounding errors in its box.
  test.each([0, 1e-7])(
    "the stored stroke of a path %d high isn't stretched across it",
    (height) => {
      const strokeGeometry = [geometryPath(['moveTo', 0, -1], ['lineTo', 20, 1])]
      const vectorNetwork = { vertices: [{ x: 0, y: 0 }], segments: [], regions: [] }
      const path: Tree = { type: 'VECTOR', ...size(20, height), vectorNetwork, strokeGeometry }
      const { graph, root, nodes } = build({ ...ROW, itemSpacing: 5, children: [size(5, 5), path] })
      computeAllLayouts(graph)
      // The first layout only moves the path, to 5 + 5 = 10, so its stored stroke has to survive.
      expect(nodes[2]).toMatchObject({ x: 10, strokeGeometry })
      // Stretching asks for a new height. From 0 there is no factor to scale by, and from 1e-7 to
      // the row's 100 it would be a billion, so the stored stroke is expected to be emptied
      // instead of scaled.
      graph.updateNode(root.id, { counterAxisAlign: 'STRETCH' })
      computeAllLayouts(graph)
      expect(nodes[2]!.strokeGeometry).toEqual([])
    },
  )

  test('computeLayout leaves a frame without auto layout alone, and marks its own writes', () => {
    const { graph, root, nodes } = build({ children: [{ ...ROW, children: [{ x: 5 }] }] })
    const marks: boolean[] = []
    graph.onNodeEvents({ updated: () => marks.push(graph.isApplyingLayout) })
    // The root has no layout mode and the next id doesn't exist: neither call may write or throw.
    // The row inside the root isn't laid out either, as its child would then move from 5 to 0.
    computeLayout(graph, root.id)
    computeLayout(graph, 'missing')
    expect(marks).toEqual([])
    computeLayout(graph, nodes[1]!.id)
    // One update, the child's move from x = 5 to 0, made while the graph's flag was set.
    expect(marks).toEqual([true])
  })

  test('malformed values neither throw nor reach other nodes', () => {
    // Positions count from 1, as the grid cases above show, so column and row are out of range,
    // the row is a fraction besides, the column span is empty and the row span is huge.
    const gridPosition = { column: 0, columnSpan: 0, row: -1.5, rowSpan: 1e9 }
    const { graph, nodes } = build({
      ...ROW,
      children: [{ width: Number.NaN }, { ...GRID, children: [{ gridPosition }] }],
    })
    computeAllLayouts(graph)
    expect(nodes.slice(2).flatMap(({ x, y, width }) => [x, y, width])).not.toContain(Number.NaN)
  })
})

describe('text', () => {
  // The expected height is the number of lines times 10, for the final width: stretched by its
  // sibling from 20 to 80, the text needs one line, not the four it has at 20. A text of automatic
  // width wraps when it fills the column itself or reaches its maximum width, but not when the
  // column merely stretches its children.
  test.each<[string, Tree, string]>([
    ['hugs', { ...ROW, ...HUG, children: [text('WIDTH_AND_HEIGHT')] }, '0 0 80 10'],
    [
      'stays on one line',
      { ...COLUMN, width: 40, children: [text('WIDTH_AND_HEIGHT')] },
      '0 0 80 10',
    ],
    [
      'stays on one line in a column that stretches it',
      { ...COLUMN, width: 40, counterAxisAlign: 'STRETCH', children: [text('WIDTH_AND_HEIGHT')] },
      '0 0 80 10',
    ],
    [
      'wraps where it fills the column itself',
      {
        ...COLUMN,
        width: 40,
        children: [text('WIDTH_AND_HEIGHT', { layoutAlignSelf: 'STRETCH' })],
      },
      '0 0 40 20',
    ],
    [
      'gets the height for the width to which a sibling stretches it',
      {
        ...COLUMN,
        ...HUG,
        counterAxisAlign: 'STRETCH',
        children: [text('HEIGHT', { width: 20 }), { ...ROW, width: 80 }],
      },
      '0 0 80 10',
    ],
    ['wraps at its width', { ...ROW, children: [text('HEIGHT', { width: 30 })] }, '0 0 30 30'],
    [
      'wraps at the width of a column that stretches it',
      { ...COLUMN, width: 40, counterAxisAlign: 'STRETCH', children: [text('HEIGHT')] },
      '0 0 40 20',
    ],
    [
      'wraps at the width it grows to',
      { ...ROW, width: 40, children: [text('HEIGHT', { width: 10, layoutGrow: 1 })] },
      '0 0 40 20',
    ],
    [
      'keeps its width when it fills a hugging row',
      { ...ROW, ...HUG, children: [text('HEIGHT', { width: 40, layoutGrow: 1 }), size(9, 9)] },
      '0 0 40 20',
    ],
    [
      'and a frame that share a stretched row keep their widths',
      {
        ...COLUMN,
        ...HUG,
        counterAxisAlign: 'STRETCH',
        children: [
          {
            ...ROW,
            ...HUG,
            children: [
              text('HEIGHT', { width: 60, layoutGrow: 1 }),
              { ...ROW, ...size(20, 5), layoutGrow: 1 },
            ],
          },
          size(9, 9),
        ],
      },
      '0 0 80 20',
    ],
    [
      'keeps a truncated box',
      { ...ROW, ...HUG, counterAxisAlign: 'STRETCH', children: [text('TRUNCATE')] },
      '0 0 100 100',
    ],
    [
      'wraps at its maximum width',
      { ...COLUMN, children: [text('WIDTH_AND_HEIGHT', { maxWidth: 40 })] },
      '0 0 40 20',
    ],
  ])('%s', (_, tree, box) => {
    installMeasurer(monospace)
    // Index 1 is the root's first child: the text, or in the case of the shared row the row around
    // it, 60 + 20 = 80 wide.
    expect(layOut(tree)[1]).toBe(box)
  })

  // The row goes from 300 to 40, so neither the width stored by the first pass nor a derived size
  // of 100 × 100 may keep the text wide. Alone it fills 40; beside a frame that grows as well it
  // gets half, 20.
  test.each<[string, Tree[], number]>([
    ['alone', [text('HEIGHT', { layoutGrow: 1 })], 40],
    ['of automatic width', [text('WIDTH_AND_HEIGHT', { layoutGrow: 1 })], 40],
    ['beside a filling frame', [text('HEIGHT', { layoutGrow: 1 }), { ...ROW, layoutGrow: 1 }], 20],
    [
      'from a file',
      [text('HEIGHT', { ...imported(), layoutGrow: 1, figmaDerivedLayout: size(100, 100) })],
      40,
    ],
  ])('a filling text %s shrinks with its row and wraps', (_, children, width) => {
    installMeasurer(monospace)
    const { graph, root, nodes } = build({ ...ROW, children })
    for (const rowWidth of [300, 40]) {
      graph.updateNode(root.id, { width: rowWidth })
      computeAllLayouts(graph)
    }
    // Eight characters of 10 × 10 cover 800, and the lines are full, so the height is 800 / width:
    // 20 at a width of 40, and 40 at 20.
    expect(nodes[1]).toMatchObject(size(width, 800 / width))
  })

  // Depends on earlier tests having cleared their measurers. The text of 5 × 6 must keep its size,
  // since an estimate would be worse than a size that was once stored.
  test('without a measurer, only a text that was never sized is estimated', () => {
    const { graph, nodes } = build({
      ...ROW,
      children: [text('WIDTH_AND_HEIGHT'), text('WIDTH_AND_HEIGHT', size(5, 6))],
    })
    computeAllLayouts(graph)
    expect(nodes.slice(1)).toMatchObject([estimateTextSize(nodes[1]!), size(5, 6)])
  })

  test('a text is measured once for each width', () => {
    const measurer = vi.fn(monospace)
    installMeasurer(measurer)
    // Two hugging frames around the text both need its size. The width asked for stays the same,
    // so a second call would mean that the first result wasn't reused.
    layOut({ ...COLUMN, ...HUG, children: [{ ...ROW, ...HUG, children: [text('HEIGHT')] }] })
    expect(measurer).toHaveBeenCalledOnce()
  })

  test("a thousand passes leave the library's memory flat, also when the measurer throws", () => {
    // The five descriptions are used twice, in the column and in the grid, and build makes
    // separate nodes of them, so ten texts are laid out.
    const texts = Array.from({ length: 5 }, () => text('HEIGHT'))
    const { graph, root } = build({ ...COLUMN, children: [...texts, { ...GRID, children: texts }] })
    function runPasses(count: number): void {
      // Counts by two because a round holds two layouts, one that succeeds and one that throws.
      for (let pass = 0; pass < count; pass += 2) {
        installMeasurer(monospace)
        computeLayout(graph, root.id)
        // An error here breaks off a layout halfway, so what it took from the library's memory has
        // to be given back on that path too. The next round installs a working measurer again.
        setTextMeasurer(() => {
          throw new Error('no fonts')
        })
        expect(() => computeLayout(graph, root.id)).toThrow('no fonts')
      }
    }
    // A warm-up, so that the memory the first layouts need isn't taken for growth in the long run
    // that follows.
    runPasses(10)
    const { byteLength } = layoutMemory.buffer
    runPasses(1000)
    expect(layoutMemory.buffer.byteLength).toBe(byteLength)
  })
})

describe('imported geometry', () => {
  const derived = (figmaDerivedLayout: SceneNode['figmaDerivedLayout']) => ({ figmaDerivedLayout })

  // A derived width of 7 sets the box of a plain frame, yet the next node starts at 100, after the
  // frame's own width; a derived hug size of 30 does move the sibling to 30. Derived lengths
  // replace the computed shares of growing nodes where they fill the row, as 30 + 70 and 40 + 60
  // do here.
  test.each<[string, Tree, string[]]>([
    [
      'derived values win, except for the position of an instance',
      {
        ...ROW,
        children: [derived({ x: 3, width: 7 }), { type: 'INSTANCE', ...derived({ x: 3 }) }],
      },
      ['0 0 100 100', '3 0 7 100', '100 0 100 100'],
    ],
    [
      'a frame in an imported frame keeps its box, a rotated node its position',
      {
        ...ROW,
        ...imported(),
        counterAxisAlign: 'STRETCH',
        children: [
          { ...imported(), x: 5, height: 9 },
          { ...imported(), type: 'STAR', x: 6, height: 9, rotation: 30 },
        ],
      },
      ['0 0 100 100', '5 0 100 9', '6 0 100 100'],
    ],
    [
      'the content of an imported instance stays',
      { ...ROW, children: [{ ...ROW, ...imported(), type: 'INSTANCE', children: [{ x: 5 }] }] },
      ['0 0 100 100', '0 0 100 100', '5 0 100 100'],
    ],
    [
      'a derived hug size takes the place of the content, which is still laid out',
      {
        ...ROW,
        children: [{ ...ROW, ...HUG, ...derived(size(30, 9)), children: [{ x: 5 }] }, {}],
      },
      ['0 0 100 100', '0 0 30 9', '0 0 100 100', '30 0 100 100'],
    ],
    [
      'derived lengths that fill the parent replace equal shares',
      {
        ...ROW,
        children: [30, 70].map((width) => ({ ...ROW, layoutGrow: 1, ...derived({ width }) })),
      },
      ['0 0 100 100', '0 0 30 100', '30 0 70 100'],
    ],
    [
      'a growing text keeps a derived width that fills the parent',
      {
        ...ROW,
        children: [text('HEIGHT', { layoutGrow: 1, ...derived({ width: 40 }) }), size(60, 1)],
      },
      ['0 0 100 100', '0 0 40 20', '40 0 60 1'],
    ],
    [
      'a stretched frame follows a parent that has its derived cross length',
      {
        ...ROW,
        ...derived({ height: 100 }),
        children: [{ ...ROW, height: 5, layoutAlignSelf: 'STRETCH' }],
      },
      ['0 0 100 100', '0 0 100 100'],
    ],
    [
      'an imported frame that hugs a stretched child keeps its cross length',
      {
        ...ROW,
        ...HUG,
        ...imported(),
        children: [
          { type: 'STAR', width: 8, layoutAlignSelf: 'STRETCH', ...derived({ height: 90 }) },
        ],
      },
      ['0 0 8 100', '0 0 8 90'],
    ],
    [
      'an imported text keeps a length that differs from the derived one',
      {
        ...ROW,
        children: [text('HEIGHT', { ...imported(), height: 33, ...derived({ height: 20 }) })],
      },
      ['0 0 100 100', '0 0 100 33'],
    ],
  ])('%s', (_, tree, boxes) => {
    installMeasurer(monospace)
    expect(layOut(tree)).toEqual(boxes)
  })

  /** A hugging column around a copy of an imported text that measures 80, and two siblings. */
  function reflowedWidths(copyFields: Fields, columnFields: Fields = {}) {
    installMeasurer(monospace)
    // The column's derived width is this plus 6, the left and right padding of 4 and 2, so at the
    // start the column fits the text exactly.
    const width = copyFields.width ?? 100
    const { graph, nodes, add } = build({
      ...COLUMN,
      ...HUG,
      ...PADDING,
      ...derived({ width: width + 6 }),
      ...columnFields,
      children: [
        text('WIDTH_AND_HEIGHT', {
          ...size(width, 10),
          ...derived(size(width, 10)),
          ...copyFields,
        }),
        { layoutAlignSelf: 'STRETCH', ...derived({ width }) },
        size(50, 10),
      ],
    })
    // Added through the fixture, so the original is neither in the column nor in nodes, and its
    // width isn't among the results.
    const original = add('TEXT', text('WIDTH_AND_HEIGHT', imported()))
    graph.updateNode(nodes[1]!.id, { componentId: original.id })
    computeAllLayouts(graph)
    return nodes.map((node) => node.width)
  }

  // The copy takes the column's width and breaks into lines, instead of being as wide as its text.
  const WRAPPING = { textAutoResize: 'HEIGHT', layoutAlignSelf: 'STRETCH' } as const

  // The text measures 80. When it narrows, the stretched sibling follows and the column becomes 80
  // + 6 = 86. The cases pin the limits: on one line a surplus of 1.5 is removed and 1.4 is kept;
  // when the text wraps, 8 is removed and 9 is kept. "hgfedcba" measures 80 as well, so that case
  // differs from the other one with 88 only in its characters.
  test.each<[string, Fields, number[]]>([
    ['narrows with its frame and stretched sibling', {}, [86, 80, 80, 50]],
    ['narrows by 1.5', { width: 81.5 }, [86, 80, 80, 50]],
    ['is not narrowed by 1.4', { width: 81.4 }, [87.4, 81.4, 81.4, 50]],
    ['narrows by 8 when it wraps', { ...WRAPPING, width: 88 }, [86, 80, 80, 50]],
    ['is not narrowed by 9 when it wraps', { ...WRAPPING, width: 89 }, [95, 89, 89, 50]],
    [
      'is not narrowed when it wraps and its text differs',
      { ...WRAPPING, width: 88, text: 'hgfedcba' },
      [94, 88, 88, 50],
    ],
    ['is not narrowed when it is imported itself', imported(), [106, 100, 100, 50]],
  ])('a copy of an imported text %s', (_, fields, widths) => {
    // closeTo, because a sum such as 81.4 + 6 needn't be exact in floating point.
    expect(reflowedWidths(fields)).toEqual(widths.map((width) => expect.closeTo(width)))
  })

  test('a frame that was wider than its content keeps its width when the text narrows', () => {
    // The content needs 100 + 6 = 106, less than 120, so the column's width didn't come from the
    // text. It stays, and so does the stretched sibling's 100; only the text goes to 80.
    expect(reflowedWidths({}, derived({ width: 120 }))).toEqual([120, 80, 100, 50])
  })
})
