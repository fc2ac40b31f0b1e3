import type { SceneGraph } from '../../../document/graph/scene-graph'
import { copyInstanceSyncedFields } from '../../../document/graph/synced-fields'
import { subtreeNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { copyStrokes } from '../../../document/records/paint'
import { definedEntries, pickKeys } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { componentRootOf } from './component-root'
import type { InstanceResolutionContext } from './context'
import { updateAsImport } from './node-updates'
import { emptyInstance, fillInstance, repointClones } from './refill'

const SIZE_FIELDS = ['width', 'height'] as const

export function swapInstance(
  context: InstanceResolutionContext,
  instanceId: NodeId,
  componentId: NodeId,
): void {
  const { graph, preComputedClones, pathCaches, swaps } = context
  const instance = graph.getNode(instanceId)
  if (instance?.type !== 'INSTANCE') return
  // The property pass runs again after scaling; swapping anew would discard the scaled content.
  if (swaps.get(instanceId) === componentId && instance.componentId === componentId) return
  swaps.set(instanceId, componentId)
  const component = graph.getNode(componentId)
  const strokeLists = strokedNodes(graph, instanceId).map((node) => copyStrokes(node.strokes))
  const oldRoot =
    instance.componentId && graph.getNode(componentRootOf(context, instance.componentId))
  const snapshot = emptyInstance(graph, instance)

  updateAsImport(graph, instanceId, {
    ...(component && fieldsKeepingSize(component, instance)),
    name: component && oldRoot ? nameAfterSwap(graph, instance, oldRoot, component) : undefined,
    componentId,
  })
  if (component?.childIds.length) {
    fillInstance(context, instance, componentId, preComputedClones)
    // A swapped icon keeps the stroke overrides of the one that it replaces.
    strokedNodes(graph, instanceId)
      .slice(0, strokeLists.length)
      .forEach(({ id }, index) => {
        updateAsImport(graph, id, { strokes: strokeLists[index] })
      })
  }
  repointClones(context, instanceId, snapshot, preComputedClones)

  context.componentIdRoot.clear()
  pathCaches.siblingCandidates.clear()
  pathCaches.componentDescendants.clear()
}

function strokedNodes(graph: SceneGraph, id: NodeId): SceneNode[] {
  return subtreeNodes(graph, [id]).filter((node) => node.strokes.length > 0)
}

function fieldsKeepingSize(component: SceneNode, instance: SceneNode): NodeChanges {
  const sizeBindings = definedEntries(pickKeys(instance.boundVariables, SIZE_FIELDS))
  return {
    ...copyInstanceSyncedFields(component),
    ...pickKeys(instance, SIZE_FIELDS),
    boundVariables: { ...component.boundVariables, ...sizeBindings },
  }
}

/** The instance's new name; undefined when it keeps its name, as after a rename by the user. */
function nameAfterSwap(
  graph: SceneGraph,
  instance: SceneNode,
  oldRoot: SceneNode,
  component: SceneNode,
): string | undefined {
  const oldName = displayName(graph, oldRoot)
  const isDefaultName = instance.name === oldName || instance.name === oldRoot.name
  return (oldName && isDefaultName && displayName(graph, component)) || undefined
}

/** The component's name, or for a variant the name of its component set. */
function displayName(graph: SceneGraph, component: SceneNode): string {
  const parent = graph.getNode(component.parentId ?? '')
  return parent?.type === 'COMPONENT_SET' ? parent.name : component.name
}
