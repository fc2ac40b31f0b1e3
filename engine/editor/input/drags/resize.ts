import { type HandleName, pageDeltaToLocal } from '../../../document/geometry/node-transform'
import {
  type DescendantGeometry,
  resizeGeometry,
  snapshotGeometry,
} from '../../../document/geometry/resize-geometry'
import { isFlex } from '../../../document/graph/flow-children'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { BoundsRect, PagePoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { isScalable } from '../../../document/records/vector-network'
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
  previewContent(editor, drag, changes)
  editor.requestRepaint()
}

function previewContent(editor: Editor, drag: ResizeDrag, rect: BoundsRect): void {
  // Two rounds are needed: constraints inside an auto layout child follow its laid-out size.
  for (let round = 0; round < 2; round++) {
    previewChildConstraints(editor, drag, rect)
    editor.graph.runPreviewUpdates(() => computeAllLayouts(editor.graph, drag.nodeId))
  }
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
  if (!isScalable(before.width)) delta.x = 0
  if (!isScalable(before.height)) delta.y = 0
  // The layout would apply a frame's limits without keeping the opposite handle in place.
  const limits = isFlex(node) ? pickKeys(node, SIZE_LIMIT_FIELDS) : {}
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

export function commitResizeDrag(editor: Editor, drag: ResizeDrag): void {
  const { graph } = editor
  const { nodeId, origGeometry, origChildren, preview } = drag
  const node = graph.getNode(nodeId)
  if (!node) return
  // The host may have fitted the box to its text since the last move, as when a font arrives.
  if (preview && node.type === 'TEXT') graph.updateNodePreview(nodeId, preview)
  const before = new Map([[nodeId, origGeometry], ...(origChildren ?? [])])
  let previewed = takePreviews(graph, before)
  const shown = previewed.get(nodeId)!

  if (!valuesEqual(shown, origGeometry)) {
    writeGeometry(editor, node, shown)
    if (origChildren && (node.width !== shown.width || node.height !== shown.height)) {
      // The layout around the node gave it another size than the drag, and its content follows that.
      const laidOut = snapshotTree(graph, node)
      previewContent(editor, drag, laidOut.get(nodeId)!)
      previewed = takePreviews(graph, laidOut)
    }
    previewed.delete(nodeId)
    for (const it of existingNodes(graph, previewed.keys()))
      writeGeometry(editor, it, previewed.get(it.id)!)
    // The layout, or the lines of an auto-height text, may have kept the old size.
    const isChanged = existingNodes(graph, before.keys()).some(
      (it) => !valuesEqual(snapshotGeometry(it), before.get(it.id)),
    )
    if (isChanged) editor.commitGroupResize(nodeId, origGeometry, origChildren ?? new Map())
  }
  editor.requestRender()
}

function snapshotTree(graph: SceneGraph, node: SceneNode): Map<NodeId, DescendantGeometry> {
  const descendants = snapshotDescendantGeometry(graph, node.id)
  return new Map([[node.id, snapshotGeometry(node)], ...(descendants ?? [])])
}

/** Returns the nodes' geometry in the preview, and restores the one in `before`. */
function takePreviews(
  graph: SceneGraph,
  before: ReadonlyMap<NodeId, DescendantGeometry>,
): Map<NodeId, DescendantGeometry> {
  const nodes = existingNodes(graph, before.keys())
  const previewed = new Map(nodes.map((node) => [node.id, snapshotGeometry(node)]))
  for (const [id, geometry] of before) graph.updateNodePreview(id, geometry)
  return previewed
}

function writeGeometry(editor: Editor, node: SceneNode, geometry: DescendantGeometry): void {
  // Each update runs the layout, and the first has placed the auto layout children already.
  if (valuesEqual(snapshotGeometry(node), geometry)) return
  // A text's new width decides whether it wraps.
  const { textAutoResize: _textAutoResize, ...changes } = geometry
  editor.updateNode(node.id, changes)
}
