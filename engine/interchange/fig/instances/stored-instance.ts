import type { SceneNode } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import type { InstanceResolutionContext } from './context'
import { readStoredOverrides, type StoredOverrides, withSelfOverrides } from './stored-overrides'

/** The change that an instance was imported from, if its component exists. */
export function storedInstanceOf(
  { graph, changeMap, guidToNodeId }: InstanceResolutionContext,
  { id, type, source }: SceneNode,
): NodeChange | undefined {
  // A node that was pasted may have the GUID of another node of the file.
  const isImported = type === 'INSTANCE' && guidToNodeId.get(source.id ?? '') === id
  return isImported && graph.getMainComponent(id) ? changeMap.get(source.id ?? '') : undefined
}

/** What a file stores for an instance and its content. */
export function readInstanceOverrides(
  { graph, propertyDefaults }: InstanceResolutionContext,
  instance: SceneNode,
  change: NodeChange,
): StoredOverrides {
  const stored = readStoredOverrides(change, propertyDefaults)
  return withSelfOverrides(stored, graph.getMainComponent(instance.id))
}
