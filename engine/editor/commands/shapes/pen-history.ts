import type { PenState } from '../../../document/records/state/vector-editing'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'

const PEN_KEY_PREFIX = 'pen:'

/** A copy that the pen doesn't change when it adds or drags a vertex. */
export function copyPenState(pen: PenState): PenState {
  return {
    ...pen,
    vertices: pen.vertices.map((vertex) => ({ ...vertex })),
    segments: pen.segments.map((segment) => ({ ...segment })),
  }
}

/** Makes the pen's latest vertex an undo step until the path ends. */
export function recordPenStep(context: EditorCommandContext, before: PenState | null): void {
  const { state, undo } = context
  let undone: PenState | null = null
  undo.push({
    label: 'Draw path',
    // Entries with the same key would merge.
    coalesceKey: `${PEN_KEY_PREFIX}${state.penState?.vertices.length}`,
    forward() {
      state.penState = undone
    },
    inverse() {
      undone = state.penState
      state.penState = before
    },
  })
}

/** Forgets the steps of a path that has ended. Its node has an undo entry of its own. */
export function discardPenSteps({ undo }: EditorCommandContext): void {
  const isKept = ({ coalesceKey }: UndoEntry) => !coalesceKey?.startsWith(PEN_KEY_PREFIX)
  undo.undoStack = undo.undoStack.filter(isKept)
  undo.redoStack = undo.redoStack.filter(isKept)
}
