import { originalIdOf, ownerOf } from '../../../document/graph/instance-links'
import { closestNode, descendantsOf } from '../../../document/graph/traversal'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { InstanceResolutionContext, LayerIndex, OwnLayers } from './context'
import { addEntry, mergeOverrides, type StoredOverrides } from './stored-overrides'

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
  const layers = ownLayersOf(context, component).byKey
  const exact = new Map<SceneNode, StoredOverrides[]>()
  const guessed = new Map<SceneNode, StoredOverrides[]>()
  const strays: [GuidText, StoredOverrides][] = []
  function visit(entries: ReadonlyMap<GuidText, StoredOverrides>): void {
    for (const [key, entry] of entries) {
      const layer = layers.get(key)
      if (!layer) {
        strays.push([key, entry])
        continue
      }
      addEntry(exact, layer, entry)
      if (layer.type !== 'INSTANCE' && entry.below) visit(entry.below)
    }
  }
  visit(below)
  for (const [key, entry] of strays) {
    const holders = holdersIn(context, component)
    const isInside = holders.has(key)
    const named = layerNamed(context, key)
    const layer = isInside ? holders.get(key) : layerLike(context, layers, named)
    if (layer) addEntry(guessed, layer, isInside ? { below: new Map([[key, entry]]) } : entry)
    // This may add further strays.
    if (!isInside && named && named.type !== 'INSTANCE' && entry.below) visit(entry.below)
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

function holdersIn(
  { graph, holders }: InstanceResolutionContext,
  component: SceneNode,
): LayerIndex {
  const index = holders.get(component) ?? indexHolders(graph, component)
  holders.set(component, index)
  return index
}

/**
 * The component's own layers by GUID and override key, by type and name if that is unique, and
 * instances also by their order among those of the same name.
 */
function indexOwnLayers(graph: NodeLookup, component: SceneNode): OwnLayers {
  const index = new Map<string, SceneNode | null>()
  const orderKeys = new Map<SceneNode, string>()
  const layers = descendantsOf(graph, component.id).filter(({ source }) => source.id)
  for (const layer of layers) {
    index.set(layer.source.id!, layer)
    const name = nameKeyOf(layer)
    index.set(name, index.has(name) ? null : layer)
  }
  const counts = new Map<string, number>()
  for (const layer of layers.toSorted((a, b) => a.y - b.y || a.x - b.x)) {
    if (layer.type !== 'INSTANCE') continue
    const name = nameKeyOf(layer)
    const position = counts.get(name) ?? 0
    counts.set(name, position + 1)
    orderKeys.set(layer, `${position} ${name}`)
    index.set(`${position} ${name}`, layer)
  }
  // An override key may also be the GUID of another layer. Paths mean the key.
  for (const layer of layers) if (layer.overrideKey) index.set(layer.overrideKey, layer)
  return { byKey: index, orderKeys }
}

/** The nested instances by the key of each layer in them, null for one that several layers have. */
function indexHolders(graph: NodeLookup, component: SceneNode): LayerIndex {
  const index = new Map<string, SceneNode | null>()
  for (const holder of descendantsOf(graph, component.id)) {
    if (!holder.source.id || holder.type !== 'INSTANCE') continue
    for (const copy of descendantsOf(graph, holder.id)) {
      for (const key of keysOf(importedOriginalOf(graph, copy)))
        index.set(key, index.has(key) ? null : holder)
    }
  }
  return index
}

/** The layer that stands for one of another component, such as the second of three tabs. */
function layerLike(
  context: InstanceResolutionContext,
  layers: LayerIndex,
  named: SceneNode | undefined,
): SceneNode | null | undefined {
  const only = layers.get(nameKeyOf(named))
  if (only || named?.type !== 'INSTANCE') return only
  const other = closestNode(context.graph, named.id, ({ type }) => type === 'COMPONENT')
  return other && layers.get(ownLayersOf(context, other).orderKeys.get(named) ?? '')
}

function layerNamed(
  { graph, guidToNodeId, overrideKeys }: InstanceResolutionContext,
  key: GuidText,
): SceneNode | undefined {
  return graph.getNode(guidToNodeId.get(overrideKeys.get(key) ?? key) ?? '')
}

function keysOf(layer: SceneNode | undefined): Set<GuidText> {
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
