import type { Canvas, Font } from 'canvaskit-wasm'
import { type Color, opaqueBlack, type Rgb } from '../../../document/records/color'
import type { BoundsRect } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { withSavedCanvas } from '../../library/canvas-state'
import { resolveFillColor } from '../../paint/paint-color'
import { advanceWidth, drawLabelPill } from '../label-pill'
import { type OverlayPass, WHITE } from '../overlay-pass'
import { pageToScreen } from '../screen-space'
import { ELLIPSIS, fitText } from './fit-text'
import type { LabelCache, SectionEntry, WithNode } from './label-cache'
import { findTopmost, isInLabelBox, type LabelQuery } from './label-hit'

const PILL = { height: 24, paddingX: 8, gap: 6, radius: 5, baseline: 16.8 }
const DEFAULT_PILL_COLOR: Readonly<Color> = { r: 0.37, g: 0.37, b: 0.37, a: 1 }

/** Relative to the section's corner: above it, or inside for a nested section. */
function pillBox(textWidth: number, sectionWidth: number, nested: boolean): BoundsRect {
  return {
    x: 0,
    y: nested ? PILL.gap : -PILL.gap - PILL.height,
    width: Math.min(textWidth + 2 * PILL.paddingX, sectionWidth),
    height: PILL.height,
  }
}

function pillColor({ graph }: OverlayPass, section: SceneNode): Color {
  const [fill] = section.fills
  return fill?.visible ? resolveFillColor(fill, 0, section, graph) : DEFAULT_PILL_COLOR
}

function contrastingColor({ r, g, b }: Rgb): Color {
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
  { node, absX, absY, nested }: WithNode<SectionEntry>,
): void {
  const sectionWidth = Math.max(node.width * pass.viewport.zoom, 0)
  const room = sectionWidth - 2 * PILL.paddingX
  const text = room > advanceWidth(font, ELLIPSIS) ? fitText(font, node.name, room) : ELLIPSIS
  const box = pillBox(advanceWidth(font, text), sectionWidth, nested)
  const color = pillColor(pass, node)
  const anchor = pageToScreen(pass.viewport, { x: absX, y: absY })
  withSavedCanvas(canvas, () => {
    canvas.translate(anchor.x, anchor.y)
    canvas.rotate(node.rotation, 0, 0)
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
  const { graph, zoom, font } = query
  if (!font) return null
  return findTopmost(graph, labels.getAllSections(), (node, { absX, absY, nested }) => {
    const box = pillBox(advanceWidth(font, node.name), node.width * zoom, nested)
    return isInLabelBox(query, { x: absX, y: absY }, node.rotation, box)
  })
}
