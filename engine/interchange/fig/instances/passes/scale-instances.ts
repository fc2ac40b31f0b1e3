/*
 * Fits the inside of resized instances, innermost first. Absolutely positioned children are placed
 * again by their constraints. In instances without auto layout, children that scale are then
 * resized recursively, along with their outlines, vector networks and stroke weights. The nodes
 * scaled in one instance are carried to their clones before the next instance is handled, so
 * instances further out start from finished inner ones.
 */
import { hasArea } from '../../../../document/geometry/bounds'
import { applyConstraints } from '../../../../document/geometry/constraints'
import type { SceneGraph } from '../../../../document/graph/scene-graph'
import { copyGeometryPaths, scaleGeometryPaths } from '../../../../document/records/geometry-path'
import type { NodeId } from '../../../../document/records/node-id'
import type { NodeStroke } from '../../../../document/records/paint'
import { isEmpty, isRecord } from '../../../../document/records/plain-data'
import type { Point } from '../../../../document/records/point'
import { readLiveRawField } from '../../../../document/records/raw-fields'
import type { NodeChanges, SceneNode } from '../../../../document/records/scene-node'
import {
  copyVectorNetwork,
  transformVectorNetwork,
} from '../../../../document/records/vector-network'
import { nonEmpty } from '../../values/non-empty'
import { buildCloneIndex, type CloneIndex, forEachClone } from '../clone-index'
import { changeOfNode, type InstanceResolutionContext, isProtected } from '../context'
import { instancesInnermostFirst } from '../instance-order'
import { BOX_FIELDS, differingFields, hasSameSize } from '../node-updates'
import { childPairs, componentChain } from '../tree-walks'
import { AXES, type Axis } from './axes'

/**
 * Applies to scale factors, not lengths: 1.0005 counts as 1, so a component 100 wide may differ by
 * just under 0.1.
 */
const SCALE_TOLERANCE = 0.001

/** How the inside of one instance is scaled. */
interface Scaling {
  context: InstanceResolutionContext
  /** With a locked aspect ratio, a fixed wrapper scales along with what it holds. */
  scaleThroughFixedWrappers: boolean
  /**
   * Multiplies the stroke weights read from the source; 1 keeps them.
   */
  strokeFactor: number
  /**
   * Filled during the recursion and then used as the starting points for propagation to clones.
   */
  scaledIds: Set<NodeId>
}

/** Fits the children of each instance that is not of its component's size, by their constraints. */
export function scaleInstances(context: InstanceResolutionContext): void {
  const { graph, activeNodeIds } = context
  let index: CloneIndex | undefined
  for (const instance of instancesInnermostFirst(graph, activeNodeIds)) {
    const component = graph.getMainComponent(instance.id)
    // The component's width and height are divisors below, so one without area is skipped.
    if (!component || !hasArea(component)) continue
    const hasLockedRatio = hasTargetAspectRatio(instance)
    // With a locked ratio the component serves as basis even if no node in the chain differs in
    // size. Other instances have nothing to fit in that case.
    const basis = findScaleBasis(graph, instance, component) ?? (hasLockedRatio && component)
    if (!basis) continue
    reconstrainAbsoluteChildren(context, instance, basis)
    // The scale is relative to the component, not to the basis: the clone of a resized instance
    // already has that instance's scaled children.
    const scale = { x: instance.width / component.width, y: instance.height / component.height }
    const isUnscaled = isAbout(scale.x, 1) && isAbout(scale.y, 1)
    if (instance.layoutMode !== 'NONE' || isUnscaled) continue
    const scaling: Scaling = {
      context,
      scaleThroughFixedWrappers: hasLockedRatio,
      strokeFactor: changeOfNode(context, instance.id)?.strokeWeight ?? 1,
      scaledIds: new Set(),
    }
    scaleInstanceChildren(scaling, instance, component, scale)
    // Built when first needed and then reused for all instances. That works because scaling
    // changes fields but adds or removes no nodes.
    index ??= buildCloneIndex(graph, activeNodeIds)
    propagateScaledGeometry(context, index, scaling.scaledIds)
  }
}

function isAbout(a: number, b: number): boolean {
  return Math.abs(a - b) < SCALE_TOLERANCE
}

function hasTargetAspectRatio(instance: SceneNode): boolean {
  const ratio = readLiveRawField(instance, 'targetAspectRatio')
  if (!isRecord(ratio) || !isRecord(ratio.value)) return false
  // Both sides must be real, finite numbers above 0; Number.isFinite also rejects numbers given as
  // strings.
  return [ratio.value.x, ratio.value.y].every((side) => Number.isFinite(side) && Number(side) > 0)
}

/** The nearest node of the component chain whose size is not the instance's. */
function findScaleBasis(
  graph: SceneGraph,
  instance: SceneNode,
  component: SceneNode,
): SceneNode | undefined {
  // A clone 200 wide may copy an instance that is also 200 wide, whose component is 100 wide. The
  // first node has the same size but is an instance, so the walk goes on and returns the
  // component. A node of equal size that is not an instance ends the search.
  for (const node of componentChain(graph, component.id)) {
    if (!hasArea(node)) return undefined
    if (!hasSameSize(node, instance)) return node
    if (node.type !== 'INSTANCE') return undefined
  }
}

function reconstrainAbsoluteChildren(
  context: InstanceResolutionContext,
  instance: SceneNode,
  basis: SceneNode,
): void {
  const { graph } = context
  for (const [child, basisChild] of childPairs(graph, instance, basis)) {
    if (child.layoutPositioning !== 'ABSOLUTE') continue
    // After a swap the paired basis child may be unrelated to this child, and its box would then
    // be the wrong starting point.
    if (child.componentId && !componentChain(graph, child.componentId).includes(basisChild))
      continue
    const { horizontalConstraint, verticalConstraint } = child
    const box = applyConstraints(
      basisChild,
      basis,
      instance,
      horizontalConstraint,
      verticalConstraint,
    )
    // Only the field that the constraint governs is taken from the box. Fields with a derived
    // value or a protected one stay as they are.
    const fields = AXES.flatMap((axis) => constrainedField(child, axis) ?? []).filter(
      (field) =>
        child.figmaDerivedLayout?.[field] === undefined && !isProtected(context, child.id, field),
    )
    const changes = differingFields(box, child, fields)
    if (!isEmpty(changes)) graph.updateNode(child.id, changes)
  }
}

/**
 * MAX and CENTER move a child without resizing it, while STRETCH resizes it from a fixed start.
 * Other constraints give undefined, which the caller drops.
 */
function constrainedField(node: SceneNode, { constraint, position, size }: Axis) {
  if (node[constraint] === 'MAX' || node[constraint] === 'CENTER') return position
  return node[constraint] === 'STRETCH' ? size : undefined
}

function scaleInstanceChildren(
  scaling: Scaling,
  targetParent: SceneNode,
  sourceParent: SceneNode,
  parentScale: Point,
): void {
  const { graph, geometryOverrideNodes } = scaling.context
  for (const [target, source] of childPairs(graph, targetParent, sourceParent)) {
    const axes = AXES.filter((axis) => scalesAlong(scaling, target, axis))
    // Skips the whole branch, not just this child.
    if (axes.length === 0) continue
    const scale = { x: 1, y: 1 }
    const changes: NodeChanges = {}
    for (const { position, size } of axes) {
      // Position and size are computed from the source, so values already on the target are
      // replaced and not scaled twice. With factor 1.5, a source at 10 and 40 wide gives 15 and
      // 60. An axis that does not scale keeps factor 1, which is also what the children below
      // receive.
      scale[position] = parentScale[position]
      changes[position] = source[position] * scale[position]
      changes[size] = source[size] * scale[position]
    }
    if (!geometryOverrideNodes.has(target.id)) {
      changes.fillGeometry = scaleGeometryPaths(source.fillGeometry, scale.x, scale.y)
      changes.strokeGeometry = scaleGeometryPaths(source.strokeGeometry, scale.x, scale.y)
    }
    if (source.vectorNetwork) {
      const matrix = [scale.x, 0, 0, 0, scale.y, 0] as const
      changes.vectorNetwork = transformVectorNetwork(matrix, source.vectorNetwork)
    }
    // Weights are set only if both axes scale about equally, since one weight cannot follow two
    // different factors. They are multiplied by strokeFactor, not by the scale.
    if (isAbout(scale.x, scale.y)) {
      changes.strokes = withWeightsOf(source, target, scaling.strokeFactor)
    }
    graph.updateNode(target.id, changes)
    scaling.scaledIds.add(target.id)
    scaleInstanceChildren(scaling, target, source, scale)
  }
}

/**
 * With a locked ratio, a node without a SCALE constraint still scales along an axis if any node
 * below it does.
 */
function scalesAlong(scaling: Scaling, node: SceneNode, axis: Axis): boolean {
  if (node[axis.constraint] === 'SCALE') return true
  return (
    scaling.scaleThroughFixedWrappers &&
    scaling.context.graph.getChildren(node.id).some((child) => scalesAlong(scaling, child, axis))
  )
}

function withWeightsOf(source: SceneNode, target: SceneNode, factor = 1): NodeStroke[] | undefined {
  // Weights are paired by index, so lists of different length cannot be matched. Otherwise each
  // target stroke keeps its own paint and takes only the weight.
  if (source.strokes.length !== target.strokes.length) return undefined
  const weightAt = (index: number) => source.strokes[index]!.weight * factor
  return nonEmpty(target.strokes.map((stroke, index) => ({ ...stroke, weight: weightAt(index) })))
}

function propagateScaledGeometry(
  { graph, geometryOverrideNodes }: InstanceResolutionContext,
  index: CloneIndex,
  scaledIds: ReadonlySet<NodeId>,
): void {
  forEachClone(graph, index, scaledIds, (source, clone) => {
    const changes = differingFields(source, clone, BOX_FIELDS)
    if (!geometryOverrideNodes.has(clone.id)) {
      changes.fillGeometry = nonEmpty(copyGeometryPaths(source.fillGeometry))
      changes.strokeGeometry = nonEmpty(copyGeometryPaths(source.strokeGeometry))
      if (source.vectorNetwork) changes.vectorNetwork = copyVectorNetwork(source.vectorNetwork)
    }
    // Uses the default factor of 1, because the source's weights were already multiplied when it
    // was scaled.
    graph.updateNode(clone.id, { ...changes, strokes: withWeightsOf(source, clone) })
  })
}
