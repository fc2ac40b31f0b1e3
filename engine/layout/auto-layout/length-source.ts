// A child that fills a frame needs a length to fill. In a frame that hugs its content it would
// shrink with every pass, so it keeps its own length there.
import { flowChildren, isFlex, takesSpace } from '../../document/graph/flow-children'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { type Dimension, isStretched, mainDimension, paddingAlong, sizingAlong } from './flow'

/**
 * What a frame's length follows from: the length that it has now, its parent's length, its content
 * (with room for the children that fill it), or only from children that keep their lengths.
 */
type LengthSource = 'OWN' | 'PARENT' | 'CONTENT' | 'KEPT_CONTENT'
export type LengthSources = Readonly<Record<Dimension, LengthSource>>

/** Whether the node's length follows that of its flex parent. */
function fillsParent(node: SceneNode, parent: SceneNode, dimension: Dimension): boolean {
  const sizing = isFlex(node) ? sizingAlong(node, dimension) : 'HUG'
  if (sizing === 'FILL') return true
  return dimension === mainDimension(parent)
    ? node.layoutGrow > 0
    : sizing === 'HUG' && isStretched(node, parent)
}

/** The sources for the frame that a pass starts at: those that it has in its parent's passes. */
export function rootLengthSources(graph: NodeLookup, frame: SceneNode): LengthSources {
  const parent = flexParentOf(graph, frame)
  return parent
    ? nestedLengthSources(graph, frame, parent, rootLengthSources(graph, parent))
    : sourcesBy((dimension) => independentSource(graph, frame, dimension))
}

/** Whether the frame has the length that its parent gave it, so that its own pass must keep it. */
export function hasParentsLength(
  graph: NodeLookup,
  frame: SceneNode,
  dimension: Dimension,
): boolean {
  const parent = flexParentOf(graph, frame)
  return parent !== undefined && fillsParent(frame, parent, dimension)
}

function flexParentOf(graph: NodeLookup, frame: SceneNode): SceneNode | undefined {
  const parent = graph.getNode(frame.parentId ?? '')
  return parent && isFlex(parent) && takesSpace(frame) ? parent : undefined
}

export function nestedLengthSources(
  graph: NodeLookup,
  frame: SceneNode,
  parent: SceneNode,
  parentSources: LengthSources,
): LengthSources {
  return sourcesBy((dimension) => {
    if (!fillsParent(frame, parent, dimension)) return independentSource(graph, frame, dimension)
    if (parentSources[dimension] === 'KEPT_CONTENT') return 'OWN'
    if (hasGivenLength(parent, parentSources, dimension)) return 'PARENT'
    const isShared = dimension === 'width' && frame.layoutMode === 'HORIZONTAL'
    return isShared && hasFillingParagraph(graph, frame) ? 'KEPT_CONTENT' : 'CONTENT'
  })
}

/** Whether children can fill the frame along the dimension: not if its content decides. */
export function hasGivenLength(
  frame: SceneNode,
  sources: LengthSources,
  dimension: Dimension,
): boolean {
  const isLineLength = frame.layoutWrap === 'WRAP' && dimension !== mainDimension(frame)
  return !isLineLength && (sources[dimension] === 'OWN' || sources[dimension] === 'PARENT')
}

function sourcesBy(sourceOf: (dimension: Dimension) => LengthSource): LengthSources {
  return { width: sourceOf('width'), height: sourceOf('height') }
}

function independentSource(
  graph: NodeLookup,
  frame: SceneNode,
  dimension: Dimension,
): LengthSource {
  if (sizingAlong(frame, dimension) !== 'HUG') return 'OWN'
  if (dimension === mainDimension(frame)) return 'KEPT_CONTENT'
  const isEmpty = flowChildren(graph, frame).length === 0
  return isEmpty || hasContentAcross(graph, frame, dimension) ? 'CONTENT' : 'OWN'
}

/** Whether a child has a length along the dimension that it doesn't take from the frame. */
function hasContentAcross(graph: NodeLookup, frame: SceneNode, dimension: Dimension): boolean {
  const innerLength = frame[dimension] - paddingAlong(frame, dimension)
  return flowChildren(graph, frame).some(
    (child) =>
      child.textAutoResize === 'HEIGHT' ||
      child.textAutoResize === 'WIDTH_AND_HEIGHT' ||
      !fillsParent(child, frame, dimension) ||
      ((dimension === 'width' ? child.minWidth : child.minHeight) ?? 0) > innerLength ||
      (isFlex(child) && hasContentAcross(graph, child, dimension)),
  )
}

/**
 * Whether a text of automatic height fills the frame's width. It measures as wide as the last pass
 * left it, so taking a share of that width would narrow it in every pass.
 */
function hasFillingParagraph(graph: NodeLookup, frame: SceneNode): boolean {
  return flowChildren(graph, frame).some(
    (child) =>
      fillsParent(child, frame, 'width') &&
      (child.textAutoResize === 'HEIGHT' || (isFlex(child) && hasFillingParagraph(graph, child))),
  )
}
