/*
 * Lets the pen go on drawing from the end of an existing vector and writes the result back into
 * that node. Resuming fills the pen state with a page-space copy of the chain and notes where it
 * came from. Committing uses that note to choose between updating the node and creating a new
 * path.
 */
import type { NodeId } from '../../../document/records/node-id'
import { copyPaints, copyStrokes } from '../../../document/records/paint'
import { copyVectorNetwork } from '../../../document/records/vector-network'
import type { EditorCommandContext } from '../../command-context'
import { select } from '../navigation/selection'
import { penCancel, penCommit, penNetwork } from '../shapes/pen'
import { recordPenStep } from '../shapes/pen-history'
import { openChainEndingAt } from './network/endpoints'
import { isSameNetwork } from './node-edit-history'
import { commitPageNetwork, editablePageNetwork } from './page-network'

/** Continues a vector that is one open chain with the pen. The node changes only on `penCommit`. */
export function penResumeFromEndpoint(
  context: EditorCommandContext,
  nodeId: NodeId,
  vertexIndex: number,
): void {
  const node = context.graph.getNode(nodeId)
  const network = node && editablePageNetwork(node, context.graph)
  const chain = network && openChainEndingAt(network, vertexIndex)
  // A locked node, one that is not a vector, or a vertex for which no open chain is found leaves
  // the pen state alone.
  if (!node || !chain) return
  // The pen works on the chain's own arrays, so `resumedFrom` holds a separate copy to compare
  // with at the end.
  context.state.penState = {
    vertices: chain.vertices,
    segments: chain.segments,
    dragTangent: null,
    oppositeDragTangent: null,
    pendingClose: false,
    closingToFirst: false,
    resumedFrom: { nodeId, network: copyVectorNetwork(chain) },
    resumedFills: copyPaints(node.fills),
    resumedStrokes: copyStrokes(node.strokes),
  }
  recordPenStep(context, null)
  context.requestRepaint()
}

/** Like `penCommit`, except that a continued path is written back into its node. */
export function commitNewOrResumedPath(context: EditorCommandContext, close: boolean): void {
  const pen = context.state.penState
  if (!pen?.resumedFrom) {
    penCommit(context, close)
    return
  }
  const { nodeId, network: original } = pen.resumedFrom
  const network = penNetwork(pen, close)
  // Without this check, finishing an unchanged path would add an empty undo step.
  if (!isSameNetwork(network, original)) commitPageNetwork(context, nodeId, network)
  select(context, [nodeId])
  // Ends the pen only after the network was read from its state and written. The node is selected
  // even if nothing changed.
  penCancel(context)
}
