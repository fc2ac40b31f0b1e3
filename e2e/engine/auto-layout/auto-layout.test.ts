import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { GridTrack } from '../../../engine/document/records/layout-fields'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { graphFixture } from '../../../engine/document/testing/graph-fixture'
import { type SeededRandom, seededRandom } from '../../../engine/document/testing/seeded-random'
import { type FixtureServer, serveFixture } from '../../support/serve-fixture'

const TREES_PER_TEST = 150
const TOLERANCE = 0.1

let server: FixtureServer
let page: Page

beforeAll(async () => {
  server = await serveFixture(join(import.meta.dirname, 'layout-page.ts'))
  page = await server.browser.newPage()
  await page.goto(server.url)
  await page.waitForFunction(() => 'layOutInWorker' in window)
})
afterAll(() => server?.close())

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

function addFlexFrame(graph: SceneGraph, parent: SceneNode, random: SeededRandom, depth = 0): void {
  const { int, chance, pick } = random
  // The library and the browser disagree on how much a filling frame adds to a parent that hugs.
  const mayFill = depth > 0 && parent.primaryAxisSizing === 'FIXED'
  const sizing = () =>
    pick(mayFill ? (['FIXED', 'HUG', 'FILL'] as const) : (['FIXED', 'HUG'] as const))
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
    else
      graph.createNode('RECTANGLE', frame.id, {
        ...leafFields(random),
        minWidth: chance(0.1) ? 40 : null,
        maxHeight: chance(0.1) ? 50 : null,
      })
  }
}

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
  const gaps = [
    node.counterAxisSpacing,
    node.primaryAxisAlign === 'SPACE_BETWEEN' ? 0 : node.itemSpacing,
  ]
  const linesAlign = node.counterAxisAlign === 'STRETCH' ? 'MIN' : node.counterAxisAlign
  return `${common} display: flex; gap: ${(isRow ? gaps : gaps.reverse()).join('px ')}px;
    flex-flow: ${isRow ? 'row' : 'column'} ${node.layoutWrap === 'WRAP' ? 'wrap' : 'nowrap'};
    justify-content: ${ALIGN[node.primaryAxisAlign]}; align-items: ${ALIGN[node.counterAxisAlign]};
    align-content: ${node.counterAxisAlignContent === 'AUTO' ? ALIGN[linesAlign] : 'space-between'};`
}

function itemCss(node: SceneNode, parent: SceneNode): string {
  const fixed = (side: 'width' | 'height') => `${side}: ${node[side]}px;`
  const sidesOf = ({ layoutMode }: SceneNode) =>
    layoutMode === 'HORIZONTAL' ? (['width', 'height'] as const) : (['height', 'width'] as const)
  const [main, cross] = sidesOf(parent)
  if (parent.layoutMode === 'GRID') {
    const at = node.gridPosition
    const area = at
      ? `grid-area: ${at.row} / ${at.column} / span ${at.rowSpan} / span ${at.columnSpan};`
      : ''
    const fills = node.layoutGrow > 0 || node.layoutAlignSelf === 'STRETCH'
    return fills ? area : area + fixed(main) + fixed(cross)
  }
  if (node.layoutMode !== 'NONE') {
    const sizings = [node.primaryAxisSizing, node.counterAxisSizing]
    const rules = sidesOf(node).map((side, index) => {
      if (sizings[index] === 'FILL')
        return side === main ? 'flex: 1 1 0px;' : 'align-self: stretch;'
      return sizings[index] === 'FIXED' ? fixed(side) : ''
    })
    return rules.join('')
  }
  const align = node.layoutAlignSelf === 'AUTO' ? parent.counterAxisAlign : node.layoutAlignSelf
  return `${node.layoutGrow > 0 ? `flex-grow: ${node.layoutGrow};` : fixed(main)}
    ${align === 'STRETCH' ? '' : fixed(cross)} align-self: ${ALIGN[node.layoutAlignSelf]};
    min-width: ${node.minWidth ?? 0}px; max-height: ${node.maxHeight ?? 1e6}px;`
}

function childrenAsHtml(graph: SceneGraph, parent: SceneNode): string {
  const boxes = graph.getChildren(parent.id).map((node) => {
    if (!node.visible) return ''
    const style = `box-sizing: border-box; flex-shrink: 0; min-width: 0; min-height: 0;
      ${parent.layoutMode === 'NONE' ? 'position: absolute; left: 0; top: 0; width: max-content;' : ''}
      ${node.layoutMode === 'NONE' ? '' : containerCss(node)} ${itemCss(node, parent)}`
    return `<div id="${node.id}" style="${style}">${childrenAsHtml(graph, node)}</div>`
  })
  return boxes.join('')
}

/** Each element's box in its parent's coordinates. */
function layOutAsCss(html: string) {
  return page.evaluate((html) => {
    document.body.style.margin = '0'
    document.body.innerHTML = html
    return [...document.body.querySelectorAll('div')].map((element) => {
      const { x, y, width, height } = element.getBoundingClientRect()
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
  for (let seed = 0; seed < TREES_PER_TEST; seed++) addFrame(graph, canvas, seededRandom(seed))
  const expected = await layOutAsCss(childrenAsHtml(graph, canvas))
  // The nodes travel as JSON, which Playwright transfers many times faster than objects.
  const json = await page.evaluate(
    async (json) => JSON.stringify(await layOutInWorker(JSON.parse(json))),
    JSON.stringify([...graph.getAllNodes()]),
  )
  const nodes: SceneNode[] = JSON.parse(json)
  const laidOut = new Map(nodes.map((node) => [node.id, node]))

  const mismatches = expected.flatMap(({ id, ...css }) =>
    (['x', 'y', 'width', 'height'] as const)
      .filter((field) => !(Math.abs(laidOut.get(id)![field] - css[field]) <= TOLERANCE))
      .map((field) => `${field} of ${id} is ${laidOut.get(id)![field]}, in CSS ${css[field]}`),
  )
  expect(expected.length).toBeGreaterThan(TREES_PER_TEST * 3)
  expect(mismatches).toEqual([])
})
