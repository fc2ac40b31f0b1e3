import { rectCenter } from '../../../document/geometry/bounds'
import { Matrix3 } from '../../../document/geometry/matrix3'
import { absoluteTransform, nodeLocalMatrix } from '../../../document/geometry/node-transform'
import { vectorNetworkBounds } from '../../../document/geometry/path-bounds'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import {
  transformVectorNetwork,
  type VectorNetwork,
} from '../../../document/records/vector-network'
import { networkGeometry } from '../../../render/paths/network-paths'
import type { EditorCommandContext } from '../../command-context'
import { updateNodeWithUndo } from '../nodes/update-node'
import { deleteNodes } from '../structure/delete'

const EDIT_LABEL = 'Edit vector'

/** A copy of an unlocked vector's network in page coordinates; null for any other node. */
export function editablePageNetwork(node: SceneNode, graph: NodeLookup): VectorNetwork | null {
  if (node.type !== 'VECTOR' || node.locked || !node.vectorNetwork) return null
  return transformVectorNetwork(absoluteTransform(node, graph), node.vectorNetwork)
}

/**
 * Writes a network in page coordinates into the node and fits the box around it, as one undo step.
 * A network without segments deletes the node.
 */
export function commitPageNetwork(
  context: EditorCommandContext,
  nodeId: NodeId,
  pageNetwork: VectorNetwork,
): void {
  const node = context.graph.getNode(nodeId)
  const toLocal = node && Matrix3.invert(absoluteTransform(node, context.graph))
  if (!node || !toLocal) return
  if (pageNetwork.segments.length === 0) {
    deleteNodes(context, [node], EDIT_LABEL)
    return
  }
  const network = transformVectorNetwork(toLocal, pageNetwork)
  const bounds = vectorNetworkBounds(network)
  const { x, y, width, height } = bounds
  // A node rotates and flips about its center, so the center is what must stay in place.
  const center = Matrix3.mapPoint(nodeLocalMatrix(node), rectCenter(bounds))
  const box = { x: center.x - width / 2, y: center.y - height / 2, width, height }
  const geometry = networkGeometry(
    node,
    transformVectorNetwork(Matrix3.translated(-x, -y), network),
  )
  updateNodeWithUndo(context, nodeId, { ...box, ...geometry }, EDIT_LABEL)
}
