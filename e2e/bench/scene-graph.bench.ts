/*
 * Checks two costs of the scene graph in Node, without a page: deep hit testing, and the creation
 * of nodes as the graph grows. Hit testing is compared with a plain loop over the page's child
 * ids. Creation is compared with itself at a quarter of the size, for both ways of creating a
 * node, so that growth faster than linear shows up as a high ratio.
 */
import { SceneGraph } from '../../engine/document/graph/scene-graph'
import type { SceneNode } from '../../engine/document/records/scene-node'
import { compare, elapsedMs } from './compare'

const HIT_TESTS_PER_RUN = 200

/**
 * Cells are 10 wide and 20 apart, so no two overlap and a point lies in at most one of them.
 */
function gridCell(index: number) {
  return { x: (index % 100) * 20, y: Math.floor(index / 100) * 20, width: 10, height: 10 }
}

function buildGraph(count: number, create: 'createNode' | 'createNodeWithId' = 'createNode') {
  const graph = new SceneGraph()
  const pageId = graph.getPages()[0]!.id
  for (let index = 0; index < count; index++) {
    if (create === 'createNode') graph.createNode('RECTANGLE', pageId, gridCell(index))
    else graph.createNodeWithId(`layer-${index}`, 'RECTANGLE', pageId, gridCell(index))
  }
  return { graph, pageId }
}

function contains(node: SceneNode, x: number, y: number): boolean {
  return x >= node.x && x <= node.x + node.width && y >= node.y && y <= node.y + node.height
}

function topmostById(
  nodes: ReadonlyMap<string, SceneNode>,
  ids: readonly string[],
  x: number,
  y: number,
): SceneNode | null {
  // Goes backwards because later children lie on top of earlier ones.
  for (let index = ids.length - 1; index >= 0; index--) {
    const node = nodes.get(ids[index]!)!
    if (contains(node, x, y)) return node
  }
  return null
}

/** Times hits on the bottommost rectangle, so that each hit test visits every rectangle. */
function timeHits(hitTest: (x: number, y: number) => SceneNode | null): number {
  return elapsedMs(() => {
    for (let count = 0; count < HIT_TESTS_PER_RUN; count++) {
      // The points run from (0, 5) to (9, 5), all inside the first cell. A miss throws, so a
      // broken hit test cannot pass for a fast one.
      if (!hitTest(count % 10, 5)) throw new Error('Expected a hit')
    }
  })
}

export async function measure(): Promise<void> {
  const { graph, pageId } = buildGraph(10_000)
  const { childIds } = graph.getNode(pageId)!
  await compare('hitTestDeep over 10,000 rectangles, against a loop over the child ids', 3, 15, {
    ours: () => timeHits((x, y) => graph.hitTestDeep(x, y, pageId)),
    bare: () => timeHits((x, y) => topmostById(graph.nodes, childIds, x, y)),
  })
  for (const create of ['createNode', 'createNodeWithId'] as const) {
    // Linear growth is 4; the rest is noise.
    await compare(`${create}, 40,000 nodes against 10,000`, 5, 9, {
      ours: () => elapsedMs(() => buildGraph(40_000, create)),
      bare: () => elapsedMs(() => buildGraph(10_000, create)),
    })
  }
}
