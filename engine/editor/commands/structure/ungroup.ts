import { isUpright } from '../../../document/geometry/node-transform'
import { normalizeDegrees } from '../../../document/geometry/rotation'
import type { NodeId } from '../../../document/records/node-id'
import type { NodeChanges, NodePlacement } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { getSelectedNode, select } from '../navigation/selection'
import {
  captureArrangement,
  removeContainer,
  restoreArrangement,
  restoreContainer,
} from './container-contents'

/** The rotation and flips that make a child look the same without its group. */
function combinedOrientation(group: NodePlacement, child: NodePlacement): NodeChanges {
  // A node rotates before it flips, so a single flip reverses the group's rotation.
  const sign = child.flipX === child.flipY ? 1 : -1
  return {
    rotation: normalizeDegrees(child.rotation + sign * group.rotation),
    flipX: child.flipX !== group.flipX,
    flipY: child.flipY !== group.flipY,
  }
}

/** Replaces the one selected group with its children, and selects them. */
export function ungroupSelected(context: EditorCommandContext): void {
  finishEdits(context)
  const { graph } = context
  const group = getSelectedNode(context)
  if (group?.type !== 'GROUP') return
  const children = graph.getChildren(group.id)
  const childIds = children.map(({ id }) => id)
  const grouped = captureArrangement(graph, childIds)
  const removed = removeContainer(context, group.id)
  if (!removed) return

  const layOutAndSelect = (ids: readonly NodeId[]) => {
    context.runLayoutForNode(removed.parentId)
    select(context, ids)
  }
  children.forEach((child, offset) => {
    graph.reorderChild(child.id, removed.parentId, removed.index + offset)
    if (!isUpright(group)) graph.updateNode(child.id, combinedOrientation(group, child))
  })
  layOutAndSelect(childIds)

  const ungrouped = captureArrangement(graph, childIds)
  context.undo.push({
    label: 'Ungroup',
    forward() {
      removeContainer(context, group.id)
      restoreArrangement(context, ungrouped)
      layOutAndSelect(childIds)
    },
    inverse() {
      restoreContainer(context, removed)
      restoreArrangement(context, grouped)
      layOutAndSelect([group.id])
    },
  })
}
