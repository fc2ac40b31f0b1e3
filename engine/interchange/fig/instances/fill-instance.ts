/*
 * Expands imported instances by cloning the content of their component, with overrides, property
 * assignments and swaps already applied. Control alternates between two recursions: a component is
 * resolved by filling the instances inside it, and filling an instance first resolves the
 * component that it copies. The resolved map in the context is shared by both and ends cycles.
 * While copying, overrides are passed down one nested instance at a time, and the differences are
 * recorded on the owner.
 */
import { mainComponentOf } from '../../../document/graph/instance-links'
import { ancestorsOf, descendantsOf } from '../../../document/graph/traversal'
import { overrideKeyOf } from '../../../document/records/component-fields'
import { isEmpty, keysOf, omitKeys } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { checkNestingDepth } from '../../nesting-limit'
import { assignedProperties, switchedByName } from './component-properties'
import type { InstanceResolutionContext } from './context'
import { copyFields, overrideChanges } from './copy-fields'
import { importedOriginalOf, locateOverrides } from './locate-overrides'
import { assertWithinNodeLimit } from './node-limit'
import { replacedOverrides } from './replaced-overrides'
import { readInstanceOverrides, storedInstanceOf } from './stored-instance'
import { mergeOverrides, type StoredOverrides, withSelfOverrides } from './stored-overrides'
import { swapTarget, swapUpdates } from './swap-instance'
import { symbolOverrideProps } from './symbol-override-props'

interface Content {
  /** The component, or the instance inside another component that a nested instance copies. */
  source: SceneNode
  /** How the content differs from the source's. */
  stored: StoredOverrides | undefined
  /** The enclosing instance that has a component of its own. It records swaps. */
  owner: SceneNode
  /**
   * Depth of the instance being filled, counted in ancestors. Its children are checked at one
   * more.
   */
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
  // Must be set before the loop. An instance further down that leads back to this component then
  // gets false and stays empty, where it would otherwise recurse forever.
  resolved.set(component.id, false)
  for (const node of descendantsOf(graph, component.id)) resolveInstance(context, node)
  resolved.set(component.id, true)
  return true
}

/** Fills an empty imported instance. Other nodes are ignored. */
export function resolveInstance(context: InstanceResolutionContext, instance: SceneNode): void {
  const { graph, resolved } = context
  const change = storedInstanceOf(context, instance)
  // An instance that has children counts as filled, so filling it again would duplicate its
  // content.
  if (!change || instance.childIds.length > 0 || resolved.has(instance.id)) return
  resolved.set(instance.id, true)
  const component = graph.getMainComponent(instance.id)!
  const stored = readInstanceOverrides(context, instance, change)
  const swappedTo = swapTarget(context, instance, stored.swapGuid)
  if (swappedTo) graph.updateNode(instance.id, { componentId: swappedTo.id })
  // An override of the instance itself repeats its change, except for values that this omits.
  for (const override of stored.overrides ?? []) {
    const omitted = symbolOverrideProps(omitKeys(override, keysOf(change)), instance)
    const overrides = { ...instance.overrides }
    // Marks the fields of the whole override, including those left out of the update above because
    // the change already supplies them.
    for (const field of keysOf(symbolOverrideProps(override, instance))) overrides[field] = true
    graph.updateNode(instance.id, {
      ...overrideChanges(instance, omitted),
      ...(override.componentPropAssignments && {
        componentPropertyAssignments: { ...stored.assignments },
      }),
      overrides,
    })
  }
  fillInstance(context, instance, {
    source: swappedTo ?? component,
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
  // Children are copied from the source, but override paths and properties refer to the component,
  // so a nested instance needs both.
  const component = source.type === 'INSTANCE' ? mainComponentOf(graph, source) : source
  // An instance inside its own component would copy itself without end.
  if (!component || !resolveComponent(context, component)) return
  // Nested instances with the same owner append to this one list. A swapped copy is an owner
  // itself and starts its own.
  const editedCopies = context.editedCopies.get(owner) ?? []
  context.editedCopies.set(owner, editedCopies)
  const storedByLayer = locateOverrides(context, component, stored)

  function copyChildren(from: SceneNode, to: SceneNode, childDepth: number): void {
    checkNestingDepth(childDepth)
    for (const node of graph.getChildren(from.id)) copyNode(node, to, childDepth)
  }

  function copyNode(node: SceneNode, parent: SceneNode, childDepth: number): void {
    const layer = storedByLayer.size > 0 ? importedOriginalOf(graph, node) : undefined
    let own = layer && storedByLayer.get(layer)
    if (own && node.type === 'INSTANCE') own = withSelfOverrides(own, mainComponentOf(graph, node))
    const { changes, swapGuid } = assignedProperties(node, stored?.assignments)
    // A swap stored for this very layer takes precedence over one that comes from an assigned
    // property.
    const swappedTo = swapTarget(context, node, own?.swapGuid ?? swapGuid)
    if (swappedTo) {
      Object.assign(changes, swapUpdates(graph, node, swappedTo))
      if (node.componentPropertyReferences.length === 0) {
        const name = changes.name ?? node.name
        Object.assign(changes, switchedByName(graph, component!, name, stored?.assignments))
      }
      // What was stored for the replaced content is merged first, so the layer's own overrides win
      // over it.
      own = withSelfOverrides(
        mergeOverrides([replacedOverrides(context, node), own ?? {}]),
        swappedTo,
      )
    }
    const { fields, overridden, isScaledWithContent } = copyFields(
      context,
      node,
      parent,
      changes,
      own,
    )
    const copy = graph.createNode(fields.type, parent.id, fields)
    // Inherited overrides count towards the limit together with the nodes, because they are
    // repeated for each copy and use memory even when few nodes result.
    context.repeatedOverrides += own?.inherited?.length ?? 0
    assertWithinNodeLimit(graph.nodes.size + context.repeatedOverrides, nodeLimit)
    // Lists copies that differ from their original through an override, derived data, scaling or a
    // property. Plain clones are left out.
    if (own?.overrides || own?.derived || isScaledWithContent || !isEmpty(changes))
      editedCopies.push(copy)
    keepOverridden(owner, copy, overridden)
    if (copy.type !== 'INSTANCE') copyChildren(node, copy, childDepth + 1)
    else if (!swappedTo) {
      // The instance inside the component is already filled, since its component was resolved
      // first. It serves as the source, so edits made there carry over, and the owner stays the
      // same.
      fillInstance(context, copy, { source: node, stored: own, owner, depth: childDepth })
    } else {
      // From here on the copy owns its content, so its overridden fields are marked on itself as
      // well. The swap is recorded on the outer owner, along with the node that was replaced.
      for (const field of keysOf(overridden)) copy.overrides[field] = true
      owner.overrides[overrideKeyOf(copy.id, 'componentId')] = swappedTo.id
      owner.overrides[overrideKeyOf(copy.id, 'sourceComponentId')] = node.id
      // The other component has none of the values that the original was assigned.
      const differences = { ...own, assignments: copy.componentPropertyAssignments }
      const content = { source: swappedTo, stored: differences, owner: copy, depth: childDepth }
      fillInstance(context, copy, content)
    }
  }

  // Runs after the component is resolved and the overrides are located. Copying earlier would
  // clone nested instances that are still empty.
  copyChildren(source, instance, depth + 1)
}

/** Lets stored values survive a change of the component, even if both are the same now. */
function keepOverridden(owner: SceneNode, copy: SceneNode, overridden: NodeChanges): void {
  for (const field of keysOf(overridden)) {
    const value = copy[field]
    // An opacity of 0.5 is recorded as 0.5, but a list of fills as true. Null also becomes true,
    // as its type is object.
    owner.overrides[overrideKeyOf(copy.id, field)] = typeof value === 'object' ? true : value
  }
}
