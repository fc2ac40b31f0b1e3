import type { Emitter } from '../records/emitter'
import type { NodeId } from '../records/node-id'
import type { PagePoint } from '../records/point'
import type { NodeChanges, NodeLookup, SceneNode, SceneNodeType } from '../records/scene-node'
import type { Variable, VariableCollection } from '../records/variable'
import type { NodeEvents } from './node-events'

/**
 * What the functions behind `SceneGraph` need of it. They create, update and delete through these
 * methods, never directly, because lazy page population wraps them to record what changes.
 */
export interface GraphCore extends NodeLookup {
  nodes: Map<NodeId, SceneNode>
  rootId: NodeId
  variables: Map<string, Variable>
  variableCollections: Map<string, VariableCollection>
  activeMode: Map<string, string>
  instanceIndex: Map<NodeId, Set<NodeId>>
  emitter: Emitter<NodeEvents>
  absPosCache: Map<NodeId, PagePoint>
  sourceMetadataPreservationDepth: number
  positionPreviewVersion: number
  readonly isApplyingLayout: boolean
  clearAbsPosCache(): void
  registerNode(node: SceneNode, parentId: NodeId | null): SceneNode
  createNode(type: SceneNodeType, parentId: NodeId, overrides?: Partial<SceneNode>): SceneNode
  updateNode(id: NodeId, changes: NodeChanges): void
  deleteNode(id: NodeId): void
}
