import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { Point } from '../../../document/records/point'
import type { EditorCommandContext, NudgeRun } from '../../command-context'
import { applyChanges, changesEntry } from '../history/changes-entry'
import { withDerivedChanges } from '../history/derived-changes-entry'
import { finishEdits } from '../history/finish-edits'

/** Nudges less than this many milliseconds apart share one undo entry. */
const NUDGE_RUN_MS = 300

/**
 * The open run of nudges, if any. A run ends when its undo entry is recorded, which any other edit
 * also causes.
 */
function pendingRun({ nudgeRun, undo }: EditorCommandContext): NudgeRun | null {
  return nudgeRun?.entry === undo.deferredEntry ? nudgeRun : null
}

/** Call it after the first nudge, whose derived changes become part of the entry. */
function startRun(
  context: EditorCommandContext,
  before: Map<NodeId, Point>,
  after: Map<NodeId, Point>,
): NudgeRun {
  const entry = withDerivedChanges(context, changesEntry(context, 'Nudge', before, after))
  context.undo.defer(entry)
  return { entry, before, after }
}

/** Moves the outermost unlocked selected nodes, each in its parent's coordinates. */
export function nudgeSelected(context: EditorCommandContext, dx: number, dy: number): void {
  finishEdits(context)
  const { graph, state } = context
  const unlocked = existingNodes(graph, state.selectedIds).filter((node) => !node.locked)
  const nodes = outermostNodes(graph, unlocked)
  if (nodes.length === 0) return
  clearTimeout(context.nudgeRun?.timer)
  const open = pendingRun(context)
  // The entry has the instance edits of the first nudge only, so a node that joins starts a new run.
  const pending = open && nodes.every(({ id }) => open.before.has(id)) ? open : null
  const { before, after } = pending ?? { before: new Map(), after: new Map() }
  for (const { id, x, y } of nodes) if (!before.has(id)) before.set(id, { x, y })
  applyChanges(context, new Map(nodes.map(({ id, x, y }) => [id, { x: x + dx, y: y + dy }])))
  for (const { id, x, y } of nodes) after.set(id, { x, y })
  const run = pending ?? startRun(context, before, after)
  context.nudgeRun = run
  run.timer = setTimeout(() => flushNudge(context), NUDGE_RUN_MS)
  context.requestRender()
}

/** Ends a pending run of nudges now. */
export function flushNudge(context: EditorCommandContext): void {
  clearTimeout(context.nudgeRun?.timer)
  if (pendingRun(context)) context.undo.flushDeferred()
  context.nudgeRun = null
}
