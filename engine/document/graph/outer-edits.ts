import type { NodeId } from '../records/node-id'
import { valuesEqual } from '../records/plain-data'
import type { NodeChanges, NodeFields, NodeLookup, SceneNode } from '../records/scene-node'
import { contentFieldsOf } from './inherited-fields'
import { followsComponent, originalIdsOf, ownerOf } from './instance-links'
import { copyFieldValues, INSTANCE_SYNCED_FIELDS } from './synced-fields'
import { ancestorsOf, descendantsOf, existingNodes, isDescendant } from './traversal'

// In the example of `instance-links.ts`, Card sets the label of its button to "Buy". The button on the
// page copies that from its original. Once the user makes it follow the component Link instead, its
// layers have no originals in Card. "Buy" is then an outer edit: it goes to the text of Link that shows
// the same property as the label or has its name.

/** What the components around an instance edited in it, by the node of its own component. */
export type OuterEdits = ReadonlyMap<NodeId, NodeChanges>

/** The keys in the owner's overrides that concern the node or its content. Others may be included. */
export type FindOverrideKeys = (owner: SceneNode, node: SceneNode) => readonly string[]

export function outerEditsOf(
  graph: NodeLookup,
  instance: SceneNode,
  findOverrideKeys: FindOverrideKeys = ({ overrides }) => Object.keys(overrides),
): OuterEdits {
  const edits = new Map<NodeId, NodeChanges>()
  const component = graph.getNode(instance.componentId ?? '')
  if (!component) return edits
  const replaced = existingNodes(graph, originalIdsOf(graph, instance))
  const [nearest] = replaced
  // An outer component's edits win.
  for (const original of replaced.toReversed()) {
    for (const [node, fields] of editsInside(graph, original, findOverrideKeys)) {
      const target = node === original ? component : counterpart(graph, node, original, component)
      if (!target) continue
      const inherited = node === original ? INSTANCE_SYNCED_FIELDS : contentFieldsOf(graph, node)
      // Where components contain each other, an edit may not have reached the nearest original.
      const hasArrived = (field: keyof NodeFields) =>
        node !== original || valuesEqual(node[field], nearest?.[field])
      const changed = inherited.filter((field) => fields.has(field) && hasArrived(field))
      edits.set(target.id, { ...edits.get(target.id), ...copyFieldValues(node, changed) })
    }
  }
  return edits
}

/** The node of the component with the edits that apply to it. */
export function withOuterEdits(edits: OuterEdits, original: SceneNode): SceneNode {
  const changes = edits.get(original.id)
  return changes ? Object.assign({ ...original }, changes) : original
}

/** The edited fields of a nested instance and its content, by node. */
function editsInside(
  graph: NodeLookup,
  instance: SceneNode,
  findOverrideKeys: FindOverrideKeys,
): Map<SceneNode, Set<keyof NodeFields>> {
  const owner = followsComponent(graph, instance) ? instance : ownerOf(graph, instance)
  const edits = new Map<SceneNode, Set<keyof NodeFields>>()
  for (const key of owner ? findOverrideKeys(owner, instance) : []) {
    const separator = key.lastIndexOf(':')
    const node = separator < 0 ? owner : graph.getNode(key.slice(0, separator))
    if (!node || !isDescendant(graph, node.id, instance.id)) continue
    const field = key.slice(separator + 1) as keyof NodeFields
    const fields = edits.get(node) ?? new Set()
    edits.set(node, fields.add(field))
    if (field === 'text') fields.add('styleRuns')
  }
  return edits
}

/** The component's layer that shows the same property, or else has the same name. */
function counterpart(
  graph: NodeLookup,
  node: SceneNode,
  instance: SceneNode,
  component: SceneNode,
): SceneNode | undefined {
  const propertyIds = node.componentPropertyReferences.map(({ propertyId }) => propertyId)
  const nesting = nestingOf(graph, node, instance)
  const candidates = descendantsOf(graph, component.id).filter(
    (it) => it.type === node.type && nestingOf(graph, it, component) === nesting,
  )
  return (
    candidates.find((it) =>
      it.componentPropertyReferences.some(({ propertyId }) => propertyIds.includes(propertyId)),
    ) ?? candidates.find(({ name }) => name === node.name)
  )
}

/** The names of the instances around a layer. */
function nestingOf(graph: NodeLookup, layer: SceneNode, root: SceneNode): string {
  const ancestors = ancestorsOf(graph, layer.id)
  const instances = ancestors
    .slice(0, ancestors.indexOf(root))
    .filter(({ type }) => type === 'INSTANCE')
  return instances.map(({ name }) => name).join('/')
}
