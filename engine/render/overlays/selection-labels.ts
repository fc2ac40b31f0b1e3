/*
 * Draws the labels of a selection: the title of a single node, and a pill with the width and
 * height below the selection. One node and several nodes are each reduced to a `SizeLabel` in page
 * units. Only its anchor is mapped to the screen, so the pill shows page sizes and keeps its own
 * dimensions at every zoom.
 */
import type { Canvas, Font } from 'canvaskit-wasm'
import { boundsOfPoints } from '../../document/geometry/bounds'
import { nodeHandlePoints } from '../../document/geometry/node-transform'
import type { Rgb } from '../../document/records/color'
import type { PagePoint, Size } from '../../document/records/point'
import { isComponentType, type SceneNode } from '../../document/records/scene-node'
import { componentColor, selectionColor } from '../../document/records/state/overlay-style'
import { drawLabelPill } from './label-pill'
import { advanceWidth } from './label-text'
import { drawFrameTitle } from './labels/frame-title'
import { chromeColorOf, type OverlayPass } from './overlay-pass'
import { pageToScreen } from './screen-space'

const SIZE_LABEL = { gap: 6, height: 18, paddingX: 6, baseline: 13, radius: 4 }

interface SizeLabel extends Size {
  /** The label hangs below this point. */
  anchor: PagePoint
  color: Rgb
}

/** `nodes` are the selected nodes as they are shown, with a previewed rotation applied. */
export function drawSelectionLabels(
  pass: OverlayPass,
  canvas: Canvas,
  nodes: readonly SceneNode[],
): void {
  const { labelFont, sizeFont, overlay } = pass
  const [first] = nodes
  // Both fonts are required: if either is missing, neither label is drawn.
  if (!labelFont || !sizeFont || !first) return
  // A protected frame belongs to the host's own structure, so its name is not shown.
  if (nodes.length === 1 && !overlay.protectedNodeIds?.has(first.id))
    drawFrameTitle(pass, canvas, labelFont, first)
  const label = nodes.length === 1 ? singleSizeLabel(pass, first) : groupSizeLabel(pass, nodes)
  drawSizeLabel(pass, canvas, sizeFont, label)
}

function singleSizeLabel({ graph }: OverlayPass, node: SceneNode): SizeLabel {
  // The node's own sides are shown, so a 200 by 100 node reads 200 × 100 at any rotation.
  const { width, height } = node
  return { width, height, anchor: nodeHandlePoints(node, graph).s, color: chromeColorOf(node) }
}

function groupSizeLabel({ graph }: OverlayPass, nodes: readonly SceneNode[]): SizeLabel {
  // For several nodes the size is that of the upright page box around them, so rotation counts: a
  // 200 by 100 node turned by 90 degrees takes up 100 by 200.
  const { minX, minY, maxX, maxY } = boundsOfPoints(
    nodes.flatMap((node) => Object.values(nodeHandlePoints(node, graph))),
  )
  // A box from (0, 50) to (300, 150) reads 300 × 100 and is anchored at (150, 150). One node that
  // is not a component type is enough for the plain selection color.
  return {
    width: maxX - minX,
    height: maxY - minY,
    anchor: { x: (minX + maxX) / 2, y: maxY },
    color: nodes.every((node) => isComponentType(node.type)) ? componentColor : selectionColor,
  }
}

function drawSizeLabel(pass: OverlayPass, canvas: Canvas, font: Font, label: SizeLabel): void {
  const { gap, height, paddingX, baseline, radius } = SIZE_LABEL
  const text = `${Math.round(label.width)} × ${Math.round(label.height)}`
  const anchor = pageToScreen(pass.viewport, label.anchor)
  const width = advanceWidth(font, text) + 2 * paddingX
  // A text 50 wide gives a pill 62 wide, which starts 31 pixels left of the anchor; its text
  // starts 25 left of the anchor, with the baseline 6 + 13 = 19 below it.
  const box = { x: anchor.x - width / 2, y: anchor.y + gap, width, height }
  const textOrigin = { x: box.x + paddingX, y: box.y + baseline }
  drawLabelPill(pass, canvas, { text, font, color: label.color, box, radius, textOrigin })
}
