import type { LayerNode } from '../../contract/layer-document'
import { existingNodes } from '../../engine/document/graph/traversal'
import { clamp } from '../../engine/document/records/clamp'
import type { NodeId } from '../../engine/document/records/node-id'
import type { Size } from '../../engine/document/records/point'
import type { NodeChanges, SceneNode } from '../../engine/document/records/scene-node'
import type { Editor } from '../../engine/editor/create-editor'
import { boxAroundText, grownBox, neededSize } from '../../engine/render/text/text-box'
import { missingFaces } from '../fonts/missing-faces'
import type { LayerDocumentAdapter } from './adapter'

type MeasureText = (node: SceneNode, maxWidth: number) => Size | null

const MAX_FITTED_SIZE = 2048
const BISECTION_STEPS = 16
const UNLIMITED_WIDTH = 1_000_000
const MIN_GROWTH = 0.5

/** Whether the text was recognized in an image and has not been sized to its box yet. */
export function isPendingFit(record: LayerNode | undefined): record is LayerNode {
  return Boolean(record?.recognition) && record?.text_fit === 'pending'
}

/** The texts that fitting may change, optionally only among `nodeIds`. New texts are included. */
export function textFitCandidates(
  { graph, metadataByNodeId }: LayerDocumentAdapter,
  nodeIds?: readonly NodeId[],
): SceneNode[] {
  return (nodeIds ? existingNodes(graph, nodeIds) : [...graph.getAllNodes()]).filter((node) => {
    const record = metadataByNodeId.get(node.id)
    const isFixed = record?.recognition && node.textAutoResize === 'NONE'
    return node.type === 'TEXT' && (!isFixed || isPendingFit(record))
  })
}

/**
 * Sizes recognized text to its box, once, and grows the box of any other text around its glyphs.
 * Records no undo entry. Returns the number of nodes changed.
 */
export function fitLayerText(
  editor: Editor,
  adapter: LayerDocumentAdapter,
  nodeIds?: readonly NodeId[],
): number {
  const { graph, renderer, state } = editor
  if (!renderer) return 0
  const measure: MeasureText = (node, maxWidth) => {
    const size = renderer.measureTextNode(node, maxWidth)
    return size && Number.isFinite(size.width) && Number.isFinite(size.height) ? size : null
  }

  let changed = 0
  for (const node of textFitCandidates(adapter, nodeIds)) {
    // Typed text gets its box when the edit is committed.
    if (!node.text || node.id === state.editingTextId) continue
    const record = adapter.metadataByNodeId.get(node.id)
    let changes: NodeChanges | null = null
    if (isPendingFit(record)) {
      if (renderer.isNodeFontLoaded(node) && hasOwnFaces(node))
        changes = fitToBox(node, record.recognition?.source === 'vision', measure)
      if (changes) record.text_fit = 'done'
    } else if (node.growthWhenEdited) {
      if (hasOwnFaces(node)) changes = growWithEdit(node, measure)
    } else if (node.textAutoResize === 'WIDTH_AND_HEIGHT') changes = fitToContent(node, measure)
    else if (hasOwnFaces(node)) changes = growToContent(node, measure)
    if (!changes) continue
    graph.updateNode(node.id, changes)
    changed++
  }
  if (changed > 0) editor.requestRender()
  return changed
}

/** A fitted size is saved, so it must not come from a substitute font. */
function hasOwnFaces(node: SceneNode): boolean {
  return missingFaces(node).length === 0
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
  return scaleText(node, low)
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

/** Enlarges the box of edited recognized text if its lines need it. The box never shrinks. */
function growWithEdit(node: SceneNode, measure: MeasureText): NodeChanges | null {
  const size = neededSize(node, (text) =>
    measure(text, text.textAutoResize === 'WIDTH_AND_HEIGHT' ? UNLIMITED_WIDTH : text.width),
  )
  const isHeld = !size || (size.width <= node.width && size.height - node.height <= MIN_GROWTH)
  return isHeld ? null : grownBox(node, size)
}

function growToContent(node: SceneNode, measure: MeasureText): NodeChanges | null {
  const height = measure(node, node.width)?.height ?? 0
  if (height - node.height <= MIN_GROWTH) return null
  return boxAroundText(node, { width: node.width, height }, height)
}

/** Text placed with a click doesn't wrap: its box is as wide as its longest line. */
function fitToContent(node: SceneNode, measure: MeasureText): NodeChanges | null {
  const content = measure(node, UNLIMITED_WIDTH)
  if (!content) return null
  const size = { width: content.width || node.width, height: Math.max(node.height, content.height) }
  if (size.width === node.width && size.height === node.height) return null
  return boxAroundText(node, size, content.height)
}
