import { touchesAny } from '../../../engine/document/graph/field-sets'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { BoundsRect } from '../../../engine/document/records/point'
import type { NodeChanges, SceneNode } from '../../../engine/document/records/scene-node'
import { TEXT_WIDTH_KEYS } from '../../../engine/editor/commands/nodes/text-auto-resize'
import { deleteAfter } from '../../../engine/render/library/deletion'
import { AS_DRAWN, verticalTextOffset } from '../../../engine/render/text/paragraph/build-paragraph'
import { placeBox } from '../../../engine/render/text/text-box'
import type { Island } from '../island'
import { withoutTracking } from '../tracking'

/**
 * The document has one layout for text that was not recognized: it wraps at its width and is not
 * clipped. Switches a text to that layout as soon as its own would look different after a reload.
 */
export function keepTextSaveable(island: Island, id: NodeId, changes: NodeChanges): void {
  const { graph } = island.editor
  const node = graph.getNode(id)
  if (
    node?.type !== 'TEXT' ||
    island.store.getState().adapter.metadataByNodeId.get(id)?.recognition
  )
    return
  if (changes.textAutoResize !== 'NONE' && !hasLeftAutoWidth(island, node, changes)) return
  const layout: NodeChanges = {
    // A box drawn without any width has nothing to wrap at.
    textAutoResize: node.width > 0 ? 'HEIGHT' : 'WIDTH_AND_HEIGHT',
    leadingTrim: 'NONE',
  }
  const box = node.leadingTrim === 'NONE' ? null : untrimmedBox(island, node)
  withoutTracking(island, () => graph.updateNode(id, { ...layout, ...box }))
}

/**
 * Whether an auto-width text was resized. A width that comes with a change of the text doesn't
 * count: the engine computed it, even if only as an estimate.
 */
function hasLeftAutoWidth({ editor }: Island, node: SceneNode, changes: NodeChanges): boolean {
  if (node.textAutoResize !== 'WIDTH_AND_HEIGHT' || !node.text) return false
  if (!('width' in changes) || touchesAny(changes, TEXT_WIDTH_KEYS)) return false
  return editor.renderer?.measureTextNode(node)?.width !== node.width
}

/** The box in which a copy of recognized text keeps its baselines without the leading trim. */
function untrimmedBox({ editor: { renderer } }: Island, node: SceneNode): BoundsRect | null {
  if (!renderer) return null
  const layOut = (text: SceneNode) =>
    deleteAfter(renderer.buildParagraph(text, undefined, AS_DRAWN), (paragraph) => ({
      height: paragraph.getHeight(),
      baseline: paragraph.getLineMetricsAt(0)?.baseline ?? 0,
    }))
  const trimmed = layOut(node)
  const untrimmed = layOut({ ...node, leadingTrim: 'NONE' })
  const baseline = verticalTextOffset(node, trimmed.height) + trimmed.baseline
  const size = { width: node.width, height: Math.ceil(untrimmed.height) }
  return placeBox(node, size, { x: 0, y: baseline - untrimmed.baseline })
}
