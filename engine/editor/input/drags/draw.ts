import type { NodeId } from '../../../document/records/node-id'
import type { PagePoint } from '../../../document/records/point'
import type { NodeChanges, SceneNode, SceneNodeType } from '../../../document/records/scene-node'
import type { EditorTool } from '../../../document/records/state/editor-state'
import { textCreationKey } from '../../commands/text/text-editing'
import type { Editor } from '../../create-editor'
import type { PointerSample } from '../pointer-sample'

/** A drag that draws a new node. Except for a text, its undo batch is open from press to release. */
export interface DrawDrag {
  type: 'draw'
  nodeId: NodeId
  start: PagePoint
}

const toolShapeTypes: Partial<Record<EditorTool, SceneNodeType>> = {
  FRAME: 'FRAME',
  SECTION: 'SECTION',
  RECTANGLE: 'RECTANGLE',
  ELLIPSE: 'ELLIPSE',
  LINE: 'LINE',
  POLYGON: 'POLYGON',
  STAR: 'STAR',
  TEXT: 'TEXT',
}

/** A box that was drawn over fewer screen pixels than this on both axes counts as a click. */
const MIN_DRAWN_SIZE = 3
const CLICKED_SHAPE: NodeChanges = { width: 100, height: 100 }
const CLICKED_TEXT: NodeChanges = { width: 200, height: 24, textAutoResize: 'WIDTH_AND_HEIGHT' }

export function beginTextDraw(editor: Editor, start: PagePoint): DrawDrag {
  const drag = beginDraw(editor, 'TEXT', 'Create text', start)
  editor.graph.updateNode(drag.nodeId, { text: '' })
  // Not on release: a text that stays empty is undone for good, and so would be an image that was
  // uploaded meanwhile.
  editor.undo.commitBatch(textCreationKey(drag.nodeId))
  return drag
}

export function beginShapeDraw(editor: Editor, start: PagePoint): DrawDrag | null {
  const type = toolShapeTypes[editor.state.activeTool]
  return type ? beginDraw(editor, type, 'Create shape', start) : null
}

function beginDraw(editor: Editor, type: SceneNodeType, label: string, start: PagePoint): DrawDrag {
  editor.undo.beginBatch(label)
  const nodeId = editor.createShape(type, start.x, start.y, 0, 0)
  editor.select([nodeId])
  return { type: 'draw', nodeId, start }
}

export function updateDrawSize(
  editor: Editor,
  { nodeId, start }: DrawDrag,
  { page, shiftKey }: PointerSample,
): void {
  let dx = page.x - start.x
  let dy = page.y - start.y
  const isLine = editor.graph.getNode(nodeId)?.type === 'LINE'
  if (shiftKey && !(isLine && dx * dy === 0)) {
    const side = Math.max(Math.abs(dx), Math.abs(dy))
    dx = dx < 0 ? -side : side
    dy = dy < 0 ? -side : side
  }
  editor.updateNode(nodeId, {
    x: start.x + Math.min(dx, 0),
    y: start.y + Math.min(dy, 0),
    width: Math.abs(dx),
    height: Math.abs(dy),
    // A line runs from the top left of its box to the bottom right.
    ...(isLine && { flipY: dx * dy < 0 }),
  })
}

export function finishDraw(editor: Editor, { nodeId, start }: DrawDrag): void {
  const node = editor.graph.getNode(nodeId)
  if (node) {
    applyFinalSize(editor, node)
    if (node.type === 'SECTION') editor.adoptNodesIntoSection(nodeId)
    // Edits of a text that is still empty record no entry, and redoing this one would revert them.
    if (node.type !== 'TEXT')
      editor.commitResize(nodeId, { x: start.x, y: start.y, width: 0, height: 0 })
    // An image that was uploaded meanwhile has been selected.
    editor.select([nodeId])
  }
  const isText = node?.type === 'TEXT'
  if (isText) editor.undo.moveToTop(textCreationKey(nodeId))
  else editor.undo.commitBatch()
  editor.setTool('SELECT')
  if (isText) editor.startTextEditing(nodeId)
}

function applyFinalSize(editor: Editor, { id, type, width, height }: SceneNode): void {
  const isClick = (length: number) => Math.round(length * editor.state.zoom) < MIN_DRAWN_SIZE
  const size = { width: Math.max(1, width), height: Math.max(1, height) }
  if (type === 'TEXT') {
    // A box without width has nothing to wrap at, so it counts as a click too.
    const box: NodeChanges = isClick(width) ? CLICKED_TEXT : { ...size, textAutoResize: 'NONE' }
    // `editor.updateNode` would fit the box to its text, which is still empty.
    editor.graph.updateNode(id, box)
  } else if (isClick(width) && isClick(height)) {
    editor.updateNode(id, CLICKED_SHAPE)
  } else if (type !== 'LINE') {
    editor.updateNode(id, size)
  }
}
