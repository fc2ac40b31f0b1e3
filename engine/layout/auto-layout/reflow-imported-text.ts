// A text in an instance of an imported component has the width that the authoring tool measured.
// Where our measurement is clearly narrower, the text and the hugging frames around it shrink.
import { parentOf } from '../../document/geometry/node-transform'
import { flowChildren, isFlex } from '../../document/graph/flow-children'
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { NodeId } from '../../document/records/node-id'
import type { Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { getTextMeasurer, type TextMeasurer } from '../text-measurer'
import {
  crossDimension,
  DIMENSIONS,
  type Dimension,
  isSameLength,
  isStretched,
  mainContentLength,
  mainDimension,
  paddingAlong,
  sizingAlong,
} from './flow'
import { derivedLength, isImported } from './imported-geometry'

const MIN_NARROWING = 1.5
/** A wrapping text that measures narrower by more than this was given its width on purpose. */
const MAX_WRAPPING_TEXT_NARROWING = 8
/**
 * Bounds the walk, so that it ends even if the originals form a cycle.
 */
const MAX_COMPONENT_CHAIN_STEPS = 20

/**
 * Shared by both walks. The sizes are keyed by node object, not by id, so a lookup succeeds only
 * while the graph hands out the same object for a node.
 */
interface Reflow {
  graph: SceneGraph
  /** The nodes that this run has resized, with the sizes they had before it. */
  originalSizes: Map<SceneNode, Size>
}

/** Returns whether it changed a node. Does nothing without a text measurer. */
export function reflowImportedText(graph: SceneGraph, startId: NodeId): boolean {
  const measurer = getTextMeasurer()
  const start = graph.getNode(startId)
  if (!measurer || !start) return false
  const reflow: Reflow = { graph, originalSizes: new Map() }
  // Every text is narrowed before any frame is fitted, so a frame is compared once, with all its
  // narrowed texts in place.
  visitPostOrder(graph, start, (node) => narrowText(reflow, node, measurer))
  if (reflow.originalSizes.size === 0) return false
  // Children come before their frame, so an inner frame that shrank counts as a resized child when
  // the outer frame is visited.
  visitPostOrder(graph, start, (node) => shrinkWithContent(reflow, node))
  return true
}

function visitPostOrder(
  graph: SceneGraph,
  node: SceneNode,
  visit: (node: SceneNode) => void,
): void {
  for (const id of node.childIds) {
    const child = graph.getNode(id)
    if (child) visitPostOrder(graph, child, visit)
  }
  visit(node)
}

function resize({ graph, originalSizes }: Reflow, node: SceneNode, lengths: Partial<Size>): void {
  const { width, height, figmaDerivedLayout: derived } = node
  // A node that is resized twice keeps its first entry, the size from before the run.
  if (!originalSizes.has(node)) originalSizes.set(node, { width, height })
  // The derived lengths change along with the node's own, since canNarrow leaves a text alone once
  // the two differ.
  graph.updateNode(
    node.id,
    derived ? { ...lengths, figmaDerivedLayout: { ...derived, ...lengths } } : lengths,
  )
}

function narrowText(reflow: Reflow, node: SceneNode, measurer: TextMeasurer): void {
  if (!canNarrow(reflow.graph, node)) return
  const width = measurer(node)?.width ?? 0
  const narrowing = node.width - width
  const limit = node.textAutoResize === 'HEIGHT' ? MAX_WRAPPING_TEXT_NARROWING : Infinity
  // With automatic height, a text of 100 that measures 95 narrows to 95, but one that measures 90
  // keeps its width, as 10 exceeds the limit of 8. With automatic width, both narrow. A missing
  // measurement counts as 0 and changes nothing.
  if (width > 0 && narrowing >= MIN_NARROWING && narrowing <= limit) resize(reflow, node, { width })
}

function canNarrow(graph: SceneGraph, node: SceneNode): boolean {
  const derived = node.figmaDerivedLayout
  if (!derived || node.type !== 'TEXT' || isImported(node)) return false
  if (derived.width !== node.width || derived.height !== node.height) return false
  const originals = componentChainAfter(graph, node)
  const rootText = originals.at(-1)
  if (rootText?.type !== 'TEXT' || !isImported(rootText)) return false
  if (node.textAutoResize === 'WIDTH_AND_HEIGHT')
    return !originals.some((it) => it.type === 'TEXT' && it.textAutoResize === 'HEIGHT')
  // A text of automatic height passes only as a stretched child of a frame that hugs its width,
  // and only while its characters equal those of the root text.
  const parent = parentOf(node, graph)
  return (
    node.textAutoResize === 'HEIGHT' &&
    node.layoutAlignSelf === 'STRETCH' &&
    parent !== undefined &&
    sizingAlong(parent, 'width') === 'HUG' &&
    node.text === rootText.text
  )
}

/** The node's original, that one's original, and so on. */
function componentChainAfter(graph: SceneGraph, node: SceneNode): SceneNode[] {
  // Ordered from the nearest original to the farthest, so the last entry is the root. It is empty
  // for a node without an original, which canNarrow then rejects.
  const chain: SceneNode[] = []
  let original = graph.getMainComponent(node.id)
  while (original && chain.length < MAX_COMPONENT_CHAIN_STEPS) {
    chain.push(original)
    original = graph.getMainComponent(original.id)
  }
  return chain
}

function shrinkWithContent(reflow: Reflow, frame: SceneNode): void {
  const { graph, originalSizes } = reflow
  if (frame.type === 'TEXT' || !isFlex(frame)) return
  const children = flowChildren(graph, frame)
  // This also guarantees contentSize at least one child, as the largest of none would be
  // -Infinity.
  if (!children.some((child) => originalSizes.has(child))) return
  const before = contentSize(
    frame,
    children.map((child) => originalSizes.get(child) ?? child),
  )
  const after = stretchAwareContentSize(reflow, frame, children)
  const lengths: Partial<Size> = {}
  for (const dimension of DIMENSIONS) {
    // Only a frame that fitted its content before the run follows it now. With 20 of padding and a
    // text narrowed from 100 to 90, a hugging column 120 wide becomes 110, while one 150 wide
    // stays as it is.
    const fitted = isSameLength(frame[dimension], before[dimension])
    if (
      fitted &&
      followsContent(frame, dimension) &&
      !isSameLength(frame[dimension], after[dimension])
    )
      lengths[dimension] = after[dimension]
  }
  if (lengths.width === undefined && lengths.height === undefined) return
  if (lengths.width !== undefined)
    shrinkStretchedChildren(reflow, frame, before.width, lengths.width)
  resize(reflow, frame, lengths)
}

function followsContent(frame: SceneNode, dimension: Dimension): boolean {
  return (
    sizingAlong(frame, dimension) === 'HUG' ||
    (isImported(frame) && derivedLength(frame, dimension) === undefined)
  )
}

function contentSize(frame: SceneNode, childSizes: readonly Size[]): Size {
  const main = mainDimension(frame)
  const cross = crossDimension(frame)
  const size = { width: 0, height: 0 }
  size[main] = mainContentLength(
    frame,
    childSizes.map((child) => child[main]),
  )
  size[cross] = paddingAlong(frame, cross) + Math.max(...childSizes.map((child) => child[cross]))
  return size
}

/** In a hugging column, a stretched child that wasn't resized must not hold the old width. */
function stretchAwareContentSize(
  { originalSizes }: Reflow,
  frame: SceneNode,
  children: readonly SceneNode[],
): Size {
  // With a text narrowed from 100 to 90 and a stretched sibling still 100 wide, all children give
  // a content width of 100, the deciding ones 90. The height still counts every child.
  const size = contentSize(frame, children)
  if (frame.layoutMode !== 'VERTICAL' || sizingAlong(frame, 'width') !== 'HUG') return size
  const deciding = children.filter(
    (child) => originalSizes.has(child) || !isStretched(child, frame),
  )
  return { ...size, width: contentSize(frame, deciding).width }
}

function shrinkStretchedChildren(
  reflow: Reflow,
  frame: SceneNode,
  oldWidth: number,
  newWidth: number,
): void {
  const padding = paddingAlong(frame, 'width')
  // The old width is the one from before the run, so a stretched child that didn't fill the frame
  // then keeps its width.
  for (const child of flowChildren(reflow.graph, frame)) {
    if (isStretched(child, frame) && isSameLength(child.width, oldWidth - padding))
      resize(reflow, child, { width: newWidth - padding })
  }
}
