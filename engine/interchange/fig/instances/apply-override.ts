/*
 * Applies one override to a node inside an instance: first the component swap, then the field
 * changes. Every listed field that it sets is recorded in the shared `protectedFields` of the
 * context, by node, and the record grows with each further override. Bindings and strokes are
 * merged with the target's current state, because an override describes them just in part.
 */
import type { NodeId } from '../../../document/records/node-id'
import type { NodeStroke } from '../../../document/records/paint'
import { isEmpty } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import type { InstanceResolutionContext } from './context'
import { updateAsImport } from './node-updates'
import { swapInstance } from './swap-instance'

/**
 * Both parts are optional. If both are present, the swap comes first and the props land on the
 * swapped node.
 */
export interface InstanceOverride {
  targetId: NodeId
  swapComponentId?: NodeId
  props?: NodeChanges
}

/** The fields that an applied override protects for the rest of the run. */
const OverridableFieldMap: ReadonlySet<string> = new Set<keyof SceneNode>([
  'text',
  'visible',
  'opacity',
  'fills',
  'strokes',
  'effects',
  'styleRuns',
  'layoutGrow',
  'textAutoResize',
  'locked',
  'x',
  'y',
  'width',
  'height',
  'figmaDerivedLayout',
  'fontSize',
  'lineHeight',
  'letterSpacing',
  'fillGeometry',
  'strokeGeometry',
])

/** True when anything was applied. */
export function applyOverride(
  context: InstanceResolutionContext,
  { targetId, swapComponentId, props }: InstanceOverride,
): boolean {
  const { graph, protectedFields } = context
  if (swapComponentId) swapInstance(context, targetId, swapComponentId)
  // Read after the swap, so that the merges below see the bindings and strokes that the swap left
  // behind.
  const target = graph.getNode(targetId)
  // Without props, the result depends on the swap alone: true if one was asked for, otherwise
  // false.
  if (!target || !props || isEmpty(props)) return Boolean(swapComponentId)

  // The override's bindings are laid over the existing ones, so fields that it doesn't mention
  // stay bound.
  updateAsImport(graph, targetId, {
    ...props,
    boundVariables: props.boundVariables && { ...target.boundVariables, ...props.boundVariables },
    strokes: props.strokes?.map((stroke, index) => keepStrokeShape(stroke, target, index)),
  })
  // An earlier override may have left a set here. It is extended, not replaced, so its fields stay
  // protected.
  const fields = protectedFields.get(targetId) ?? new Set()
  for (const field of Object.keys(props)) if (OverridableFieldMap.has(field)) fields.add(field)
  protectedFields.set(targetId, fields)
  return true
}

/** An override carries a stroke's paint and weight, but not its cap, join or dashes. */
function keepStrokeShape(stroke: NodeStroke, target: SceneNode, index: number): NodeStroke {
  // Shape is matched by position. If the target has one stroke and the override brings two, the
  // first keeps that stroke's shape and the second takes the node's own cap, join and dashes.
  const { cap, join, dashPattern } = target.strokes[index] ?? {
    cap: target.strokeCap,
    join: target.strokeJoin,
    dashPattern: target.dashPattern,
  }
  return { ...stroke, cap, join, dashPattern }
}
