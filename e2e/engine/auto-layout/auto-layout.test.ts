/*
 * Compares the engine's auto layout with the browser's CSS layout on random trees. Seeded
 * generators fill a graph with flex or grid frames, and the graph is then laid out twice over:
 * translated into nested HTML elements that the browser measures, and sent as nodes to a worker of
 * the test page. Boxes are matched by node id and must agree within a small tolerance. The
 * generators and the CSS translation depend on each other: a field that gets random values needs a
 * counterpart in the CSS, and combinations on which the two layouts differ by design are not
 * generated.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { GridTrack, LayoutSizing } from '../../../engine/document/records/layout-fields'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { graphFixture } from '../../../engine/document/testing/graph-fixture'
import { type SeededRandom, seededRandom } from '../../../engine/document/testing/seeded-random'
import { type FixtureServer, serveFixture } from '../../support/serve-fixture'

/**
 * Each tree's seed is its index, so a failing tree comes out the same in the next run.
 */
const TREES_PER_TEST = 150
const TOLERANCE = 0.1

let server: FixtureServer
let page: Page

beforeAll(async () => {
  server = await serveFixture(join(import.meta.dirname, 'layout-page.ts'))
  page = await server.browser.newPage()
  await page.goto(server.url)
  // The page defines this function when its script has run; calling it sooner would fail.
  await page.waitForFunction(() => 'layOutInWorker' in window)
})
afterAll(() => server?.close())

/**
 * Shared by flex and grid frames. `AUTO` is listed twice to make it as likely as both explicit
 * directions together.
 */
function containerFields({ int, pick }: SeededRandom): Partial<SceneNode> {
  return {
    width: int(150, 500),
    height: int(150, 500),
    layoutDirection: pick(['AUTO', 'AUTO', 'LTR', 'RTL']),
    paddingTop: int(0, 12),
    paddingRight: int(0, 12),
    paddingBottom: int(0, 12),
    paddingLeft: int(0, 12),
  }
}

function leafFields({ float, int, chance, pick }: SeededRandom): Partial<SceneNode> {
  return {
    width: float(10, 90),
    height: float(10, 90),
    layoutGrow: chance(0.2) ? int(1, 3) : 0,
    layoutAlignSelf: pick(['AUTO', 'AUTO', 'AUTO', 'MIN', 'CENTER', 'MAX', 'STRETCH']),
    visible: chance(0.9),
  }
}

function addText(graph: SceneGraph, parent: SceneNode, random: SeededRandom): void {
  const { int, pick } = random
  graph.createNode('TEXT', parent.id, {
    ...leafFields(random),
    text: 'x'.repeat(int(1, 25)),
    textAutoResize: pick(['WIDTH_AND_HEIGHT', 'HEIGHT']),
  })
}

/**
 * Nesting stops at depth 2, which gives up to three levels of frames. Wrapping is limited to
 * outermost frames with a fixed main axis, and a frame may fill its parent just where the parent's
 * own length is fixed or set by its content.
 */
function addFlexFrame(graph: SceneGraph, parent: SceneNode, random: SeededRandom, depth = 0): void {
  const { int, chance, pick } = random
  // The library and the browser disagree on how much a filling frame adds to a stretched parent.
  const mayFill =
    depth > 0 && (parent.primaryAxisSizing === 'FIXED' || hugs(graph, parent, sidesOf(parent)[0]))
  const sizing = () =>
    pick(mayFill ? (['FIXED', 'HUG', 'FILL'] as const) : (['FIXED', 'HUG'] as const))
  // The order of the random calls is part of a seed's meaning: adding or moving one changes the
  // trees that follow from it.
  const [primaryAxisSizing, counterAxisSizing] = [sizing(), sizing()]
  const frame = graph.createNode('FRAME', parent.id, {
    ...containerFields(random),
    layoutMode: pick(['HORIZONTAL', 'VERTICAL']),
    primaryAxisSizing,
    counterAxisSizing,
    layoutWrap: primaryAxisSizing === 'FIXED' && depth === 0 && chance(0.4) ? 'WRAP' : 'NO_WRAP',
    primaryAxisAlign: pick(['MIN', 'CENTER', 'MAX', 'SPACE_BETWEEN']),
    counterAxisAlign: pick(['MIN', 'CENTER', 'MAX', 'STRETCH']),
    counterAxisAlignContent: pick(['AUTO', 'SPACE_BETWEEN']),
    clipsContent: chance(0.3),
    itemSpacing: int(0, 15),
    counterAxisSpacing: int(0, 15),
  })
  for (let count = int(0, 5); count > 0; count--) {
    if (depth < 2 && chance(0.3)) addFlexFrame(graph, frame, random, depth + 1)
    else if (chance(0.3)) addText(graph, frame, random)
    else
      graph.createNode('RECTANGLE', frame.id, {
        ...leafFields(random),
        minWidth: chance(0.1) ? 40 : null,
        maxHeight: chance(0.1) ? 50 : null,
      })
  }
}

/**
 * The row template may be empty, and a placed item may reach past the defined tracks: column 3
 * with a span of 2 needs four columns, while the grid may define one. Both cases test tracks that
 * are created implicitly.
 */
function addGridFrame(graph: SceneGraph, parent: SceneNode, random: SeededRandom): void {
  const { int, chance, pick } = random
  const track = (): GridTrack =>
    pick([
      { sizing: 'FR', value: int(1, 3) },
      { sizing: 'FIXED', value: int(20, 120) },
      { sizing: 'AUTO', value: 0 },
    ])
  const grid = graph.createNode('FRAME', parent.id, {
    ...containerFields(random),
    layoutMode: 'GRID',
    gridTemplateColumns: Array.from({ length: int(1, 4) }, track),
    gridTemplateRows: Array.from({ length: int(0, 3) }, track),
    gridColumnGap: int(0, 15),
    gridRowGap: int(0, 15),
  })
  for (let count = int(1, 7); count > 0; count--) {
    const position = {
      column: int(1, 3),
      columnSpan: int(1, 2),
      row: int(1, 3),
      rowSpan: int(1, 2),
    }
    graph.createNode('RECTANGLE', grid.id, {
      ...leafFields(random),
      // The library and the browser spread a fixed item's size differently over its tracks.
      ...(chance(0.3) && { gridPosition: position, layoutGrow: 1 }),
    })
  }
}

/**
 * Serves `align-self`, `align-items`, `justify-content` and `align-content` alike, so it holds the
 * values of them all.
 */
const ALIGN = {
  AUTO: 'auto',
  MIN: 'flex-start',
  CENTER: 'center',
  MAX: 'flex-end',
  STRETCH: 'stretch',
  BASELINE: 'baseline',
  SPACE_BETWEEN: 'space-between',
}

function containerCss(node: SceneNode): string {
  const common = `direction: ${node.layoutDirection === 'AUTO' ? 'inherit' : node.layoutDirection};
    padding: ${node.paddingTop}px ${node.paddingRight}px ${node.paddingBottom}px ${node.paddingLeft}px;`
  if (node.layoutMode === 'GRID') {
    const tracks = (list: GridTrack[]) =>
      list
        .map(
          ({ sizing, value }) => ({ FR: `${value}fr`, FIXED: `${value}px`, AUTO: 'auto' })[sizing],
        )
        .join(' ')
    return `${common} display: grid; gap: ${node.gridRowGap}px ${node.gridColumnGap}px;
      grid-template-columns: ${tracks(node.gridTemplateColumns)};
      grid-template-rows: ${tracks(node.gridTemplateRows) || 'none'};`
  }
  const isRow = node.layoutMode === 'HORIZONTAL'
  // CSS takes the row gap first. In a row the lines are stacked, so the spacing across comes
  // first; in a column the pair is reversed. A column with an item spacing of 8 and a counter
  // spacing of 3 gets `8px 3px`. With `SPACE_BETWEEN` the item spacing is left out, because CSS
  // would keep it as a minimum.
  const gaps = [
    node.counterAxisSpacing,
    node.primaryAxisAlign === 'SPACE_BETWEEN' ? 0 : node.itemSpacing,
  ]
  // Stretching applies to the items within a line and not to the lines, which are packed at the
  // start instead.
  const linesAlign = node.counterAxisAlign === 'STRETCH' ? 'MIN' : node.counterAxisAlign
  return `${common} display: flex; gap: ${(isRow ? gaps : gaps.reverse()).join('px ')}px;
    flex-flow: ${isRow ? 'row' : 'column'} ${node.layoutWrap === 'WRAP' ? 'wrap' : 'nowrap'};
    justify-content: ${ALIGN[node.primaryAxisAlign]}; align-items: ${ALIGN[node.counterAxisAlign]};
    align-content: ${node.counterAxisAlignContent === 'AUTO' ? ALIGN[linesAlign] : 'space-between'};`
}

type Side = 'width' | 'height'

/** The sides along the frame's main axis and across it. */
function sidesOf({ layoutMode }: SceneNode): [Side, Side] {
  return layoutMode === 'HORIZONTAL' ? ['width', 'height'] : ['height', 'width']
}

/** Whether the frame is as long as its content, not as its parent. */
function hugs(graph: SceneGraph, frame: SceneNode, side: Side): boolean {
  const parent = graph.getNode(frame.parentId!)!
  const sizing = side === sidesOf(frame)[0] ? frame.primaryAxisSizing : frame.counterAxisSizing
  // A parent that stretches its children across its axis overrides their hugging on that side.
  const isStretched = parent.counterAxisAlign === 'STRETCH' && side === sidesOf(parent)[1]
  return sizing === 'HUG' && !isStretched
}

/**
 * An item's own alignment wins; `AUTO` defers to the parent.
 */
function alignOf(node: SceneNode, parent: SceneNode): keyof typeof ALIGN {
  return node.layoutAlignSelf === 'AUTO' ? parent.counterAxisAlign : node.layoutAlignSelf
}

/**
 * Picks the rules by case: grid items first, then nested frames, then texts, and rectangles last.
 * The order matters, because a frame inside a grid would otherwise get flex rules.
 */
function itemCss(graph: SceneGraph, node: SceneNode, parent: SceneNode): string {
  if (parent.layoutMode === 'GRID') return gridItemCss(node)
  const [main, cross] = sidesOf(parent)
  // A filling item keeps its length where there is none to share.
  const keepsLength = hugs(graph, parent, main)
  if (node.layoutMode !== 'NONE') return frameCss(graph, node, main, keepsLength)
  const align = alignOf(node, parent)
  const { layoutGrow: grow, layoutAlignSelf } = node
  const common = `align-self: ${ALIGN[layoutAlignSelf]}; flex-grow: ${grow};`
  if (node.type === 'TEXT')
    return common + textCss(node, main, align === 'STRETCH', grow > 0 && !keepsLength)
  // A growing rectangle gets no length along the main axis, so it starts from zero and shares the
  // free space by its grow factor. A stretched one gets none across, since a fixed length would
  // prevent the stretching.
  return `${common} ${grow > 0 && !keepsLength ? '' : lengthCss(node, main)}
    ${align === 'STRETCH' ? '' : lengthCss(node, cross)}
    min-width: ${node.minWidth ?? 0}px; max-height: ${node.maxHeight ?? 1e6}px;`
}

function lengthCss(node: SceneNode, side: Side): string {
  return `${side}: ${node[side]}px;`
}

function gridItemCss(node: SceneNode): string {
  const { gridPosition: at, layoutGrow, layoutAlignSelf } = node
  const area = at
    ? `grid-area: ${at.row} / ${at.column} / span ${at.rowSpan} / span ${at.columnSpan};`
    : ''
  // Without a width and height the item takes the size of its grid area; otherwise both are fixed.
  const fills = layoutGrow > 0 || layoutAlignSelf === 'STRETCH'
  return fills ? area : area + lengthCss(node, 'width') + lengthCss(node, 'height')
}

function frameCss(graph: SceneGraph, frame: SceneNode, main: Side, keepsLength: boolean): string {
  const [ownMain, ownCross] = sidesOf(frame)
  // Hidden children get no element in the HTML, so they must not influence the parent's size here
  // either.
  const content = graph.getChildren(frame.id).filter(({ visible }) => visible)
  // True when the children are rectangles that all stretch across the frame. They have no cross
  // length in the CSS, so a hugging frame would shrink to its padding; `sideCss` gives it its
  // stored length instead.
  const onlyFollows =
    content.length > 0 &&
    content.every((child) => child.type === 'RECTANGLE' && alignOf(child, frame) === 'STRETCH')
  // Translates one side's sizing. Filling means `align-self: stretch` across the parent, and an
  // equal share of the free length along it, or the frame's own length as a basis where the parent
  // hugs. A hugging side that the parent stretches gets no rule, which leaves it to `align-items`.
  function sideCss(side: Side, sizing: LayoutSizing): string {
    if (sizing === 'FIXED') return lengthCss(frame, side)
    if (sizing === 'FILL' && side !== main) return 'align-self: stretch;'
    if (sizing === 'FILL')
      return keepsLength ? `flex: 1 1 auto; ${lengthCss(frame, side)}` : 'flex: 1 1 0px;'
    if (!hugs(graph, frame, side)) return ''
    return onlyFollows && side === ownCross ? lengthCss(frame, side) : `${side}: max-content;`
  }
  return sideCss(ownMain, frame.primaryAxisSizing) + sideCss(ownCross, frame.counterAxisSizing)
}

function textCss(node: SceneNode, main: Side, stretches: boolean, sharesLength: boolean): string {
  const { layoutGrow, layoutAlignSelf, textAutoResize, width } = node
  const shrink = layoutGrow > 0 ? 'flex-shrink: 1;' : ''
  // Stretching works across the parent's axis, so it affects the width just when the main side is
  // the height.
  const stretchesWidth = stretches && main === 'height'
  if (textAutoResize === 'HEIGHT') {
    // Containment keeps the characters from widening the parent: the text reports its stored width
    // as its intrinsic size, yet still wraps at the width it is stretched to.
    if (stretchesWidth)
      return `${shrink} contain: inline-size; contain-intrinsic-inline-size: ${width}px;`
    return shrink + (sharesLength && main === 'width' ? 'flex-basis: 0;' : `width: ${width}px;`)
  }
  if (layoutGrow > 0 || layoutAlignSelf === 'STRETCH') return shrink
  // Text that sizes itself stays on one line. When stretched, it may become wider than that line
  // but not narrower.
  return `white-space: nowrap; ${stretchesWidth ? 'min-width: max-content;' : ''}`
}

function childrenAsHtml(graph: SceneGraph, parent: SceneNode): string {
  const boxes = graph.getChildren(parent.id).map((node) => {
    // Hidden nodes yield no element, so they are also missing from the boxes that get compared.
    if (!node.visible) return ''
    // Resets the browser's automatic minimum sizes and shrinking, which the rules for single items
    // then switch on where needed. Outermost frames are positioned absolutely, so the many trees
    // in the document do not push each other around.
    const style = `box-sizing: border-box; flex-shrink: 0; min-width: 0; min-height: 0;
      ${parent.layoutMode === 'NONE' ? 'position: absolute; left: 0; top: 0; width: max-content;' : ''}
      ${node.layoutMode === 'NONE' ? '' : containerCss(node)} ${itemCss(graph, node, parent)}`
    // Each letter becomes a box of 10 × 10 pixels that can wrap, so 25 letters make a line of 250
    // pixels and no font metrics are involved.
    const characters = node.text.replaceAll('x', '<i></i>')
    return `<div id="${node.id}" style="${style}">${childrenAsHtml(graph, node)}${characters}</div>`
  })
  return boxes.join('')
}

/** Each element's box in its parent's coordinates. */
function layOutAsCss(html: string) {
  return page.evaluate((html) => {
    document.body.style.margin = '0'
    document.body.innerHTML = `<style>
      body { font-size: 0; line-height: 0 }
      i { display: inline-block; width: 10px; height: 10px; vertical-align: top }
    </style>${html}`
    return [...document.body.querySelectorAll('div')].map((element) => {
      const { x, y, width, height } = element.getBoundingClientRect()
      // Browser rectangles are relative to the viewport, so the parent's origin is subtracted. For
      // outermost frames the parent is the body, whose margin was set to 0.
      const origin = element.parentElement!.getBoundingClientRect()
      return { id: element.id, x: x - origin.x, y: y - origin.y, width, height }
    })
  }, html)
}

test.each([
  ['flex', addFlexFrame],
  ['grid', addGridFrame],
])('random %s frames, laid out in a worker, agree with CSS', async (_, addFrame) => {
  const { graph, page: canvas } = graphFixture()
  // All trees go into one graph, so the browser and the worker each need a single call.
  for (let seed = 0; seed < TREES_PER_TEST; seed++) addFrame(graph, canvas, seededRandom(seed))
  const expected = await layOutAsCss(childrenAsHtml(graph, canvas))
  // The nodes travel as JSON, which Playwright transfers many times faster than objects.
  const json = await page.evaluate(
    async (json) => JSON.stringify(await layOutInWorker(JSON.parse(json))),
    JSON.stringify([...graph.getAllNodes()]),
  )
  const [nodes, nodesAfterSecondPass]: SceneNode[][] = JSON.parse(json)
  const laidOut = new Map(nodes!.map((node) => [node.id, node]))

  // The negated comparison also reports NaN, which a plain `> TOLERANCE` would let through.
  const mismatches = expected.flatMap(({ id, ...css }) =>
    (['x', 'y', 'width', 'height'] as const)
      .filter((field) => !(Math.abs(laidOut.get(id)![field] - css[field]) <= TOLERANCE))
      .map((field) => `${field} of ${id} is ${laidOut.get(id)![field]}, in CSS ${css[field]}`),
  )
  // Guards against an empty comparison: 150 trees must give more than 450 boxes.
  expect(expected.length).toBeGreaterThan(TREES_PER_TEST * 3)
  expect(mismatches).toEqual([])
  // Laying out a finished layout again must change nothing, so this comparison has no tolerance.
  expect(nodesAfterSecondPass).toEqual(nodes)
})
