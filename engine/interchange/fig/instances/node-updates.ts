import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { Size } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'

/** Updates a node without recording an edit, so that its raw fields are still exported. */
export function updateAsImport(graph: SceneGraph, id: NodeId, changes: Partial<SceneNode>): void {
  graph.preserveSourceMetadataDuring(() => graph.updateNode(id, changes))
}

/** The source's values of the fields in which the target differs from it. */
export function differingFields<Field extends keyof SceneNode>(
  source: Pick<SceneNode, Field>,
  target: SceneNode,
  fields: readonly Field[],
): Partial<SceneNode> {
  const changes: Partial<SceneNode> = {}
  for (const field of fields) if (source[field] !== target[field]) changes[field] = source[field]
  return changes
}

export const BOX_FIELDS = ['x', 'y', 'width', 'height'] as const

export function hasSameSize(a: Size, b: Size): boolean {
  return a.width === b.width && a.height === b.height
}
