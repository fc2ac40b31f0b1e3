import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { Blobs } from '../../kiwi/node-change'
import type { ChangeMap } from '../import/change-maps'
import type { AssetKeyMap } from '../values/asset-keys'

/** The state of one `resolveFigInstances` run. */
export interface InstanceResolutionContext {
  graph: SceneGraph
  changeMap: ChangeMap
  guidToNodeId: ReadonlyMap<GuidText, NodeId>
  blobs: Blobs
  assetKeyMap: AssetKeyMap
  /** The default values of the components' properties, by property id. */
  propertyDefaults: ReadonlyMap<GuidText, string>
  /** The run fails when the graph grows beyond this many nodes. */
  nodeLimit: number
  /** The components and imported instances that were reached; false while one is in progress. */
  resolved: Map<NodeId, boolean>
  /** The copies that may differ from their originals, by the instance whose `overrides` say so. */
  editedCopies: Map<SceneNode, SceneNode[]>
}
