import { ancestorsOf, descendantsOf } from '../../../document/graph/traversal'
import { overrideKeyOf } from '../../../document/records/component-fields'
import { keysOf, omitKeys } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import { checkNestingDepth } from '../../nesting-limit'
import { resolveMainComponent } from '../values/main-component'
import { assignedProperties } from './component-properties'
import type { InstanceResolutionContext } from './context'
import { copyFields, type Original, overrideChanges } from './copy-fields'
import { assertWithinNodeLimit } from './node-limit'
import { overridesFor, readStoredOverrides, type StoredOverrides } from './stored-overrides'
import { swapTarget, swapUpdates } from './swap-instance'
import { symbolOverrideProps } from './symbol-override-props'

interface Content {
  /** The component, or the instance inside another component that a nested instance copies. */
  source: SceneNode
  /** How the content differs from the source's. */
  stored: StoredOverrides | undefined
  /** The enclosing instance that has a component of its own. It records swaps. */
  owner: SceneNode
  depth: number
}

/** Fills the instances inside a component. False while that is in progress. */
export function resolveComponent(
  context: InstanceResolutionContext,
  component: SceneNode,
): boolean {
  const { graph, resolved } = context
  const known = resolved.get(component.id)
  if (known !== undefined) return known
  resolved.set(component.id, false)
  for (const node of descendantsOf(graph, component.id)) resolveInstance(context, node)
  resolved.set(component.id, true)
  return true
}

/** Fills an imported instance. Other nodes are ignored. */
export function resolveInstance(context: InstanceResolutionContext, instance: SceneNode): void {
  const { graph, changeMap, resolved } = context
  const change = changeMap.get(instance.source.id ?? '')
  if (instance.type !== 'INSTANCE' || !change || resolved.has(instance.id)) return
  resolved.set(instance.id, true)
  const source = graph.getMainComponent(instance.id)
  const children = graph.getChildren(instance.id)
  if (!source || children.some((child) => child.source.format)) return
  // An edit of the component may have filled the instance already, without what the file stores.
  for (const { id } of children) graph.deleteNode(id)
  const stored = readStoredOverrides(change)
  // An override of the instance itself repeats its change, except for values that this omits.
  for (const override of overridesFor(graph, stored, source)?.overrides ?? []) {
    const props = symbolOverrideProps(omitKeys(override, keysOf(change)), instance)
    graph.updateNode(instance.id, overrideChanges(instance, props))
  }
  fillInstance(context, instance, {
    source,
    stored,
    owner: instance,
    depth: ancestorsOf(graph, instance.id).length,
  })
}

/** Creates each node once, with its final values. */
function fillInstance(
  context: InstanceResolutionContext,
  instance: SceneNode,
  { source, stored, owner, depth }: Content,
): void {
  const { graph, nodeLimit } = context
  const component = graph.getNode(resolveMainComponent(graph, source.id))
  // An instance inside its own component would copy itself without end.
  if (!component || !resolveComponent(context, component)) return

  function copyChildren(parent: SceneNode, copiedParent: SceneNode, childDepth: number): void {
    checkNestingDepth(childDepth)
    for (const node of graph.getChildren(parent.id))
      copyNode({ node, parent, copiedParent }, childDepth)
  }

  function copyNode(original: Original, childDepth: number): void {
    const { node, copiedParent } = original
    const own = overridesFor(graph, stored, node)
    const { changes, swapGuid } = assignedProperties(graph, node, component!, stored?.assignments)
    const swappedTo = swapTarget(context, node, own?.swapGuid ?? swapGuid)
    if (swappedTo) Object.assign(changes, swapUpdates(graph, node, swappedTo))
    const fields = copyFields(context, original, changes, own)
    const copy = graph.createNode(node.type, copiedParent.id, fields)
    assertWithinNodeLimit(graph.nodes.size, nodeLimit)
    if (copy.type !== 'INSTANCE') copyChildren(node, copy, childDepth + 1)
    else if (!swappedTo) {
      fillInstance(context, copy, { source: node, stored: own, owner, depth: childDepth })
    } else {
      owner.overrides[overrideKeyOf(copy.id, 'componentId')] = swappedTo.id
      owner.overrides[overrideKeyOf(copy.id, 'sourceComponentId')] = node.id
      // The other component has none of the values that the original was assigned.
      const differences = { ...own, assignments: copy.componentPropertyAssignments }
      const content = { source: swappedTo, stored: differences, owner: copy, depth: childDepth }
      fillInstance(context, copy, content)
    }
  }

  copyChildren(source, instance, depth + 1)
}
