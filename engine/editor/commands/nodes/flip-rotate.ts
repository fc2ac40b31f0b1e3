/*
 * Flips and rotates nodes by changing a single field on each. Both commands pass a function from
 * old to new value to `changeEach`, which captures the old values, computes the new ones and hands
 * both to the undo stack as one entry to execute. Nothing is written to the graph directly here.
 */
import { normalizeDegrees } from '../../../document/geometry/rotation'
import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeFields } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { captureFields, changesEntry } from '../history/changes-entry'
import { finishEdits } from '../history/finish-edits'
import type { Axis } from './align'

function changeEach<Field extends 'flipX' | 'flipY' | 'rotation'>(
  context: EditorCommandContext,
  label: string,
  ids: readonly NodeId[],
  field: Field,
  change: (value: NodeFields[Field]) => NodeFields[Field],
): void {
  finishEdits(context)
  const { graph } = context
  // A container carries the nodes inside it along.
  const outermostIds = outermostNodes(graph, existingNodes(graph, ids)).map(({ id }) => id)
  const before = captureFields(graph, outermostIds, [field])
  if (before.size === 0) return
  // Each node's new value comes from its own old one, so flipping a mixed selection leaves it
  // mixed.
  const after = new Map([...before].map(([id, values]) => [id, { [field]: change(values[field]) }]))
  // Auto layout ignores rotation and flips, so no node is laid out.
  context.undo.execute(changesEntry(context, label, before, after, []))
  context.requestRender()
}

export function flipNodes(context: EditorCommandContext, ids: readonly NodeId[], axis: Axis): void {
  changeEach(context, 'Flip', ids, axis === 'horizontal' ? 'flipX' : 'flipY', (flipped) => !flipped)
}

/** Rotates each node about its own center. */
export function rotateNodes(
  context: EditorCommandContext,
  ids: readonly NodeId[],
  degrees: number,
): void {
  // Normalizing keeps the angle within one turn: -30 degrees from 0 is stored as 330.
  changeEach(context, 'Rotate', ids, 'rotation', (rotation) => normalizeDegrees(rotation + degrees))
}
