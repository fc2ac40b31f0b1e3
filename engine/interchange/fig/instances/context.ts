import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import { valuesEqual } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import type { DerivedTextGlyph } from '../../../document/records/text-style'
import { type GuidText, guidToString } from '../../kiwi/guid'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import type { ComponentPropValue } from '../../kiwi/values'
import type { ChangeMap } from '../import/change-maps'
import { type CloneIndex, createCloneIndex } from './clone-index'
import { isInScope, type Scope } from './scope'
import type { ChildPath } from './tree-walks'

/** The state of one `resolveFigInstances` run. */
export interface InstanceResolutionContext {
  graph: SceneGraph
  changeMap: ChangeMap
  guidToNodeId: ReadonlyMap<GuidText, NodeId>
  nodeIdToGuid: ReadonlyMap<NodeId, GuidText>
  blobs: Blobs
  activeNodeIds: Scope
  /** The run fails when the graph grows beyond this many nodes. */
  nodeLimit: number
  /** The work counted so far by `countWork`. */
  workSteps: number
  overrideKeyToGuid: Map<GuidText, GuidText>
  assetRefToGuid: Map<string, GuidText>
  /** Default values by property id. */
  propDefaults: Map<GuidText, ComponentPropValue>
  propNames: Map<GuidText, string>
  preComputedRoot: Map<NodeId, NodeId>
  preComputedClones: CloneIndex
  /** The cache of `componentRootOf`. */
  componentIdRoot: Map<NodeId, NodeId>
  /** Fields that an override has set; values from the node's source no longer replace them. */
  protectedFields: Map<NodeId, Set<string>>
  /** Nodes whose own imported data differs from their source. */
  kiwiPropertyNodes: Set<NodeId>
  /** Nodes whose outlines came from the file and are neither replaced nor rescaled. */
  geometryOverrideNodes: Set<NodeId>
  /** The glyphs that the file stores for texts inside instances. */
  derivedGlyphs: Map<NodeId, DerivedTextGlyph[]>
  /** The component that each swapped instance was given. */
  swaps: Map<NodeId, NodeId>
  pathCaches: PathCaches
}

/** Caches for resolving override paths. Composite keys are joined by "|". */
interface PathCaches {
  siblingIndices?: Map<GuidText, number>
  childPaths: Map<string, ChildPath | undefined>
  siblingCandidates: Map<string, NodeId[]>
  componentDescendants: Map<string, NodeId>
  pathPrefixes: Map<string, NodeId>
}

export function buildResolutionContext(
  graph: SceneGraph,
  changeMap: ChangeMap,
  guidToNodeId: ReadonlyMap<GuidText, NodeId>,
  blobs: Blobs,
  scope: Scope,
  nodeLimit: number,
): InstanceResolutionContext {
  const context: InstanceResolutionContext = {
    graph,
    changeMap,
    guidToNodeId,
    nodeIdToGuid: new Map(Array.from(guidToNodeId, ([guid, id]) => [id, guid])),
    blobs,
    activeNodeIds: scope,
    nodeLimit,
    workSteps: 0,
    overrideKeyToGuid: new Map(),
    assetRefToGuid: new Map(),
    propDefaults: new Map(),
    propNames: new Map(),
    preComputedRoot: new Map(),
    preComputedClones: createCloneIndex(),
    componentIdRoot: new Map(),
    protectedFields: new Map(),
    kiwiPropertyNodes: new Set(),
    geometryOverrideNodes: new Set(),
    derivedGlyphs: new Map(),
    swaps: new Map(),
    pathCaches: {
      childPaths: new Map(),
      siblingCandidates: new Map(),
      componentDescendants: new Map(),
      pathPrefixes: new Map(),
    },
  }
  for (const [guid, change] of changeMap) indexChange(context, guid, change)
  for (const [guid, id] of guidToNodeId) {
    const [change, node] = [changeMap.get(guid), graph.getNode(id)]
    if (!change || !node) continue
    const source = graph.getMainComponent(id)
    if (source && differsFromSource(change, node, source)) context.kiwiPropertyNodes.add(id)
    if (hasOutlines(change)) context.geometryOverrideNodes.add(id)
  }
  return context
}

function indexChange(context: InstanceResolutionContext, guid: GuidText, change: NodeChange): void {
  const { overrideKey, key, version } = change
  if (overrideKey) context.overrideKeyToGuid.set(guidToString(overrideKey), guid)
  if (key !== undefined) {
    context.assetRefToGuid.set(key, guid)
    if (version !== undefined) context.assetRefToGuid.set(`${key}@${version}`, guid)
  }
  for (const { id, initialValue, name } of change.componentPropDefs ?? []) {
    if (id && initialValue) context.propDefaults.set(guidToString(id), initialValue)
    if (id && name) context.propNames.set(guidToString(id), name)
  }
}

function differsFromSource(change: NodeChange, node: SceneNode, source: SceneNode): boolean {
  const hasCorners = (change.cornerRadius ?? change.rectangleCornerRadiiIndependent) !== undefined
  const hasText = change.textData !== undefined && node.type === 'TEXT' && source.type === 'TEXT'
  return (
    (hasCorners && node.cornerRadius !== source.cornerRadius) ||
    (change.visible === false && source.visible) ||
    (change.fillPaints !== undefined && !valuesEqual(node.fills, source.fills)) ||
    (change.strokePaints !== undefined && !valuesEqual(node.strokes, source.strokes)) ||
    (hasText && node.text !== source.text)
  )
}

export function hasOutlines({ fillGeometry, strokeGeometry }: NodeChange): boolean {
  return Boolean(fillGeometry?.length || strokeGeometry?.length)
}

/** The imported instances in scope with their changes, in message order. */
export function importedInstances(context: InstanceResolutionContext): [NodeId, NodeChange][] {
  return [...context.changeMap].flatMap(([guid, change]) => {
    const id = change.type === 'INSTANCE' && context.guidToNodeId.get(guid)
    const isActive = id && context.graph.getNode(id) && isInScope(context.activeNodeIds, id)
    return isActive ? [[id, change]] : []
  })
}

export function changeOfNode(
  context: InstanceResolutionContext,
  id: NodeId,
): NodeChange | undefined {
  return context.changeMap.get(context.nodeIdToGuid.get(id) ?? '')
}

export function isProtected(
  context: InstanceResolutionContext,
  id: NodeId,
  field: string,
): boolean {
  return context.protectedFields.get(id)?.has(field) ?? false
}
