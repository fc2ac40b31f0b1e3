import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { captureFields } from '../history/changes-entry'

/** Returns a function that restores the nodes' bindings. */
export function captureBindings(graph: SceneGraph, nodes: readonly SceneNode[]): () => void {
  const changes = captureFields(
    graph,
    nodes.map(({ id }) => id),
    ['boundVariables'],
  )
  return () =>
    graph.preserveSourceMetadataDuring(() => {
      for (const [id, fields] of changes) graph.updateNode(id, fields)
    })
}

/** Throws, changing nothing, when the variable is missing or doesn't fit the field. */
export function bindVariable(
  context: EditorCommandContext,
  id: NodeId,
  field: string,
  variableId: string,
): void {
  const node = context.graph.getNode(id)
  if (!node) return
  const bind = () => context.graph.bindVariable(id, field, variableId)
  changeBinding(context, node, { label: 'Bind variable', command: 'bindVariable', change: bind })
}

export function unbindVariable(context: EditorCommandContext, id: NodeId, field: string): void {
  const node = context.graph.getNode(id)
  if (!node || !Object.hasOwn(node.boundVariables, field)) return
  const unbind = () => context.graph.unbindVariable(id, field)
  changeBinding(context, node, {
    label: 'Unbind variable',
    command: 'unbindVariable',
    change: unbind,
  })
}

function changeBinding(
  context: EditorCommandContext,
  node: SceneNode,
  { label, command, change }: { label: string; command: string; change(): void },
): void {
  // The variable or paint may be gone by the time of an undo or redo, and a throw would drop the
  // entry from the history.
  const logFailure = (direction: string, action: () => void) => () => {
    try {
      action()
      context.requestRender()
    } catch (error) {
      console.warn(
        `${direction} ${command} failed:`,
        error instanceof Error ? error.message : error,
      )
    }
  }
  const restore = captureBindings(context.graph, [node])
  change()
  context.undo.push({
    label,
    forward: logFailure('Redo', change),
    inverse: logFailure('Undo', restore),
  })
  context.requestRender()
}
