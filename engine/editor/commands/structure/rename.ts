import type { NodeId } from '../../../document/records/node-id'
import type { SceneNodeType } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'

/** A blank name becomes the type's default name. No undo entry. */
export function renameNode({ graph }: EditorCommandContext, id: NodeId, name: string): void {
  const node = graph.getNode(id)
  if (node) graph.updateNode(id, { name: name.trim() || defaultNameOf(node.type) })
}

/** "BOOLEAN_OPERATION" becomes "Boolean operation". */
function defaultNameOf(type: SceneNodeType): string {
  return type.charAt(0) + type.slice(1).toLowerCase().replaceAll('_', ' ')
}
