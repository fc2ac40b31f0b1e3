/*
 * Turns a flat list of decoded node changes into nodes under a given parent. The nodes are built
 * in a staging graph, where instances are resolved against components that came along on internal
 * pages. Those components are then deleted, and instances left empty without a component become
 * frames. Only the finished top-level subtrees are restored into the real graph, so the creation,
 * resolution, deletion and restore steps must keep their order.
 */
import { SceneGraph } from '../../../document/graph/scene-graph'
import { restoreSubtree } from '../../../document/graph/subtree-snapshot'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { pickKeys } from '../../../document/records/plain-data'
import type { GuidText } from '../../kiwi/guid'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import { type ChangeMaps, indexFigChanges, parentChangeOf } from '../import/change-maps'
import { type FigImport, importFigNode, remapInstanceComponentIds } from '../import/create-nodes'
import { resolveFigInstances } from '../instances/resolve-fig-instances'

/**
 * Nodes of these types are not created, but their children can be: partitionTopLevelFigChanges
 * treats a child of a skipped node as a root.
 */
const SkippedFigNodeTypes = new Set([
  'DOCUMENT',
  'CANVAS',
  'VARIABLE_SET',
  'VARIABLE',
  'VARIABLE_COLLECTION',
  'STYLE',
  'STYLE_SET',
  'INTERNAL_ONLY_NODE',
  'WIDGET',
  'STAMP',
  'STICKY',
  'SHAPE_WITH_TEXT',
  'CONNECTOR',
  'CODE_BLOCK',
  'TABLE_NODE',
  'TABLE_CELL',
  'SECTION_OVERLAY',
  'SLIDE',
])

function isSkipped({ type = '' }: NodeChange): boolean {
  // A change without a type becomes '', which is not in the set, so it is not skipped.
  return SkippedFigNodeTypes.has(type)
}

/** Creates the pasted nodes under the parent and returns the ids of the top-level ones. */
export function nodeChangesToScene(
  changes: readonly NodeChange[],
  graph: SceneGraph,
  parentId: NodeId,
  offsetX = 0,
  offsetY = 0,
  blobs: Blobs = [],
): NodeId[] {
  const staging = createStagingGraph(graph)
  const run: FigImport = {
    ...indexFigChanges(changes),
    graph: staging,
    blobs,
    guidToNodeId: new Map(),
    visited: new Set(),
    isSkipped,
  }
  const create = (guids: GuidText[]) =>
    guids.flatMap((guid) => importFigNode(run, guid, staging.rootId) ?? [])
  const { topLevel, internal } = partitionTopLevelFigChanges(run)
  // Internal pages carry the components that the pasted instances are filled from.
  const internalIds = create(internal)
  const topLevelIds = create(topLevel)

  // Both create calls come first, so that an instance can refer to a component whichever of the
  // two lists held it.
  remapInstanceComponentIds(run)
  resolveFigInstances(staging, run.changeMap, run.guidToNodeId, blobs)
  // Deleting before resolution would leave the instances nothing to be filled from.
  for (const id of internalIds) staging.deleteNode(id)
  demoteOrphanInstances(staging, run.guidToNodeId.values())

  for (const node of existingNodes(staging, topLevelIds)) {
    // Only the roots are shifted; their descendants are restored from the staging nodes as they
    // are.
    const placed = { ...node, x: node.x + offsetX, y: node.y + offsetY }
    restoreSubtree(graph, placed, parentId, staging.nodes)
  }
  return topLevelIds
}

/** A scratch graph to resolve the pasted instances in: their components don't stay. */
function createStagingGraph(document: SceneGraph): SceneGraph {
  const staging = new SceneGraph()
  // Ids come from the document's own generator, so the staged nodes can move there under ids that
  // don't clash.
  staging.generateNodeId = () => document.generateNodeId()
  return Object.assign(
    staging,
    pickKeys(document, ['variables', 'variableCollections', 'activeMode']),
  )
}

/** The GUIDs of the internal-only pages and of everything on them. */
export function findInternalFigCanvases({ changeMap, childrenMap }: ChangeMaps): Set<GuidText> {
  const guids = new Set<GuidText>()
  for (const [guid, { type, internalOnly }] of changeMap) {
    if (type === 'CANVAS' && internalOnly) guids.add(guid)
  }
  // A Set's iterator also reaches entries added during the loop, so this walks whole subtrees:
  // page A adds B, and visiting B adds its child C. A repeated GUID is not visited again.
  for (const guid of guids) for (const child of childrenMap.get(guid) ?? []) guids.add(child)
  return guids
}

export function partitionTopLevelFigChanges(maps: ChangeMaps) {
  const internalGuids = findInternalFigCanvases(maps)
  const topLevel: GuidText[] = []
  const internal: GuidText[] = []
  for (const [guid, change] of maps.changeMap) {
    const parent = parentChangeOf(maps, guid)
    // With CANVAS > FRAME > TEXT, the canvas is skipped, the frame is listed because its parent is
    // skipped, and the text is left to the frame's import.
    if (isSkipped(change) || (parent && !isSkipped(parent))) continue
    if (internalGuids.has(guid)) internal.push(guid)
    else topLevel.push(guid)
  }
  return { topLevel, internal }
}

/** An instance with neither content nor a component is only a frame. */
export function demoteOrphanInstances(graph: SceneGraph, ids: Iterable<NodeId>): void {
  for (const { id, type, childIds } of existingNodes(graph, ids)) {
    if (type !== 'INSTANCE' || childIds.length > 0 || graph.getMainComponent(id)) continue
    graph.updateNode(id, { type: 'FRAME', componentId: '' })
  }
}
