/*
 * Uses the browser's own CSS layout as the reference for the scene graph's geometry. For each
 * seed, a random tree of nested frames is built in the graph and written out as HTML with matching
 * transforms. Corners, centers and hit tests are then compared between the two. One browser page
 * is shared, and each run replaces its content.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../app/src/runtime/browser/find-browser.mjs'
import type { SceneGraph } from '../../engine/document/graph/scene-graph'
import type { Point } from '../../engine/document/records/point'
import type { SceneNode } from '../../engine/document/records/scene-node'
import { closeTo, graphFixture, redFills } from '../../engine/document/testing/graph-fixture'
import { type SeededRandom, seededRandom } from '../../engine/document/testing/seeded-random'

const PAGE_SIZE = 800

let browser: Browser
let page: Page

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser() })
  page = await browser.newPage({ viewport: { width: PAGE_SIZE, height: PAGE_SIZE } })
})
afterAll(() => browser?.close())

function addRandomFrames(
  graph: SceneGraph,
  parent: SceneNode,
  random: SeededRandom,
  size: number,
): void {
  // Every level adds three frames per parent and halves the size: 800, 400 and 200 pass, 100
  // stops. That makes 3 + 9 + 27 = 39 frames. Children may reach beyond their parent, which makes
  // clipping matter.
  for (let count = 0; count < 3 && size > 100; count++) {
    const frame = graph.createNode('FRAME', parent.id, {
      x: random.int(0, size / 2),
      y: random.int(0, size / 2),
      width: random.int(size / 4, size / 2),
      height: random.int(size / 4, size / 2),
      rotation: random.chance(0.7) ? random.int(-180, 180) : 0,
      flipX: random.chance(0.3),
      flipY: random.chance(0.3),
      clipsContent: random.chance(0.3),
      fills: redFills(),
    })
    addRandomFrames(graph, frame, random, size / 2)
  }
}

/** The same boxes under CSS transforms, each with an empty marker at its top-left corner. */
function childrenAsHtml(graph: SceneGraph, parent: SceneNode): string {
  const boxes = graph.getChildren(parent.id).map((node) => {
    // CSS applies the rightmost transform first, so a box is rotated and then flipped, both around
    // its center. Swapping the two would turn boxes flipped on one axis the other way.
    const style = `position: absolute; left: ${node.x}px; top: ${node.y}px;
      width: ${node.width}px; height: ${node.height}px; overflow: ${node.clipsContent ? 'clip' : 'visible'};
      transform: scale(${node.flipX ? -1 : 1}, ${node.flipY ? -1 : 1}) rotate(${node.rotation}deg)`
    return `<div id="${node.id}" style="${style}"><i style="position: absolute"></i>${childrenAsHtml(graph, node)}</div>`
  })
  return boxes.join('')
}

test.each([1, 2, 3, 4, 5])(
  'nested rotated and flipped boxes are positioned and hit-tested as in CSS (seed %i)',
  async (seed) => {
    const random = seededRandom(seed)
    const { graph, page: canvas } = graphFixture()
    addRandomFrames(graph, canvas, random, PAGE_SIZE)
    // Without a margin or scrollbars, page coordinates equal those of the graph's canvas.
    await page.setContent(
      `<body style="margin: 0; overflow: hidden">${childrenAsHtml(graph, canvas)}`,
    )

    const boxes = await page.$$eval('div', (elements) =>
      elements.map((element) => {
        const { x, y, width, height } = element.getBoundingClientRect()
        // The bounding rectangle of a rotated box no longer tells where its own corner went, but
        // the marker has no size and moves with that corner.
        const corner = element.firstElementChild!.getBoundingClientRect()
        return {
          id: element.id,
          corner: { x: corner.x, y: corner.y },
          center: { x: x + width / 2, y: y + height / 2 },
        }
      }),
    )
    expect(boxes).toHaveLength(39)
    for (const { id, corner, center } of boxes) {
      const { x, y, width, height } = graph.getAbsoluteBounds(id)
      expect(graph.getAbsolutePosition(id)).toEqual(closeTo(corner, 2))
      // Only the centers of the bounds are compared; rotating or flipping a box around its center
      // leaves them in place.
      expect({ x: x + width / 2, y: y + height / 2 }).toEqual(closeTo(center, 2))
    }

    // The browser tests a whole pixel, so points next to an edge are left out.
    const hitId = ({ x, y }: Point) => graph.hitTestDeep(x, y, canvas.id)?.id ?? ''
    const offsets = [-2, -1, 0, 1, 2]
    // Keeps a point only if all 25 positions up to 2 pixels around it hit the same node.
    const isClearOfEdges = ({ x, y }: Point) =>
      offsets.every((dx) =>
        offsets.every((dy) => hitId({ x: x + dx, y: y + dy }) === hitId({ x, y })),
      )
    // Coordinates stay between 0 and 799, inside the viewport, because elementFromPoint returns
    // null outside it.
    const points = Array.from({ length: 1000 }, () => ({
      x: random.int(0, PAGE_SIZE - 1),
      y: random.int(0, PAGE_SIZE - 1),
    })).filter(isClearOfEdges)
    const browserHits = await page.evaluate(
      (probes) => probes.map(({ x, y }) => document.elementFromPoint(x, y)!.id),
      points,
    )
    expect(points.map(hitId)).toEqual(browserHits)
    // Guards against a run in which nearly all points hit the same few boxes and agreement would
    // mean little.
    expect(new Set(browserHits).size).toBeGreaterThan(10)
  },
)
