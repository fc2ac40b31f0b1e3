import { pointInNode } from '../../../document/geometry/hit-test'
import { parentOf } from '../../../document/geometry/node-transform'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { PagePoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { acceptsSections } from '../../commands/structure/reparent'
import type { Editor } from '../../create-editor'

/** What a move may be dropped into, decided when it starts. */
export interface DropRules {
  excludedIds: ReadonlySet<NodeId>
  movesSection: boolean
  /**
   * For each container around the moved nodes, its siblings that were also under the press. They
   * are not drop targets while the pointer stays inside that container.
   */
  stackedSiblings: Map<SceneNode, NodeId[]>
}

export function dropRulesFor(
  graph: SceneGraph,
  moved: readonly SceneNode[],
  excludedIds: ReadonlySet<NodeId>,
  press: PagePoint,
): DropRules {
  const stackedSiblings = new Map<SceneNode, NodeId[]>()
  for (const node of moved) {
    for (
      let home = parentOf(node, graph);
      home?.parentId && home.type !== 'CANVAS';
      home = parentOf(home, graph)
    ) {
      if (stackedSiblings.has(home)) break
      const covering = graph
        .getChildren(home.parentId)
        .filter((sibling) => sibling !== home && pointInNode(press.x, press.y, sibling, graph))
      stackedSiblings.set(
        home,
        covering.map((sibling) => sibling.id),
      )
    }
  }
  return {
    excludedIds,
    movesSection: moved.some((node) => node.type === 'SECTION'),
    stackedSiblings,
  }
}

export function findDropTarget(
  { graph, state }: Editor,
  rules: DropRules,
  { x, y }: PagePoint,
): SceneNode | null {
  const homes = [...rules.stackedSiblings].filter(([home]) => pointInNode(x, y, home, graph))
  // The search passes over a locked frame, so it would find the one around it.
  if (homes.some(([home]) => home.locked)) return null
  const stackedIds = homes.flatMap(([, ids]) => ids)
  const excludedIds =
    stackedIds.length > 0 ? new Set([...rules.excludedIds, ...stackedIds]) : rules.excludedIds
  const target = graph.hitTestFrame(x, y, excludedIds, state.currentPageId)
  return target && (!rules.movesSection || acceptsSections(target)) ? target : null
}

/** Moves each node that lies entirely outside its frame or section up one level. */
export function pullOutOfParentFrames(editor: Editor, nodes: readonly SceneNode[]): void {
  const { graph, state } = editor
  for (const node of nodes) {
    const parent = parentOf(node, graph)
    if (!parent || editor.isTopLevel(parent.id)) continue
    if (parent.type !== 'FRAME' && parent.type !== 'SECTION') continue
    const isOutside =
      node.x + node.width < 0 ||
      node.x > parent.width ||
      node.y + node.height < 0 ||
      node.y > parent.height
    if (isOutside) graph.reparentNode(node.id, parent.parentId ?? state.currentPageId)
  }
}
