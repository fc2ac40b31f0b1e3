/*
 * Aligns and distributes nodes along one axis, in two phases. First a target position on the page
 * is computed for each node, then `moveToTargets` turns the targets into changes of `x` and `y` in
 * the parents' coordinates. A single node skips this and is placed directly inside its parent.
 * `moveWithUndo` wraps all of these moves, so that each command leaves one undo entry.
 */
import { absoluteBoundsOfNodes } from '../../../document/geometry/bounds'
import {
  decomposeAbsoluteTransform,
  pageDeltaToParent,
  parentOf,
} from '../../../document/geometry/node-transform'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { ancestorsOf, existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { capturePositions, pushPositionsEntry } from '../history/changes-entry'
import { finishEdits } from '../history/finish-edits'

export type Axis = 'horizontal' | 'vertical'
type Alignment = 'min' | 'center' | 'max'

const AXIS_FIELDS = {
  horizontal: { start: 'x', size: 'width', boundStart: 'boundX' },
  vertical: { start: 'y', size: 'height', boundStart: 'boundY' },
} as const

/** How much of the free space lies before an aligned node. */
const SPACE_BEFORE: Record<Alignment, number> = { min: 0, center: 0.5, max: 1 }

const MIN_DISTRIBUTED_NODES = 3

/** Moves each node along a page axis so that its `startOf` equals its target. */
function moveToTargets(
  graph: SceneGraph,
  axis: Axis,
  targets: ReadonlyMap<SceneNode, number>,
  startOf: (node: SceneNode) => number,
): void {
  // Outer nodes move first, because moving a container also moves the nodes inside it.
  const depthOf = (node: SceneNode) => ancestorsOf(graph, node.id).length
  for (const [node, target] of [...targets].sort(([a], [b]) => depthOf(a) - depthOf(b))) {
    // The start is measured here and not before the loop, since an outer node may just have
    // carried this one along. With a frame at 200, a child at 220 and 0 as the target of both, the
    // frame's move leaves the child at 20, so the child needs -20 and not -220.
    const onPage = { x: 0, y: 0, [AXIS_FIELDS[axis].start]: target - startOf(node) }
    // In a rotated parent, a move along one page axis can change both `x` and `y`.
    const delta = pageDeltaToParent(node, graph, onPage)
    graph.updateNode(node.id, { x: node.x + delta.x, y: node.y + delta.y })
  }
}

/**
 * The positions must be captured before `move` runs, as they are what undo returns to. Layout
 * follows for each captured node.
 */
function moveWithUndo(
  context: EditorCommandContext,
  label: string,
  ids: Iterable<NodeId>,
  move: () => void,
): void {
  const before = capturePositions(context.graph, ids)
  move()
  pushPositionsEntry(context, label, before)
  for (const id of before.keys()) context.runLayoutForNode(id)
  context.requestRender()
}

function alignInParent(graph: SceneGraph, node: SceneNode, axis: Axis, alignment: Alignment): void {
  const { start, size } = AXIS_FIELDS[axis]
  // `x` and `y` are relative to the parent, so its own position plays no part. A node 100 high in
  // a parent 300 high has 200 free: `center` gives 100 and `max` gives 200.
  const freeSpace = (parentOf(node, graph)?.[size] ?? 0) - node[size]
  graph.updateNode(node.id, {
    [start]: alignment === 'min' ? 0 : freeSpace * SPACE_BEFORE[alignment],
  })
}

/**
 * All targets come from the union as it was before the first move. In a union from 0 to 500, `max`
 * puts a node 100 wide at 400 and one 20 wide at 480.
 */
function alignTogether(
  graph: SceneGraph,
  nodes: SceneNode[],
  axis: Axis,
  alignment: Alignment,
): void {
  const { start, size } = AXIS_FIELDS[axis]
  const union = absoluteBoundsOfNodes(nodes, (id) => graph.getBoxOrigin(id))
  const targets = new Map(
    nodes.map((node) => [
      node,
      union[start] + (union[size] - node[size]) * SPACE_BEFORE[alignment],
    ]),
  )
  moveToTargets(graph, axis, targets, (node) => graph.getBoxOrigin(node.id)[start])
}

/** Aligns one node in its parent, or the upright boxes of several with each other. */
export function alignNodes(
  context: EditorCommandContext,
  ids: readonly NodeId[],
  axis: Axis,
  alignment: Alignment,
): void {
  finishEdits(context)
  const { graph } = context
  const nodes = existingNodes(graph, ids)
  const [first] = nodes
  if (!first) return
  moveWithUndo(context, 'Align', ids, () => {
    // Counts the nodes found in the graph, not the ids passed in: two ids of which one is gone
    // align the remaining node in its parent.
    if (nodes.length === 1) alignInParent(graph, first, axis, alignment)
    else alignTogether(graph, nodes, axis, alignment)
  })
}

/** True for three or more nodes, none of which is placed by auto layout. */
export function canDistributeNodes(
  { graph }: EditorCommandContext,
  ids: readonly NodeId[],
): boolean {
  const nodes = existingNodes(graph, ids)
  const isFree = (node: SceneNode) =>
    node.layoutPositioning === 'ABSOLUTE' ||
    (parentOf(node, graph)?.layoutMode ?? 'NONE') === 'NONE'
  return nodes.length >= MIN_DISTRIBUTED_NODES && nodes.every(isFree)
}

/**
 * Needs at least two nodes, which the check in `distributeNodes` guarantees. The outermost starts
 * stay where they are and the nodes between them are spread. Starts of 0, 200, 220 and 900 with
 * sizes of 100 leave 600 free, so each of the three gaps is 200 and the targets are 0, 300, 600
 * and 900. Overlapping nodes can make the gap negative.
 */
function spaceEvenly(graph: SceneGraph, nodes: SceneNode[], axis: Axis): void {
  const { boundStart, size } = AXIS_FIELDS[axis]
  const spans = nodes
    .map((node) => {
      const box = decomposeAbsoluteTransform(node, graph)
      return { node, start: box[boundStart], size: box[size] }
    })
    .sort((a, b) => a.start - b.start || a.node.id.localeCompare(b.node.id))
  const first = spans[0]!
  const last = spans.at(-1)!
  const totalSize = spans.reduce((sum, span) => sum + span.size, 0)
  const gap = (last.start + last.size - first.start - totalSize) / (spans.length - 1)
  const targets = new Map<SceneNode, number>()
  let cursor = first.start
  for (const span of spans) {
    targets.set(span.node, cursor)
    cursor += span.size + gap
  }
  moveToTargets(graph, axis, targets, (node) => decomposeAbsoluteTransform(node, graph)[boundStart])
}

/** Evens out the gaps between the nodes' rotated bounds. */
export function distributeNodes(
  context: EditorCommandContext,
  ids: readonly NodeId[],
  axis: Axis,
): void {
  finishEdits(context)
  if (!canDistributeNodes(context, ids)) return
  const { graph } = context
  moveWithUndo(context, 'Distribute', ids, () =>
    spaceEvenly(graph, existingNodes(graph, ids), axis),
  )
}
