/*
 * Draws each section's name in a colored pill at the section's rotated corner, and finds the
 * section whose pill is under a point. Both directions read positions from the `LabelCache`, which
 * must be up to date before either is called. They share `pillTop` and `pillWidth`, so a change to
 * the pill's measures reaches the drawing and the hit test together.
 */
import type { Canvas, Font } from 'canvaskit-wasm'
import { type Color, opaqueBlack, type Rgb } from '../../../document/records/color'
import type { SceneNode } from '../../../document/records/scene-node'
import { withSavedCanvas } from '../../library/canvas-state'
import { resolveFillColor } from '../../paint/paint-color'
import { drawLabelPill } from '../label-pill'
import { advanceWidth, labelWidth } from '../label-text'
import { type OverlayPass, WHITE } from '../overlay-pass'
import { pageToScreen } from '../screen-space'
import { ELLIPSIS, fitText } from './fit-text'
import type { LabelCache, SectionEntry, WithNode } from './label-cache'
import { findTopmost, isInLabelBox, type LabelQuery } from './label-hit'

const PILL = { height: 24, paddingX: 8, gap: 6, radius: 5, baseline: 16.8 }
const DEFAULT_PILL_COLOR: Readonly<Color> = { r: 0.37, g: 0.37, b: 0.37, a: 1 }

/** The pill's top relative to the section's corner: above it, or inside for a nested section. */
function pillTop(nested: boolean): number {
  // A top-level pill spans -30 to -6, a nested one 6 to 30.
  return nested ? PILL.gap : -PILL.gap - PILL.height
}

function pillWidth(textWidth: number, sectionWidth: number): number {
  // A text of 50 pixels asks for 66, but in a section 40 pixels wide on screen the pill gets 40.
  return Math.min(textWidth + 2 * PILL.paddingX, sectionWidth)
}

function pillColor({ graph }: OverlayPass, section: SceneNode): Color {
  // Only the first fill counts. If it is hidden or there is none, the pill is gray.
  const [fill] = section.fills
  return fill?.visible ? resolveFillColor(fill, 0, section, graph) : DEFAULT_PILL_COLOR
}

function contrastingColor({ r, g, b }: Rgb): Color {
  // Green weighs most and blue least: pure blue has a luma of 0.114 and gets white text.
  const luma = 0.299 * r + 0.587 * g + 0.114 * b
  return luma > 0.5 ? opaqueBlack : { ...WHITE, a: 1 }
}

export function drawSectionTitles(pass: OverlayPass, canvas: Canvas, labels: LabelCache): void {
  const font = pass.text.sectionTitleFont
  if (!font) return
  for (const section of labels.getSections(pass.graph, pass.worldViewport))
    drawSectionTitle(pass, canvas, font, section)
}

function drawSectionTitle(
  pass: OverlayPass,
  canvas: Canvas,
  font: Font,
  { node, corner, rotation, nested }: WithNode<SectionEntry>,
): void {
  const sectionWidth = Math.max(node.width * pass.viewport.zoom, 0)
  const room = sectionWidth - 2 * PILL.paddingX
  // A section 10 pixels wide leaves a room of -6, for which `fitText` would return an empty
  // string. The pill then shows an ellipsis and is cut to 10 pixels.
  const text =
    room > advanceWidth(font, ELLIPSIS) ? fitText(pass.text, font, node.name, room) : ELLIPSIS
  const width = pillWidth(labelWidth(pass.text, font, text), sectionWidth)
  const box = { x: 0, y: pillTop(nested), width, height: PILL.height }
  const color = pillColor(pass, node)
  const anchor = pageToScreen(pass.viewport, corner)
  withSavedCanvas(canvas, () => {
    canvas.translate(anchor.x, anchor.y)
    canvas.rotate(rotation, 0, 0)
    drawLabelPill(pass, canvas, {
      text,
      font,
      box,
      color,
      alpha: color.a,
      radius: PILL.radius,
      textColor: contrastingColor(color),
      textOrigin: { x: PILL.paddingX, y: box.y + PILL.baseline },
    })
  })
}

export function hitTestSectionTitle(query: LabelQuery, labels: LabelCache): SceneNode | null {
  const { graph, zoom, text, font } = query
  if (!font) return null
  // A section is listed before those nested in it and the search runs from the end, so a nested
  // title wins over its container's.
  return findTopmost(graph, labels.getAllSections(), (node, { corner, rotation, nested }) => {
    // The name needs no shortening here: one too wide for the section makes `pillWidth` return the
    // section's own width.
    const measureWidth = () => pillWidth(labelWidth(text, font, node.name), node.width * zoom)
    const box = { y: pillTop(nested), height: PILL.height, measureWidth }
    return isInLabelBox(query, corner, rotation, box)
  })
}
