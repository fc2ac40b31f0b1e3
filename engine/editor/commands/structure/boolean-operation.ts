/*
 * Wraps the selected siblings in a BOOLEAN_OPERATION node. It returns null and wraps nothing if
 * they share no parent, are fewer than two, or include a node that can't be flattened.
 */
import type { NodeId } from '../../../document/records/node-id'
import { copyPaints, copyStrokes } from '../../../document/records/paint'
import type { BooleanOperation } from '../../../document/records/scene-node'
import { isFlattenableNode } from '../../../render/outline/outline-support'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { commonParentOfSelection } from './siblings'
import { wrapSiblings } from './wrap'

/** "SUBTRACT" becomes "Subtract". */
function booleanOperationLabel(operation: BooleanOperation): string {
  return operation.charAt(0) + operation.slice(1).toLowerCase()
}

/** Makes two or more selected siblings, in selection order, the operands of a new node. */
export function booleanOperationSelected(
  context: EditorCommandContext,
  operation: BooleanOperation,
): NodeId | null {
  finishEdits(context)
  const siblings = commonParentOfSelection(context)
  if (!siblings || siblings.nodes.length < 2) return null
  // One unsuitable operand rejects the whole selection; the others aren't combined without it.
  if (!siblings.nodes.every((node) => isFlattenableNode(node, context.graph))) return null
  // The result takes its paints from the first operand, as copies.
  const { fills, strokes } = siblings.nodes[0]!
  // The same text, such as "Subtract", names both the undo step and the new node.
  const label = booleanOperationLabel(operation)
  return wrapSiblings(context, siblings, {
    label,
    type: 'BOOLEAN_OPERATION',
    fields: {
      name: label,
      fills: copyPaints(fills),
      strokes: copyStrokes(strokes),
      booleanOperation: operation,
    },
  })
}
