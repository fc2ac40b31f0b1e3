import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { Blobs } from '../../kiwi/node-change'
import type { ChangeMap } from '../import/change-maps'
import type { AssetKeyMap } from '../values/asset-keys'
import type { StoredOverrides } from './stored-overrides'

/** Imported layers by GUID and by override key. */
export type LayersByGuid = ReadonlyMap<GuidText, SceneNode>

/** The imported layers of a component, without the content of its instances. */
export interface OwnLayers {
  byGuid: LayersByGuid
  /** By type and name, from top to bottom. */
  byName: ReadonlyMap<string, readonly SceneNode[]>
  /** Each layer's index in its list in `byName`. */
  places: ReadonlyMap<SceneNode, number>
}

/** The layers inside a component's nested instances. */
export interface NestedLayers {
  /** The first nested instance that contains each layer. */
  holders: LayersByGuid
  /** The layers that are there several times. */
  repeated: ReadonlySet<GuidText>
}

/** The state of one `resolveFigInstances` run. */
export interface InstanceResolutionContext {
  graph: SceneGraph
  changeMap: ChangeMap
  guidToNodeId: ReadonlyMap<GuidText, NodeId>
  blobs: Blobs
  assetKeyMap: AssetKeyMap
  /** The default values of the components' properties, by property id. */
  propertyDefaults: ReadonlyMap<GuidText, string>
  /** The GUIDs of the changes that have an override key, by that key. */
  overrideKeys: ReadonlyMap<GuidText, GuidText>
  /** The run fails when the graph grows beyond this many nodes, `repeatedOverrides` included. */
  nodeLimit: number
  /** How many overrides of a component were applied again, in the instances that swap its content. */
  repeatedOverrides: number
  /** The components and imported instances that were reached; false while one is in progress. */
  resolved: Map<NodeId, boolean>
  /** The caches of `locateOverrides`, by component. */
  ownLayers: Map<SceneNode, OwnLayers>
  nestedLayers: Map<SceneNode, NestedLayers>
  /** The caches of `replacedOverrides`. */
  overridesInside: Map<SceneNode, StoredOverrides>
  located: Map<StoredOverrides, ReadonlyMap<SceneNode, StoredOverrides>>
  /** The copies that may differ from their originals, by the instance whose `overrides` say so. */
  editedCopies: Map<SceneNode, SceneNode[]>
}
