import { pointInNode } from '../../document/geometry/hit-test'
import type { NodeId } from '../../document/records/node-id'
import type { PagePoint } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import type { Editor } from '../create-editor'
import { offersNodeEditing } from '../with-node-editing'
import { isEditableText, startTextEditingAt } from './text/text-pointer'
import {
  hitTestLabelOrNode,
  isEditable,
  singleSelectedNode,
  type ToolContext,
} from './tool-context'

/**
 * Goes one step deeper: into the selected container, to a nested node, or into a text or vector.
 */
export function onDblClick(
  context: ToolContext,
  point: PagePoint,
  selectionAtSequenceStart: ReadonlySet<NodeId>,
): void {
  const { editor } = context
  const { graph, state } = editor
  // The vector tools have already acted on both clicks.
  if (state.editingTextId || state.nodeEditState || state.activeTool === 'PEN') return

  const selected = singleSelectedNode(editor)
  if (selected && graph.isContainer(selected.id) && isEditable(editor, selected)) {
    enterContainerAt(editor, selected, point)
    return
  }
  const hit = hitTestLabelOrNode(context, point, true)
  if (!hit) return
  if (hit.type === 'VECTOR') {
    if (offersNodeEditing(editor) && isEditable(editor, hit)) editor.enterNodeEditMode(hit.id)
    return
  }
  // The first double click only selects a nested text; the next one edits it.
  const isReached =
    hit.parentId === state.currentPageId || hit === selected || selectionAtSequenceStart.has(hit.id)
  if (isReached && isEditableText(editor, hit)) startTextEditingAt(editor, hit, point)
  else editor.select([hit.id])
}

function enterContainerAt(editor: Editor, container: SceneNode, point: PagePoint): void {
  const { graph } = editor
  const { x, y } = point
  const hit =
    graph.hitTestDeep(x, y, container.id) ??
    (pointInNode(x, y, container, graph) ? container : null)
  editor.enterContainer(container.id)
  if (!hit) editor.clearSelection()
  else if (isEditableText(editor, hit)) startTextEditingAt(editor, hit, point)
  else editor.select([hit.id])
}
