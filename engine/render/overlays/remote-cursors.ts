/*
 * Draws each remote cursor: the boxes of the nodes in its selection, then an arrow at its page
 * position and, if it has a name, a tag beside the arrow. The tip is mapped to the screen once,
 * and the arrow and the tag are laid out from it in screen pixels, so both keep their size at
 * every zoom. Cursors are painted in array order, so a later one covers an earlier one.
 */
import type { Canvas } from 'canvaskit-wasm'
import type { Rgb } from '../../document/records/color'
import type { ScreenPoint } from '../../document/records/point'
import type { RemoteCursor } from '../../document/records/state/overlay-hints'
import { deleteAfter } from '../library/deletion'
import { buildPath } from '../paths/path-sink'
import { drawLabelPill } from './label-pill'
import { labelWidth } from './label-text'
import { strokeNodeBox } from './node-outlines'
import { type OverlayPass, overlayFill, overlayStroke, WHITE } from './overlay-pass'
import { pageToScreen } from './screen-space'

const SELECTION_OPACITY = 0.6
const SELECTION_WIDTH = 1.5
const POINTER_SIZE = 9
const POINTER_BORDER_WIDTH = 2
/** The arrow's outline after its tip, in multiples of `POINTER_SIZE`. */
const POINTER_OUTLINE = [
  [0, 1.35],
  [0.38, 1],
  [0.72, 1.5],
  [0.92, 1.38],
  [0.58, 0.88],
  [1, 0.82],
] as const
const NAME_TAG = {
  fontSize: 10,
  offsetX: 12,
  offsetY: 20,
  paddingX: 4,
  height: 14,
  baseline: 10,
  radius: 4,
}

export function drawRemoteCursors(
  pass: OverlayPass,
  canvas: Canvas,
  cursors: readonly RemoteCursor[] = [],
): void {
  for (const cursor of cursors) {
    const { color, name, selection = [] } = cursor
    const stroke = overlayStroke(pass, color, SELECTION_OPACITY, SELECTION_WIDTH)
    for (const id of selection) {
      // An id without a node in this graph is skipped; the cursor's arrow is still drawn.
      const node = pass.graph.getNode(id)
      if (node) strokeNodeBox(pass, canvas, node, stroke)
    }
    const tip = pageToScreen(pass.viewport, cursor)
    drawPointer(pass, canvas, tip, color)
    if (name) drawNameTag(pass, canvas, tip, name, color)
  }
}

function drawPointer(pass: OverlayPass, canvas: Canvas, tip: ScreenPoint, color: Rgb): void {
  const arrow = buildPath(pass.graphicsLibrary, (builder) => {
    // With the tip at (100, 100), the first outline point is (100, 100 + 1.35 * 9) = (100,
    // 112.15).
    builder.moveTo(tip.x, tip.y)
    for (const [x, y] of POINTER_OUTLINE)
      builder.lineTo(tip.x + x * POINTER_SIZE, tip.y + y * POINTER_SIZE)
    builder.close()
  })
  deleteAfter(arrow, () => {
    // The border comes first. It is centered on the outline, so the fill then covers its inner
    // half and leaves 1 pixel of white outside.
    canvas.drawPath(arrow, overlayStroke(pass, WHITE, 1, POINTER_BORDER_WIDTH))
    canvas.drawPath(arrow, overlayFill(pass, color))
  })
}

function drawNameTag(
  pass: OverlayPass,
  canvas: Canvas,
  tip: ScreenPoint,
  text: string,
  color: Rgb,
): void {
  const font = pass.labelFont
  if (!font) return
  const { fontSize, offsetX, offsetY, paddingX, height, baseline, radius } = NAME_TAG
  const labelSize = font.getSize()
  // The font belongs to the pass, so its size is changed for this tag only and put back even if
  // drawing throws. It must be set before the text is measured.
  font.setSize(fontSize)
  try {
    const textOrigin = { x: tip.x + offsetX, y: tip.y + offsetY }
    const width = labelWidth(pass.text, font, text) + 2 * paddingX
    // A tip at (100, 100) puts the text at (112, 120) and the box's top left corner at (108, 110).
    const box = { x: textOrigin.x - paddingX, y: textOrigin.y - baseline, width, height }
    drawLabelPill(pass, canvas, { text, font, color, box, radius, textOrigin })
  } finally {
    font.setSize(labelSize)
  }
}
