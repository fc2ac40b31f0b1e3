import { isFlex, takesSpace } from '../../document/graph/flow-children'
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { NodeId } from '../../document/records/node-id'
import type { SceneNode } from '../../document/records/scene-node'
import { isImportedInstance } from './imported-geometry'
import { runLayoutPass } from './layout-pass'
import { reflowImportedText } from './reflow-imported-text'

/** Lays out one frame. Does nothing for a missing node or one without auto layout. */
export function computeLayout(graph: SceneGraph, id: NodeId): void {
  const frame = graph.getNode(id)
  if (frame && frame.layoutMode !== 'NONE')
    graph.withLayoutMutations(() => runLayoutPass(graph, frame))
}

/** Lays out every auto layout frame of a subtree, children before parents. */
export function computeAllLayouts(graph: SceneGraph, id: NodeId = graph.rootId): void {
  const start = graph.getNode(id)
  if (!start) return
  graph.withLayoutMutations(() => {
    layOutSubtree(graph, start)
    if (reflowImportedText(graph, id)) layOutSubtree(graph, start)
  })
}

/** Lays out the node's subtree, then its auto layout ancestors, nearest first. */
export function computeLayoutAround(graph: SceneGraph, id: NodeId): void {
  computeAllLayouts(graph, id)
  let ancestorId = graph.getNode(id)?.parentId
  for (; ancestorId; ancestorId = graph.getNode(ancestorId)?.parentId) {
    computeLayout(graph, ancestorId)
  }
}

function layOutSubtree(graph: SceneGraph, node: SceneNode, isInParentPass = false): void {
  const hasLayout = node.layoutMode !== 'NONE' && !isImportedInstance(node)
  if (node.childIds.length > 0) {
    const children = graph.getChildren(node.id)
    // A flex frame's pass also lays out the flex frames in its flow, so their own passes are
    // skipped, unless there is derived geometry: its rules read the results of those passes.
    const coversFlexChildren =
      hasLayout && isFlex(node) && !hasDerivedLayout(node) && !children.some(hasDerivedLayout)
    for (const child of children) {
      layOutSubtree(graph, child, coversFlexChildren && isFlex(child) && takesSpace(child))
    }
  }
  if (hasLayout && !isInParentPass) runLayoutPass(graph, node)
}

function hasDerivedLayout(node: SceneNode): boolean {
  return node.figmaDerivedLayout !== null
}
