/*
 * Sets a component property on an instance and carries the value into the node inside it that
 * refers to the property. The assignment is stored on the instance first. The reference is then
 * found in the main component and matched to its copy in the instance, the copy is changed, and
 * overrides with the same value are recorded on the copy's owner. Without a reference only the
 * assignment is stored.
 */
import { mainComponentOf, originalIdsOf, ownerOf } from '../../../document/graph/instance-links'
import { setOverrides } from '../../../document/graph/own-edits'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { descendantsOf } from '../../../document/graph/traversal'
import {
  type ComponentPropertyReference,
  type InstanceOverrides,
  overrideKeyOf,
} from '../../../document/records/component-fields'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'

/** The node in an instance that shows a property. */
interface ResolvedReference {
  node: SceneNode
  field: ComponentPropertyReference['field']
}

/** Imported documents name a component by its id in the file or by a library key. */
export function findComponentByIdOrKey(graph: SceneGraph, idOrKey: string): NodeId | null {
  // A component's own id wins over a key of another component. A node of another type with this id
  // does not end the search.
  if (graph.getNode(idOrKey)?.type === 'COMPONENT') return idOrKey
  for (const node of graph.getAllNodes()) {
    if (node.type !== 'COMPONENT') continue
    if ([node.source.id, node.componentKey, node.sourceLibraryKey].includes(idOrKey)) return node.id
  }
  return null
}

function resolvePropertyReference(
  graph: SceneGraph,
  instance: SceneNode,
  propertyId: string,
): ResolvedReference | null {
  const component = mainComponentOf(graph, instance)
  const referenceIn = (node: SceneNode) =>
    node.componentPropertyReferences.find((reference) => reference.propertyId === propertyId)
  const source = component && descendantsOf(graph, component.id).find(referenceIn)
  // The copy is recognised by its original ids, because the reference was found on a node of the
  // main component.
  const node =
    source &&
    descendantsOf(graph, instance.id).find((copy) => originalIdsOf(graph, copy).includes(source.id))
  return node ? { node, field: referenceIn(source)!.field } : null
}

/** The overrides that show in files and copies that the property was set. */
function propertyOverrides(
  { node, field }: ResolvedReference,
  value: string,
  swapTarget: SceneNode | undefined,
): InstanceOverrides {
  const key = (name: string) => overrideKeyOf(node.id, name)
  if (field === 'TEXT') return { [key('text')]: value }
  // Only the exact string 'true' shows the node; every other value hides it.
  if (field === 'VISIBLE') return { [key('visible')]: value === 'true' }
  return { [key('componentId')]: value, [key('name')]: swapTarget?.name || undefined }
}

function applyReferencedValue(
  graph: SceneGraph,
  { node, field }: ResolvedReference,
  value: string,
  swapTarget: SceneNode | undefined,
): void {
  // A TEXT reference on a node that is not text changes nothing: no swap target is looked up for
  // it, so the last branch is skipped too.
  if (field === 'TEXT' && node.type === 'TEXT') graph.updateNode(node.id, { text: value })
  else if (field === 'VISIBLE') graph.updateNode(node.id, { visible: value === 'true' })
  else if (swapTarget) graph.swapInstanceComponent(node.id, swapTarget.id)
}

/** Assigns a text, boolean or instance swap property and shows it in the referencing node. */
export function applyInstanceProperty(
  graph: SceneGraph,
  instance: SceneNode,
  propertyId: string,
  value: string,
): void {
  graph.updateNode(instance.id, {
    componentPropertyAssignments: { ...instance.componentPropertyAssignments, [propertyId]: value },
  })
  const reference = resolvePropertyReference(graph, instance, propertyId)
  if (!reference) return
  // Only swaps look for a component, so a text that happens to equal a component's id stays plain
  // text.
  const swapId = reference.field === 'INSTANCE_SWAP' ? findComponentByIdOrKey(graph, value) : null
  const swapTarget = swapId ? graph.getNode(swapId) : undefined
  applyReferencedValue(graph, reference, value, swapTarget)
  const owner = ownerOf(graph, reference.node)
  if (owner) setOverrides(graph, owner, propertyOverrides(reference, value, swapTarget))
}
