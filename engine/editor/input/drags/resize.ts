import { type HandleName, pageDeltaToLocal } from '../../../document/geometry/node-transform'
import {
  type DescendantGeometry,
  resizeGeometry,
  snapshotGeometry,
} from '../../../document/geometry/resize-geometry'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { BoundsRect, PagePoint } from '../../../document/records/point'
import { computeAllLayouts } from '../../../layout/auto-layout/compute-layout'
import {
  applyConstraintResize,
  snapshotDescendantGeometry,
} from '../../../layout/constraint-resize'
import { withWrappedText } from '../../commands/nodes/text-auto-resize'
import type { Editor } from '../../create-editor'
import { handleZoom, hitTestResizeHandle } from '../handles/hit-test-handles'
import type { PointerSample } from '../pointer-sample'
import { isEditable, singleSelectedNode } from '../tool-context'
import { resizeLine, resizeRect } from './resize-rect'

const SIZE_LIMIT_FIELDS = ['minWidth', 'maxWidth', 'minHeight', 'maxHeight'] as const

export interface ResizeDrag {
  type: 'resize'
  nodeId: NodeId
  handle: HandleName
  start: PagePoint
  origGeometry: DescendantGeometry
  /** Null when no descendant follows the resize. */
  origChildren: Map<NodeId, DescendantGeometry> | null
  /** The node's geometry at the last pointer move. */
  preview?: DescendantGeometry
}

export function beginResize(editor: Editor, start: PagePoint): ResizeDrag | null {
  const { graph } = editor
  const node = singleSelectedNode(editor)
  if (!node || !isEditable(editor, node)) return null
  const handle = hitTestResizeHandle(start, node, graph, handleZoom(editor))
  return (
    handle && {
      type: 'resize',
      nodeId: node.id,
      handle,
      start,
      origGeometry: snapshotGeometry(node),
      origChildren: snapshotDescendantGeometry(graph, node.id),
    }
  )
}

export function previewResize(editor: Editor, drag: ResizeDrag, pointer: PointerSample): void {
  const changes = computeResizePreview(editor, drag, pointer)
  if (!changes) return
  drag.preview = changes
  editor.graph.updateNodePreview(drag.nodeId, changes)
  // Two rounds are needed: constraints inside an auto layout child follow its laid-out size.
  for (let round = 0; round < 2; round++) {
    previewChildConstraints(editor, drag, changes)
    editor.graph.runPreviewUpdates(() => computeAllLayouts(editor.graph, drag.nodeId))
  }
  editor.requestRepaint()
}

function computeResizePreview(
  { graph }: Editor,
  { nodeId, handle, start, origGeometry }: ResizeDrag,
  { page, shiftKey }: PointerSample,
): DescendantGeometry | null {
  const node = graph.getNode(nodeId)
  if (!node) return null
  const delta = pageDeltaToLocal(node, graph, { x: page.x - start.x, y: page.y - start.y })
  const { rotation, flipX, flipY } = node
  const before = { rotation, flipX, flipY, ...origGeometry }
  if (node.type === 'LINE') {
    const line = resizeLine(handle, before, delta, shiftKey)
    return line.width > 0 || line.height > 0 ? { ...origGeometry, ...line } : null
  }
  // A straight path has no height or no width to scale.
  if (before.width === 0) delta.x = 0
  if (before.height === 0) delta.y = 0
  // The layout would apply a frame's limits without keeping the opposite handle in place.
  const limits = node.layoutMode === 'NONE' ? {} : pickKeys(node, SIZE_LIMIT_FIELDS)
  const rect = resizeRect(handle, { ...before, ...limits }, delta, shiftKey)
  // At the original size `resizeGeometry` returns no outlines, so the original ones must replace
  // the scaled preview.
  const changes = resizeGeometry(node.type, origGeometry, rect)
  return { ...origGeometry, ...withWrappedText({ ...node, ...origGeometry }, changes) }
}

function previewChildConstraints(
  { graph }: Editor,
  { nodeId, origGeometry, origChildren }: ResizeDrag,
  rect: BoundsRect,
): void {
  if (!origChildren) return
  for (const [id, changes] of applyConstraintResize(
    graph,
    nodeId,
    origGeometry,
    rect,
    origChildren,
  )) {
    const before = origChildren.get(id)
    const child = graph.getNode(id)
    const isText = child?.type === 'TEXT'
    const shown = isText ? withWrappedText({ ...child, ...before }, changes) : changes
    graph.updateNodePreview(id, { ...before, ...shown })
  }
}

export function commitResizeDrag(
  editor: Editor,
  { nodeId, origGeometry, origChildren, preview }: ResizeDrag,
): void {
  const { graph } = editor
  const node = graph.getNode(nodeId)
  if (!node) return
  // The host may have fitted the box to its text since the last move, as when a font arrives.
  if (preview && node.type === 'TEXT') graph.updateNodePreview(nodeId, preview)
  const wasResized = !valuesEqual(snapshotGeometry(node), origGeometry)
  const before = new Map([[nodeId, origGeometry], ...(origChildren ?? [])])
  const previewed = existingNodes(graph, before.keys()).map(
    (it) => [it, snapshotGeometry(it)] as const,
  )
  for (const [id, geometry] of before) graph.updateNodePreview(id, geometry)

  if (wasResized) {
    for (const [it, geometry] of previewed) {
      // Each update runs the layout, and the first has placed the auto layout children already.
      if (valuesEqual(snapshotGeometry(it), geometry)) continue
      // A text's new width decides whether it wraps.
      const { textAutoResize: _textAutoResize, ...changes } = geometry
      editor.updateNode(it.id, changes)
    }
    if (origChildren) editor.commitGroupResize(nodeId, origGeometry, origChildren)
    // An auto-height text may be back at its old size.
    else if (!valuesEqual(snapshotGeometry(node), origGeometry))
      editor.commitResize(nodeId, origGeometry)
  }
  editor.requestRender()
}
