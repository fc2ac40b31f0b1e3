import type { PagePoint } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import type { Editor } from '../create-editor'

/** Finds the node whose name label lies under a page point. */
export interface LabelHitTests {
  hitTestSectionTitle(x: number, y: number): SceneNode | null
  hitTestComponentLabel(x: number, y: number): SceneNode | null
  hitTestFrameTitle(x: number, y: number): SceneNode | null
}

export interface CanvasInputOptions {
  /** When set, a move never changes a node's parent by dropping it into or out of a frame. */
  keepParents?: boolean
  labels?: LabelHitTests
}

export interface ToolContext extends CanvasInputOptions {
  editor: Editor
}

/** A section title or component label, else a node in the entered container or on the page. */
export function hitTestLabelOrNode(
  { editor, labels }: ToolContext,
  { x, y }: PagePoint,
  deep = false,
): SceneNode | null {
  return (
    labels?.hitTestSectionTitle(x, y) ??
    labels?.hitTestComponentLabel(x, y) ??
    editor.hitTestAtPoint(x, y, deep)
  )
}

/** The selected node's own record, when exactly one is selected. */
export function singleSelectedNode({ graph, state }: Editor): SceneNode | undefined {
  const [id] = state.selectedIds
  return id !== undefined && state.selectedIds.size === 1 ? graph.getNode(id) : undefined
}

export function isProtected(editor: Editor, node: SceneNode): boolean {
  return editor.state.protectedNodeIds.has(node.id)
}

/** Whether the pointer may move, resize, rotate, enter or edit the node. */
export function isEditable(editor: Editor, node: SceneNode): boolean {
  return !node.locked && !isProtected(editor, node)
}
