/*
 * Moves sibling nodes into a new container and records that as one undo step. The exported
 * commands choose the container's type, name, fill and layout, and all of them end in
 * `wrapSiblings`, which does the work on the graph. Nodes without a common parent are refused
 * before anything is created. Undo and redo replay captured arrangements, so the container keeps
 * its id throughout.
 */
import { boundsOfRects } from '../../../document/geometry/bounds'
import { existingNodes } from '../../../document/graph/traversal'
import type { Color } from '../../../document/records/color'
import type { NodeId } from '../../../document/records/node-id'
import { solidFill } from '../../../document/records/paint'
import type { NodeChanges, SceneNode, SceneNodeType } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { select } from '../navigation/selection'
import {
  captureArrangement,
  type RemovedContainer,
  removeContainer,
  restoreArrangement,
  restoreContainer,
} from './container-contents'
import { asSiblings, lowestIndex, type Siblings } from './siblings'

const FRAME_COLOR: Color = { r: 1, g: 1, b: 1, a: 1 }
const COMPONENT_SET_COLOR: Color = { r: 0.96, g: 0.96, b: 0.96, a: 1 }
const COMPONENT_SET_MARGIN = 40

const CONTAINER_NAMES: Partial<Record<SceneNodeType, string>> = {
  COMPONENT: 'Component',
  GROUP: 'Group',
  FRAME: 'Frame',
}

interface Wrapper {
  label: string
  type: SceneNodeType
  /** The container's fields. Without a box among them, it gets the union of the nodes' boxes. */
  fields: NodeChanges
  /** By default the container takes the place of the bottommost node. */
  index?: number
}

/** Moves the nodes, in their order, into a new container and selects it, as one undo step. */
export function wrapSiblings(
  context: EditorCommandContext,
  siblings: Siblings,
  { label, type, fields, index = lowestIndex(siblings) }: Wrapper,
): NodeId {
  const { graph } = context
  const parentId = siblings.parent.id
  const ids = siblings.nodes.map((node) => node.id)
  // A copy, because selecting the container below changes the selection that undo has to bring
  // back.
  const selection = [...context.state.selectedIds]
  const unwrapped = captureArrangement(graph, ids)

  // `fields` is spread last, so a box given there wins over the union of the nodes' boxes.
  const { id } = graph.createNode(type, parentId, { ...boundsOfRects(siblings.nodes), ...fields })
  // The index counts while the nodes are still in the parent. Wrapping b and d of [a, b, c, d]
  // uses index 1, which gives [a, id, b, c, d] and then [a, id, c] once they have moved.
  graph.reorderChild(id, parentId, index)
  for (const childId of ids) graph.reparentNode(childId, id)
  context.runLayoutForNode(id)
  select(context, [id])

  // Taken after the layout ran, so that redo restores the positions it produced.
  const wrapped = captureArrangement(graph, ids)
  // The container is captured at each undo, so that edits without an undo entry (a rename) survive
  // a redo.
  let removed: RemovedContainer | null = null
  context.undo.push({
    label,
    forward() {
      if (!removed) return
      // The index captured by the undo counts without the wrapped nodes: putting a and c of [a, b,
      // c, d] on top leaves [b, d, id], index 2. On redo they are back in the parent, so the index
      // from the start applies.
      restoreContainer(context, { ...removed, parentId, index })
      restoreArrangement(context, wrapped)
      context.runLayoutForNode(id)
      select(context, [id])
    },
    inverse() {
      removed = removeContainer(context, id)
      restoreArrangement(context, unwrapped)
      context.runLayoutForNode(parentId)
      select(context, selection)
    },
  })
  return id
}

/**
 * The set is named after what precedes the first slash, so "Button / 0" gives "Button". A name
 * with nothing there falls back to the default. The margin counts twice in the size, once for each
 * side.
 */
function componentSetFields(components: readonly SceneNode[]): NodeChanges {
  const { x, y, width, height } = boundsOfRects(components)
  return {
    name: components[0]?.name.split('/')[0]?.trim() || 'Component Set',
    x: x - COMPONENT_SET_MARGIN,
    y: y - COMPONENT_SET_MARGIN,
    width: width + 2 * COMPONENT_SET_MARGIN,
    height: height + 2 * COMPONENT_SET_MARGIN,
    fills: [solidFill(COMPONENT_SET_COLOR)],
  }
}

function siblingsToWrap(context: EditorCommandContext, ids: readonly NodeId[]): Siblings | null {
  // Finishing edits can remove a node, such as a new text that stayed empty, so the ids are looked
  // up only afterwards. The set drops duplicate ids.
  finishEdits(context)
  return asSiblings(context.graph, existingNodes(context.graph, new Set(ids)))
}

/** Returns the container's id, or null unless the nodes share a parent. */
export function wrapSelectionInContainer(
  context: EditorCommandContext,
  type: SceneNodeType,
  nodes: readonly Pick<SceneNode, 'id'>[],
  extraFields: NodeChanges = {},
): NodeId | null {
  const siblings = siblingsToWrap(
    context,
    nodes.map(({ id }) => id),
  )
  if (!siblings) return null
  const fields =
    type === 'COMPONENT_SET'
      ? componentSetFields(siblings.nodes)
      : { name: CONTAINER_NAMES[type] ?? type }
  // The type becomes the label's wording: `COMPONENT_SET` gives "Create component set".
  return wrapSiblings(context, siblings, {
    label: `Create ${type.toLowerCase().replace('_', ' ')}`,
    type,
    fields: { ...fields, ...extraFields },
  })
}

export function groupSelected(context: EditorCommandContext): NodeId | null {
  const nodes = existingNodes(context.graph, context.state.selectedIds)
  return wrapSelectionInContainer(context, 'GROUP', nodes)
}

export function frameSelection(context: EditorCommandContext): NodeId | null {
  const nodes = existingNodes(context.graph, context.state.selectedIds)
  return wrapSelectionInContainer(context, 'FRAME', nodes, { fills: [solidFill(FRAME_COLOR)] })
}

/** Wraps the selection in a hugging auto layout frame, on top of its siblings. */
export function wrapInAutoLayout(context: EditorCommandContext): void {
  const siblings = siblingsToWrap(context, [...context.state.selectedIds])
  if (!siblings) return
  // Sorts top to bottom, and left to right among equal y values. This becomes the order of the
  // children, whatever order they were selected in.
  const nodes = siblings.nodes.toSorted((a, b) => a.y - b.y || a.x - b.x)
  const { width, height } = boundsOfRects(nodes)
  const fields: NodeChanges = {
    name: 'Frame',
    layoutMode: nodes.length === 1 || height > width ? 'VERTICAL' : 'HORIZONTAL',
    primaryAxisSizing: 'HUG',
    counterAxisSizing: 'HUG',
  }
  // `Infinity` places the frame after its last sibling, instead of at the lowest index of the
  // wrapped nodes.
  wrapSiblings(
    context,
    { ...siblings, nodes },
    { label: 'Wrap in auto layout', type: 'FRAME', fields, index: Infinity },
  )
}
