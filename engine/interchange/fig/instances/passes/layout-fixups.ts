/*
 * Corrects boxes in a few cases that general scaling and auto layout do not settle: a lone scaling
 * child, a divider in a centered layout and stretched children of a clone. The instances found to
 * differ in size from their component are the input for the lone child step, which runs before
 * dividers are placed. Stretched children are a pass of their own. Child sizes are written to the
 * live fields, divider positions only to the derived layout.
 */
import { parentOf } from '../../../../document/geometry/node-transform'
import type { SceneGraph } from '../../../../document/graph/scene-graph'
import type { SceneNode } from '../../../../document/records/scene-node'
import type { InstanceResolutionContext } from '../context'
import { hasSameSize } from '../node-updates'
import { nodesInScope } from '../scope'
import { AXES } from './axes'

const MAX_DIVIDER_THICKNESS = 1

export function findResizedInstances({
  graph,
  activeNodeIds,
}: InstanceResolutionContext): SceneNode[] {
  return nodesInScope(graph, activeNodeIds).filter((node) => {
    const component = node.type === 'INSTANCE' && graph.getMainComponent(node.id)
    return component && !hasSameSize(node, component)
  })
}

export function applyLayoutFixups(
  { graph, activeNodeIds }: InstanceResolutionContext,
  resizedInstances: readonly SceneNode[],
): void {
  for (const instance of resizedInstances) fitLoneChild(graph, instance)
  for (const node of nodesInScope(graph, activeNodeIds)) placeDivider(graph, node)
}

/** An only child that scales with its instance, such as an image, takes the size derived for it. */
function fitLoneChild(graph: SceneGraph, instance: SceneNode): void {
  const [child, ...others] = graph.getChildren(instance.id)
  // Auto layout sizes its children itself, and with several children none can stand for the whole
  // instance.
  if (instance.layoutMode !== 'NONE' || !child || others.length > 0) return
  if (child.childIds.length > 0 || AXES.some(({ constraint }) => child[constraint] !== 'SCALE'))
    return
  const { width, height } = child.figmaDerivedLayout ?? {}
  const isImage =
    child.type === 'ROUNDED_RECTANGLE' && child.fills.some(({ type }) => type === 'IMAGE')
  // An image may fill a missing side from the instance: derived width 180 in an instance of 200 by
  // 100 gives 180 by 100. Any other child needs both derived sides.
  if (!isImage && (width === undefined || height === undefined)) return
  const size = { width: width ?? instance.width, height: height ?? instance.height }
  if (!hasSameSize(size, child)) graph.updateNode(child.id, size)
}

/** Pins a cloned divider in a centered auto layout to its source's cross-axis position. */
function placeDivider(graph: SceneGraph, node: SceneNode): void {
  if (node.source.format || !node.name.endsWith('Divider')) return
  const [parent, source] = [parentOf(node, graph), graph.getMainComponent(node.id)]
  if (parent?.counterAxisAlign !== 'CENTER' || !source || !hasSameSize(node, source)) return
  const own = node.figmaDerivedLayout
  const { x, y } = source.figmaDerivedLayout ?? {}
  // A derived position on either axis of the divider itself takes precedence, and the source must
  // have both coordinates.
  if (own?.x !== undefined || own?.y !== undefined || x === undefined || y === undefined) return
  // In a horizontal layout the cross axis is y, so only y is pinned and x is left to the layout.
  if (parent.layoutMode === 'HORIZONTAL' && isHairline(node.height, node.width)) {
    graph.updateNode(node.id, { figmaDerivedLayout: { ...own, y } })
  } else if (parent.layoutMode === 'VERTICAL' && isHairline(node.width, node.height)) {
    graph.updateNode(node.id, { figmaDerivedLayout: { ...own, x } })
  }
}

function isHairline(thickness: number, length: number): boolean {
  // A box of 1 by 24 is a hairline; 1 by 1 is not, since it has no direction.
  return thickness <= MAX_DIVIDER_THICKNESS && length > thickness
}

/** Gives a STRETCH clone its derived size where that equals its cloned parent's derived size. */
export function fixStretchedChildren({ graph, activeNodeIds }: InstanceResolutionContext): void {
  for (const node of nodesInScope(graph, activeNodeIds)) {
    const parent = parentOf(node, graph)
    if (node.source.format || node.layoutPositioning === 'ABSOLUTE') continue
    if (!parent || parent.source.format || parent.layoutMode !== 'NONE') continue
    for (const { constraint, size } of AXES) {
      const derived = node.figmaDerivedLayout?.[size]
      // The first test is needed because two missing sizes would otherwise count as equal.
      const spansParent = derived !== undefined && derived === parent.figmaDerivedLayout?.[size]
      if (spansParent && node[constraint] === 'STRETCH')
        graph.updateNode(node.id, { [size]: derived })
    }
  }
}
