import type { SceneGraph } from '../../../document/graph/scene-graph'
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
  /** The node of the main component that holds the reference. */
  source: SceneNode
}

/** Imported documents name a component by its id in the file or by a library key. */
export function findComponentByIdOrKey(graph: SceneGraph, idOrKey: string): NodeId | null {
  if (graph.getNode(idOrKey)?.type === 'COMPONENT') return idOrKey
  for (const node of graph.getAllNodes()) {
    if (node.type !== 'COMPONENT') continue
    if ([node.source.id, node.componentKey, node.sourceLibraryKey].includes(idOrKey)) return node.id
  }
  return null
}

/** The child indices that lead to the first descendant with a reference to the property. */
function findReference(
  graph: SceneGraph,
  parent: SceneNode,
  propertyId: string,
): (Omit<ResolvedReference, 'node'> & { path: number[] }) | null {
  for (const [index, source] of graph.getChildren(parent.id).entries()) {
    const own = source.componentPropertyReferences.find((it) => it.propertyId === propertyId)
    const found = own
      ? { source, field: own.field, path: [] }
      : findReference(graph, source, propertyId)
    if (found) return { ...found, path: [index, ...found.path] }
  }
  return null
}

function resolvePropertyReference(
  graph: SceneGraph,
  instance: SceneNode,
  propertyId: string,
): ResolvedReference | null {
  const component = graph.getMainComponent(instance.id)
  const found = component && findReference(graph, component, propertyId)
  if (!found) return null
  let node: SceneNode | undefined = instance
  for (const index of found.path) node &&= graph.getChildren(node.id)[index]
  return node ? { node, field: found.field, source: found.source } : null
}

/** The overrides that keep the next sync from undoing the property's value. */
function propertyOverrides(
  { node, field, source }: ResolvedReference,
  value: string,
  swapTarget: SceneNode | undefined,
): InstanceOverrides {
  const key = (name: string) => overrideKeyOf(node.id, name)
  if (field === 'TEXT') return { [key('text')]: value }
  if (field === 'VISIBLE') return { [key('visible')]: value === 'true' }
  const overrides = { [key('componentId')]: value, [key('sourceComponentId')]: source.id }
  return swapTarget?.name ? { ...overrides, [key('name')]: swapTarget.name } : overrides
}

function applyReferencedValue(
  graph: SceneGraph,
  { node, field }: ResolvedReference,
  value: string,
  swapTarget: SceneNode | undefined,
): void {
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
  const reference = resolvePropertyReference(graph, instance, propertyId)
  const swapId = reference?.field === 'INSTANCE_SWAP' ? findComponentByIdOrKey(graph, value) : null
  const swapTarget = swapId ? graph.getNode(swapId) : undefined
  graph.updateNode(instance.id, {
    componentPropertyAssignments: { ...instance.componentPropertyAssignments, [propertyId]: value },
    overrides: {
      ...instance.overrides,
      ...(reference && propertyOverrides(reference, value, swapTarget)),
    },
  })
  if (reference) applyReferencedValue(graph, reference, value, swapTarget)
}
