import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { EditorCommandContext } from '../../command-context'

type GraphAction = (graph: SceneGraph) => void

/** Removes something from the graph and returns a function that brings all of it back. */
export type Removal = (graph: SceneGraph) => () => void

/**
 * Makes an undoable change. Variables emit no graph events, so each direction requests a render.
 */
export function executeVariableEdit(
  context: EditorCommandContext,
  label: string,
  forward: GraphAction,
  inverse: GraphAction,
): void {
  const withRender = (action: GraphAction) => () => {
    action(context.graph)
    context.requestRender()
  }
  context.undo.execute({ label, forward: withRender(forward), inverse: withRender(inverse) })
}

/** `remove` runs again at each redo, when the records may have been created anew. */
export function executeRemoval(
  context: EditorCommandContext,
  label: string,
  remove: Removal,
): void {
  let restore: (() => void) | undefined
  const forward = (graph: SceneGraph) => {
    restore = remove(graph)
  }
  executeVariableEdit(context, label, forward, () => restore?.())
}

/** `find` runs again at each undo and redo, when the record may be gone. */
export function renameWithUndo(
  context: EditorCommandContext,
  label: string,
  find: (graph: SceneGraph) => { name: string } | undefined,
  name: string,
): void {
  const oldName = find(context.graph)?.name
  if (oldName === undefined) return
  const setName = (value: string) => (graph: SceneGraph) => {
    const record = find(graph)
    if (record) record.name = value
  }
  executeVariableEdit(context, label, setName(name), setName(oldName))
}
