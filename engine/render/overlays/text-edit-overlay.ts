/*
 * Draws the frame, the selection highlights and the caret of a running text edit, from back to
 * front. It needs a laid-out paragraph in the editor and draws nothing without one. The caret is
 * left out while text is selected.
 */
import type { Canvas } from 'canvaskit-wasm'
import type { SceneNode } from '../../document/records/scene-node'
import {
  caretColor,
  selectionColor,
  textSelectionColor,
} from '../../document/records/state/overlay-style'
import type { ScenePass } from '../scene/scene-pass'
import { fittedSize } from '../text/measure-text'
import { overlayFill } from './overlay-pass'
import { drawSelectionRect, drawTwoToneBar } from './selection-rect'

/** Runs during the scene walk, so the canvas is in the node's local coordinates. */
export function drawTextEditOverlay(pass: ScenePass, canvas: Canvas, node: SceneNode): void {
  const { textEditor, selectionTheme } = pass.overlay
  if (!textEditor?.state?.paragraph) return
  // One screen pixel in local units. At zoom 4 it is 0.25, so the lines don't get thicker as the
  // view zooms in.
  const screenPixel = 1 / pass.zoom
  // The node takes this size only when the edit is committed; until then its box may cut the text.
  const fitted = fittedSize(node, textEditor.state.paragraph)
  const box = {
    minX: 0,
    minY: 0,
    maxX: Math.max(node.width, fitted.width),
    maxY: Math.max(node.height, fitted.height),
  }
  drawSelectionRect({ paints: pass.paints, selectionTheme }, canvas, box, {
    color: selectionColor,
    pixel: screenPixel,
  })

  const highlight = overlayFill(pass, textSelectionColor, textSelectionColor.a)
  for (const { x, y, width, height } of textEditor.getSelectionRects()) {
    canvas.drawRect4f(x, y, x + width, y + height, highlight)
  }

  const caret = textEditor.caretVisible && !textEditor.hasSelection() && textEditor.getCaretRect()
  if (!caret) return
  // With a selection theme the caret is a two-tone bar, given as a line of zero width.
  if (selectionTheme) {
    const line = { minX: caret.x, minY: caret.y0, maxX: caret.x, maxY: caret.y1 }
    drawTwoToneBar(pass, canvas, line, selectionTheme, screenPixel)
    return
  }
  // Centers the bar on caret.x: at zoom 2 it reaches 0.25 to either side.
  const halfWidth = screenPixel / 2
  canvas.drawRect4f(
    caret.x - halfWidth,
    caret.y0,
    caret.x + halfWidth,
    caret.y1,
    overlayFill(pass, caretColor),
  )
}
