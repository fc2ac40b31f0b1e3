import type { LayerNode } from '../../../contract/layer-document'
import { TEXT_WIDTH_KEYS, touchesAny } from '../../../engine/document/graph/field-sets'
import type { NodeId } from '../../../engine/document/records/node-id'
import { keysOf } from '../../../engine/document/records/plain-data'
import type { BoundsRect } from '../../../engine/document/records/point'
import type { NodeChanges, SceneNode } from '../../../engine/document/records/scene-node'
import { releasedAutoResize } from '../../../engine/editor/commands/nodes/text-auto-resize'
import { deleteAfter } from '../../../engine/render/library/deletion'
import { AS_DRAWN, verticalTextOffset } from '../../../engine/render/text/paragraph/build-paragraph'
import { placeBox } from '../../../engine/render/text/text-box'
import type { Island } from '../island'
import { withoutTracking } from '../tracking'

/**
 * Switches a text to a layout that its record can hold, as soon as its own would look different
 * after a reload. Only recognized text can have a fixed box or a leading trim.
 */
export function keepTextSaveable(island: Island, id: NodeId, changes: NodeChanges): void {
  const { graph } = island.editor
  const node = graph.getNode(id)
  if (node?.type !== 'TEXT') return
  const record = island.store.getState().adapter.metadataByNodeId.get(id)
  if (record?.recognition) cancelFitOfEditedText(record, changes)
  const layout: NodeChanges = {
    ...(hasLeftAutoWidth(island, node, changes) && { textAutoResize: 'HEIGHT' }),
    ...(!record?.recognition && layoutOfPlainText(island, node, changes)),
  }
  if (keysOf(layout).length === 0) return
  // As a layout change, it is undone with the edit that caused it.
  withoutTracking(island, () => graph.withLayoutMutations(() => graph.updateNode(id, layout)))
}

/** A later fit would shrink the new text to the old one's box. */
function cancelFitOfEditedText(record: LayerNode, { text }: NodeChanges): void {
  if (text !== undefined && text !== record.text && record.text_fit === 'pending')
    record.text_fit = 'done'
}

function layoutOfPlainText(island: Island, node: SceneNode, changes: NodeChanges): NodeChanges {
  if (changes.textAutoResize === undefined) return {}
  const textAutoResize = node.growthWhenEdited ? releasedAutoResize(node) : 'HEIGHT'
  return {
    ...(node.textAutoResize === 'NONE' && {
      // A box drawn without any width has nothing to wrap at.
      textAutoResize: node.width > 0 ? textAutoResize : 'WIDTH_AND_HEIGHT',
    }),
    ...(node.growthWhenEdited && { growthWhenEdited: null }),
    ...(node.leadingTrim !== 'NONE' && { ...untrimmedBox(island, node), leadingTrim: 'NONE' }),
  }
}

/**
 * Whether an auto-width text was resized. A width that comes with a change of the text doesn't
 * count: the engine computed it, even if only as an estimate.
 */
function hasLeftAutoWidth({ editor }: Island, node: SceneNode, changes: NodeChanges): boolean {
  if (node.textAutoResize !== 'WIDTH_AND_HEIGHT' || !node.text) return false
  if (!('width' in changes) || touchesAny(changes, TEXT_WIDTH_KEYS)) return false
  const width = editor.renderer?.measureTextNode(node)?.width
  // Recognized text may have more room than it needs.
  return node.growthWhenEdited && width !== undefined ? node.width < width : node.width !== width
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
