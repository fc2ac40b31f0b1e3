import { originalIdOf, ownerOf } from '../../../document/graph/instance-links'
import { closestNode, descendantsOf } from '../../../document/graph/traversal'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { InstanceResolutionContext, NestedLayers, OwnLayers } from './context'
import {
  addEntry,
  mergeOverrides,
  type StoredOverrides,
  withoutInherited,
} from './stored-overrides'

/**
 * What a file stores for the layers of a component, by imported layer. A path names each nested
 * instance on the way and then the layer. Some also list frames, leave out an instance, or name a
 * layer of another component, which the instance had before.
 */
export function locateOverrides(
  context: InstanceResolutionContext,
  component: SceneNode,
  { below }: StoredOverrides = {},
): ReadonlyMap<SceneNode, StoredOverrides> {
  if (!below?.size) return new Map()
  const layers = ownLayersOf(context, component)
  const exact = new Map<SceneNode, StoredOverrides[]>()
  const guessed = new Map<SceneNode, StoredOverrides[]>()
  const strays: [GuidText, StoredOverrides][] = []
  function visit(entries: ReadonlyMap<GuidText, StoredOverrides>): void {
    for (const [key, entry] of entries) {
      const layer = layers.byGuid.get(key)
      if (!layer) {
        strays.push([key, entry])
        continue
      }
      addEntry(exact, layer, entry)
      if (layer.type !== 'INSTANCE' && entry.below) visit(entry.below)
    }
  }
  visit(below)
  for (const [key, stored] of strays) {
    const { holders, repeated } = nestedLayersOf(context, component)
    const holder = holders.get(key)
    // What a component stores for a replaced layer is meant for none of several others.
    const entry = repeated.has(key) ? withoutInherited(stored, context.propertyDefaults) : stored
    const named = layerNamed(context, key)
    const layer = holder ?? layerLike(context, layers, named)
    if (layer) addEntry(guessed, layer, holder ? { below: new Map([[key, entry]]) } : entry)
    // This may add further strays.
    if (!holder && named && named.type !== 'INSTANCE' && entry.below) visit(entry.below)
  }
  return new Map(
    Array.from(new Set([...guessed.keys(), ...exact.keys()]), (layer) => [
      layer,
      // An exact path wins.
      mergeOverrides([...(guessed.get(layer) ?? []), ...(exact.get(layer) ?? [])]),
    ]),
  )
}

function ownLayersOf(
  { graph, ownLayers }: InstanceResolutionContext,
  component: SceneNode,
): OwnLayers {
  const layers = ownLayers.get(component) ?? indexOwnLayers(graph, component)
  ownLayers.set(component, layers)
  return layers
}

function nestedLayersOf(
  { graph, nestedLayers }: InstanceResolutionContext,
  component: SceneNode,
): NestedLayers {
  const layers = nestedLayers.get(component) ?? indexNestedLayers(graph, component)
  nestedLayers.set(component, layers)
  return layers
}

function indexOwnLayers(graph: NodeLookup, component: SceneNode): OwnLayers {
  const byGuid = new Map<GuidText, SceneNode>()
  const byName = new Map<string, SceneNode[]>()
  const places = new Map<SceneNode, number>()
  const layers = descendantsOf(graph, component.id).filter(({ source }) => source.id)
  for (const layer of layers) byGuid.set(layer.source.id!, layer)
  // An override key may also be the GUID of another layer. Paths mean the key.
  for (const layer of layers) if (layer.overrideKey) byGuid.set(layer.overrideKey, layer)
  for (const layer of layers.toSorted((a, b) => a.y - b.y || a.x - b.x)) {
    const name = nameKeyOf(layer)
    const namesakes = byName.get(name) ?? []
    places.set(layer, namesakes.length)
    namesakes.push(layer)
    byName.set(name, namesakes)
  }
  return { byGuid, byName, places }
}

function indexNestedLayers(graph: NodeLookup, component: SceneNode): NestedLayers {
  const direct = new Map<GuidText, SceneNode>()
  const nested = new Map<GuidText, SceneNode>()
  const originals = new Map<GuidText, SceneNode | undefined>()
  const repeated = new Set<GuidText>()
  for (const holder of descendantsOf(graph, component.id)) {
    if (!holder.source.id || holder.type !== 'INSTANCE') continue
    for (const copy of descendantsOf(graph, holder.id)) {
      const instance = closestNode(graph, copy.parentId!, ({ type }) => type === 'INSTANCE')
      const index = instance === holder ? direct : nested
      const original = importedOriginalOf(graph, copy)
      for (const key of guidsOf(original)) {
        // Only the same layer counts as repeated: another one's GUID may equal this key.
        if (!originals.has(key)) originals.set(key, original)
        else if (originals.get(key) === original) repeated.add(key)
        if (!index.has(key)) index.set(key, holder)
      }
    }
  }
  // A path more likely leaves out one instance than several.
  return { holders: new Map([...nested, ...direct]), repeated }
}

/** The layer that stands for one of another component, such as the second of three tabs. */
function layerLike(
  context: InstanceResolutionContext,
  { byName }: OwnLayers,
  named: SceneNode | undefined,
): SceneNode | undefined {
  const namesakes = byName.get(nameKeyOf(named)) ?? []
  if (namesakes.length === 1) return namesakes[0]
  if (named?.type !== 'INSTANCE') return undefined
  const other = closestNode(context.graph, named.id, ({ type }) => type === 'COMPONENT')
  return other && namesakes[ownLayersOf(context, other).places.get(named) ?? -1]
}

function layerNamed(
  { graph, guidToNodeId, overrideKeys }: InstanceResolutionContext,
  key: GuidText,
): SceneNode | undefined {
  return graph.getNode(guidToNodeId.get(overrideKeys.get(key) ?? key) ?? '')
}

function guidsOf(layer: SceneNode | undefined): Set<GuidText> {
  const keys = [layer?.source.id, layer?.overrideKey]
  return new Set(keys.filter((key) => typeof key === 'string'))
}

function nameKeyOf(layer: SceneNode | undefined): string {
  return layer ? `${layer.type} ${layer.name}` : ''
}

/** The imported node that a node stands for: itself, or the one that it was copied from. */
export function importedOriginalOf(graph: NodeLookup, node: SceneNode): SceneNode | undefined {
  if (node.source.id) return node
  const owner = ownerOf(graph, node)
  const original = owner && graph.getNode(originalIdOf(graph, owner, node) ?? '')
  return original && importedOriginalOf(graph, original)
}
