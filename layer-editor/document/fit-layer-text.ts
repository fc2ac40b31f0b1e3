import type { LayerNode } from '../../contract/layer-document'
import { clamp } from '../../engine/document/records/clamp'
import type { NodeId } from '../../engine/document/records/node-id'
import type { Size } from '../../engine/document/records/point'
import type { NodeChanges, SceneNode } from '../../engine/document/records/scene-node'
import type { Editor } from '../../engine/editor/create-editor'
import type { LayerDocumentAdapter } from './adapter'

type MeasureText = (node: SceneNode, maxWidth: number) => Size | null

const MAX_FITTED_SIZE = 2048
const BISECTION_STEPS = 16
const UNLIMITED_WIDTH = 1_000_000
const MIN_GROWTH = 0.5
const GROWTH_SHARE_ABOVE = { TOP: 0, CENTER: 0.5, BOTTOM: 1 }

/** The text records that still need fitting, optionally only among `nodeIds`. */
export function textFitCandidates(
  adapter: LayerDocumentAdapter,
  nodeIds?: readonly NodeId[],
): LayerNode[] {
  return [...adapter.metadataByNodeId.values()].filter(
    (record) =>
      record.type === 'text' &&
      (!record.recognition || record.text_fit === 'pending') &&
      (!nodeIds || nodeIds.includes(record.id)),
  )
}

/**
 * Sizes recognized text to its box, once, and grows the box of any other text to its content.
 * Records no undo entry. Returns the number of nodes changed.
 */
export function fitLayerText(
  editor: Editor,
  adapter: LayerDocumentAdapter,
  nodeIds?: readonly NodeId[],
): number {
  const { graph, renderer } = editor
  if (!renderer) return 0
  const measure: MeasureText = (node, maxWidth) => {
    const size = renderer.measureTextNode(node, maxWidth)
    return size && Number.isFinite(size.width) && Number.isFinite(size.height) ? size : null
  }

  let changed = 0
  for (const record of textFitCandidates(adapter, nodeIds)) {
    const node = graph.getNode(record.id)
    if (node?.type !== 'TEXT' || !node.text) continue
    // A fit is final, so it must not be made with a substitute font.
    if (record.recognition && !renderer.isNodeFontLoaded(node)) continue
    const changes = record.recognition
      ? fitToBox(node, record.recognition.source === 'vision', measure)
      : growToContent(node, measure)
    if (!changes) continue
    graph.updateNode(node.id, changes)
    if (record.recognition) record.text_fit = 'done'
    changed++
  }
  if (changed > 0) editor.requestRender()
  return changed
}

function fitToBox(node: SceneNode, shrinkOnly: boolean, measure: MeasureText): NodeChanges | null {
  let low = 1
  let high = clamp(2 * node.height, 2, MAX_FITTED_SIZE)
  if (shrinkOnly) high = Math.min(high, Math.max(1, node.fontSize))
  for (let step = 0; step < BISECTION_STEPS; step++) {
    const middle = (low + high) / 2
    const size = measure({ ...node, ...scaleText(node, middle) }, UNLIMITED_WIDTH)
    if (!size) return null
    if (size.width <= node.width && size.height <= node.height) low = middle
    else high = middle
  }
  return { ...scaleText(node, low), textAutoResize: 'NONE' }
}

function scaleText(node: SceneNode, fontSize: number): NodeChanges {
  const baseSize = Math.max(1, node.fontSize)
  const scale = fontSize / baseSize
  return {
    fontSize,
    lineHeight: (node.lineHeight || baseSize) * scale,
    styleRuns: node.styleRuns.map((run) => {
      const style = { ...run.style }
      if (style.fontSize) style.fontSize *= scale
      if (style.lineHeight) style.lineHeight *= scale
      return { ...run, style }
    }),
  }
}

function growToContent(node: SceneNode, measure: MeasureText): NodeChanges | null {
  const height = Math.ceil(measure(node, node.width)?.height ?? 0)
  const growth = height - node.height
  if (growth <= MIN_GROWTH) return null
  return {
    y: node.y - growth * GROWTH_SHARE_ABOVE[node.textAlignVertical],
    height,
    textAutoResize: 'HEIGHT',
  }
}
