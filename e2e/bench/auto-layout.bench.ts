/*
 * Times the auto layout of a deep tree of frames and prints it as a multiple of the time that the
 * Taffy library takes for an equal tree. The first comparison builds a new document before each
 * run, the second keeps one document and edits its root each time; in both, only the layout itself
 * is on our clock. The baseline is timed as a whole, with the building, reading and freeing of its
 * tree.
 */
import { FlexDirection, Style, TaffyTree } from 'taffy-layout/wasm'
import { SceneGraph } from '../../engine/document/graph/scene-graph'
import type { SceneNode } from '../../engine/document/records/scene-node'
import { computeAllLayouts } from '../../engine/layout/auto-layout/compute-layout'
import { compare, elapsedMs } from './compare'

const CHILDREN_PER_FRAME = 10
/**
 * Levels 0 to 3 are frames and level 4 is the rectangles: 1 + 10 + 100 + 1,000 = 1,111 frames
 * around 10⁴ = 10,000 leaves.
 */
const FRAME_LEVELS = 4

/** Adds alternately nested hugging rows and columns around 10,000 rectangles. */
function addTree(graph: SceneGraph, parentId: string, level = 0): SceneNode {
  if (level === FRAME_LEVELS)
    return graph.createNode('RECTANGLE', parentId, { width: 9, height: 7 })
  const frame = graph.createNode('FRAME', parentId, {
    layoutMode: level % 2 === 0 ? 'VERTICAL' : 'HORIZONTAL',
    primaryAxisSizing: 'HUG',
    counterAxisSizing: 'HUG',
    itemSpacing: 2,
  })
  for (let count = 0; count < CHILDREN_PER_FRAME; count++) addTree(graph, frame.id, level + 1)
  return frame
}

function buildDocument() {
  const graph = new SceneGraph()
  return { graph, root: addTree(graph, graph.getPages()[0]!.id) }
}

/** Builds the same tree in the library, computes it, reads every box and frees it. */
function layOutWithLibraryAlone(): void {
  const tree = new TaffyTree()
  const handles: bigint[] = []
  function add(level: number): bigint {
    const style = new Style()
    // As in CSS, items may shrink by default when space is short; 0 keeps the leaves at 9 × 7.
    style.flexShrink = 0
    const isLeaf = level === FRAME_LEVELS
    if (isLeaf) {
      style.width = 9
      style.height = 7
    } else {
      style.flexDirection = level % 2 === 0 ? FlexDirection.Column : FlexDirection.Row
      style.gap = { width: 2, height: 2 }
    }
    const handle = tree.newLeaf(style)
    // The style lives in WebAssembly memory, so it is freed by hand once the node has been made
    // from it.
    style.free()
    handles.push(handle)
    for (let count = 0; !isLeaf && count < CHILDREN_PER_FRAME; count++)
      tree.addChild(handle, add(level + 1))
    return handle
  }
  tree.disableRounding()
  tree.computeLayout(add(0), { width: 'max-content', height: 'max-content' })
  for (const handle of handles) {
    const layout = tree.getLayout(handle)
    if (layout.x + layout.y + layout.width + layout.height <= 0) throw new Error('Expected a box')
    layout.free()
  }
  tree.free()
}

export async function measure(): Promise<void> {
  const bare = () => elapsedMs(layOutWithLibraryAlone)
  await compare('computeAllLayouts, 10,000 new nodes, against the layout library', 2, 11, {
    ours() {
      const { graph } = buildDocument()
      return elapsedMs(() => computeAllLayouts(graph))
    },
    bare,
  })
  const { graph, root } = buildDocument()
  await compare(
    'computeAllLayouts, 10,000 nodes after an edit, against the layout library',
    2,
    11,
    {
      ours() {
        // The edit stays outside the clock.
        graph.updateNode(root.id, { itemSpacing: root.itemSpacing + 1 })
        return elapsedMs(() => computeAllLayouts(graph))
      },
      bare,
    },
  )
}
