import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeChanges } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import { checkNestingDepth } from '../../nesting-limit'
import { type ChangeMaps, parentChangeOf } from './change-maps'
import { importKiwiNode } from './import-kiwi-node'
import { isAutoSizedFigText } from './text-fields'

/** The state of one import, of a file or of clipboard data. */
export interface FigImport extends ChangeMaps {
  graph: SceneGraph
  blobs: Blobs
  guidToNodeId: Map<GuidText, NodeId>
  visited: Set<GuidText>
  /** Whether the change is left out, with its subtree. */
  isSkipped(change: NodeChange): boolean
  /** Modifies a node's fields just before the node is created. */
  adjust?(fields: NodeChanges): void
}

/** Creates the node of a change with its subtree, each change at most once. */
export function importFigNode(
  run: FigImport,
  guid: GuidText,
  parentId: NodeId,
  depth = 0,
): NodeId | undefined {
  const change = run.changeMap.get(guid)
  if (!change || run.visited.has(guid) || run.isSkipped(change)) return undefined
  checkNestingDepth(depth)
  run.visited.add(guid)
  const { nodeType, ...fields } = importKiwiNode(change, run.blobs)
  if (nodeType === 'DOCUMENT' || nodeType === 'VARIABLE') return undefined
  if (isAutoSizedFigText(change, parentChangeOf(run, guid))) {
    fields.textAutoResize = 'WIDTH_AND_HEIGHT'
  }
  run.adjust?.(fields)
  const { id } = run.graph.createNode(nodeType, parentId, fields)
  run.guidToNodeId.set(guid, id)
  for (const child of run.childrenMap.get(guid) ?? []) importFigNode(run, child, id, depth + 1)
  return id
}

/** Replaces the GUID text in each imported node's `componentId` with the component's node id. */
export function remapInstanceComponentIds({ graph, guidToNodeId }: FigImport): void {
  graph.preserveSourceMetadataDuring(() => {
    for (const id of guidToNodeId.values()) {
      const guid = graph.getNode(id)?.componentId
      // An unknown GUID must not stay: "0:7" may also be the id of an unrelated node.
      if (guid) graph.updateNode(id, { componentId: guidToNodeId.get(guid) ?? '' })
    }
  })
}
