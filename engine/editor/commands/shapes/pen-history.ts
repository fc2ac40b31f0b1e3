import type { PenState } from '../../../document/records/state/vector-editing'
import type { EditorCommandContext } from '../../command-context'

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
    isTemporary: true,
    forward() {
      state.penState = undone
    },
    inverse() {
      undone = state.penState
      state.penState = before
    },
  })
}
