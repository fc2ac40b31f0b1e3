/*
 * Draws a ruler along the top and the left edge of the canvas, with numbered ticks at round page
 * values and a highlight with two badges for the extent of the selection. `bothRulers` describes
 * each direction as a `Ruler`, and the same drawing code then serves both, switching on
 * `vertical`. A page value becomes a screen position as value * zoom + pan. The backgrounds come
 * first, then both scales, then both selection extents, so that no tick or number covers a badge.
 */
import type { Canvas, Font } from 'canvaskit-wasm'
import { absoluteBoundsOfNodes } from '../../document/geometry/bounds'
import { existingNodes } from '../../document/graph/traversal'
import type { NodeId } from '../../document/records/node-id'
import type { RulerTheme } from '../../document/records/state/overlay-hints'
import {
  rulerBackgroundColor,
  rulerHighlightOpacity,
  rulerMajorTickLength,
  rulerMinorTickLength,
  rulerTextBaseline,
  rulerTextColor,
  rulerThickness,
  rulerTickColor,
  selectionColor,
} from '../../document/records/state/overlay-style'
import { withSavedCanvas } from '../library/canvas-state'
import { drawLabelPill } from './label-pill'
import { advanceWidth } from './label-text'
import { type OverlayPass, overlayFill, overlayStroke, WHITE } from './overlay-pass'

// These lengths are in screen pixels.
const BASELINE = rulerThickness * rulerTextBaseline
const MIN_MAJOR_SPACING = 100
const NUMBER_GAP = 2
/** Numbers this close to an edge of the selection make way for its badge. */
const BADGE_CLEARANCE = 30
const BADGE = { top: 3, height: 14, paddingX: 3, radius: 2 }
/** The left ruler's texts are this much farther from the canvas edge than the top ruler's. */
const VERTICAL_TEXT_SHIFT = { number: 3, badge: 1 }

/**
 * A step of 100 has a tick at every 20 page units, and each fifth one is major.
 */
const TICKS_PER_STEP = 5

const DEFAULT_THEME: RulerTheme = {
  background: { ...rulerBackgroundColor, a: 1 },
  tick: { ...rulerTickColor, a: 1 },
  text: { ...rulerTextColor, a: 1 },
  label: { ...WHITE, a: 1 },
}

/** One of the two rulers. A "position" is a screen coordinate along it, a "value" a page coordinate. */
interface Ruler {
  vertical: boolean
  /**
   * The screen position of page value 0.
   */
  pan: number
  zoom: number
  length: number
  /** The values of the selection's two edges. */
  selection: [start: number, end: number] | null
  font: Font
  theme: RulerTheme
}

/** The smallest distance of 1, 2 or 5 times a power of ten that spaces the numbers widely enough. */
export function rulerStep(zoom: number): number {
  // The zoom must be above 0. At zoom 3 the numbers need 33.3 page units; the magnitude is 10 and
  // the ratio 3.33, so the factor is 5 and the step 50, or 150 pixels.
  const minStep = MIN_MAJOR_SPACING / zoom
  const magnitude = 10 ** Math.floor(Math.log10(minStep))
  // A ratio above 5 takes the next power of ten: at zoom 0.15 the minimum is 667, the ratio 6.67
  // and the step 1000.
  return magnitude * ([1, 2, 5].find((factor) => minStep / magnitude <= factor) ?? 10)
}

export function drawRulers(
  pass: OverlayPass,
  canvas: Canvas,
  selectedIds: ReadonlySet<NodeId>,
  theme = DEFAULT_THEME,
): void {
  const { viewportWidth, viewportHeight } = pass.viewport
  if (viewportWidth === 0 || viewportHeight === 0) return
  const background = overlayFill(pass, theme.background, theme.background.a)
  canvas.drawRect4f(0, 0, viewportWidth, rulerThickness, background)
  // The left band starts below the top one, so a translucent background is not painted twice in
  // the corner.
  canvas.drawRect4f(0, rulerThickness, rulerThickness, viewportHeight, background)

  const rulers = bothRulers(pass, selectedIds, theme)
  for (const ruler of rulers) drawScale(pass, canvas, ruler)
  for (const ruler of rulers) drawSelectionExtent(pass, canvas, ruler)
}

function bothRulers(
  { graph, viewport, text }: OverlayPass,
  selectedIds: ReadonlySet<NodeId>,
  theme: RulerTheme,
): Ruler[] {
  const nodes = existingNodes(graph, selectedIds)
  // Ids without a node are dropped first. If none is left, the selection is null and the rulers
  // show only their scale.
  const box = nodes.length > 0 ? absoluteBoundsOfNodes(nodes, (id) => graph.getBoxOrigin(id)) : null
  const shared = { zoom: viewport.zoom, font: text.sizeFont ?? text.textFont, theme }
  return [
    {
      ...shared,
      vertical: false,
      pan: viewport.panX,
      length: viewport.viewportWidth,
      selection: box && [box.x, box.x + box.width],
    },
    {
      ...shared,
      vertical: true,
      pan: viewport.panY,
      length: viewport.viewportHeight,
      selection: box && [box.y, box.y + box.height],
    },
  ]
}

function positionOf({ zoom, pan }: Ruler, value: number): number {
  return value * zoom + pan
}

/** The part of the band between two positions, as left, top, right and bottom. */
function bandRect({ vertical }: Ruler, from: number, to: number): number[] {
  return vertical ? [0, from, rulerThickness, to] : [from, 0, to, rulerThickness]
}

/** Runs `draw` with the origin at the band's outer edge and x in reading direction: right, or up. */
function atPosition(canvas: Canvas, ruler: Ruler, position: number, draw: () => void): void {
  withSavedCanvas(canvas, () => {
    // The quarter turn takes a point (u, v) to (v, -u) on the screen. Moving by `-position` along
    // the turned x axis therefore puts the origin at y = `position`, and the turned y axis
    // measures the distance from the left canvas edge.
    if (ruler.vertical) canvas.rotate(-90, 0, 0)
    canvas.translate(ruler.vertical ? -position : position, 0)
    draw()
  })
}

function drawScale(pass: OverlayPass, canvas: Canvas, ruler: Ruler): void {
  const { pan, zoom, length } = ruler
  const step = rulerStep(zoom)
  const tickSpacing = (step * zoom) / TICKS_PER_STEP
  // Ticks are numbered from page value 0, and the first is the one at or after the corner. With
  // pan 250, length 420 and ticks 20 pixels apart, the last index is floor(170 / 20) = 8, at
  // position 410. A canvas with no room past the corner gives a count of 0 or less, and the loop
  // doesn't run.
  const firstIndex = Math.ceil((rulerThickness - pan) / tickSpacing)
  const tickCount = Math.floor((length - pan) / tickSpacing) - firstIndex + 1
  withSavedCanvas(canvas, () => {
    // Keeps the scale out of the corner: numbers on the left ruler run upward from their tick and
    // could otherwise reach into it.
    canvas.clipRect(
      bandRect(ruler, rulerThickness, length),
      pass.graphicsLibrary.ClipOp.Intersect,
      false,
    )
    // The loop counts ticks, since a sum of fractional steps would drift off the major ticks.
    for (let tick = 0; tick < tickCount; tick++) {
      const index = firstIndex + tick
      const value = (index * step) / TICKS_PER_STEP
      // This also holds left of page 0: -5 % 5 is -0, which equals 0.
      const isMajor = index % TICKS_PER_STEP === 0
      drawTick(pass, canvas, ruler, value, isMajor ? rulerMajorTickLength : rulerMinorTickLength)
      if (isMajor) drawNumber(pass, canvas, ruler, value)
    }
  })
}

function drawTick(
  pass: OverlayPass,
  canvas: Canvas,
  ruler: Ruler,
  value: number,
  relativeLength: number,
): void {
  const position = positionOf(ruler, value)
  // Ticks grow from the band's inner edge toward the canvas edge; a relative length of 0.25 starts
  // three quarters of the way in.
  const tip = rulerThickness * (1 - relativeLength)
  const paint = overlayStroke(pass, ruler.theme.tick, ruler.theme.tick.a)
  if (ruler.vertical) canvas.drawLine(tip, position, rulerThickness, position, paint)
  else canvas.drawLine(position, tip, position, rulerThickness, paint)
}

function drawNumber(pass: OverlayPass, canvas: Canvas, ruler: Ruler, value: number): void {
  const { selection, zoom, vertical, theme, font } = ruler
  // The distance is compared in screen pixels: at zoom 2 a number 10 page units from an edge is 20
  // pixels away and is skipped, while one 15 units away is kept.
  if (selection?.some((edge) => Math.abs(edge - value) * zoom < BADGE_CLEARANCE)) return
  const baseline = BASELINE + (vertical ? VERTICAL_TEXT_SHIFT.number : 0)
  const paint = overlayFill(pass, theme.text, theme.text.a)
  atPosition(canvas, ruler, positionOf(ruler, value), () =>
    canvas.drawText(String(Math.round(value)), NUMBER_GAP, baseline, paint, font),
  )
}

function drawSelectionExtent(pass: OverlayPass, canvas: Canvas, ruler: Ruler): void {
  if (!ruler.selection) return
  const [start, end] = ruler.selection
  // A selection that starts before the scale is cut off at the corner, and its start badge stays
  // there with the true value. If it also ends before the scale, or has no extent, `to` is not
  // above `from` and there is no highlight.
  const from = Math.max(rulerThickness, positionOf(ruler, start))
  const to = positionOf(ruler, end)
  const highlight = overlayFill(pass, selectionColor, rulerHighlightOpacity)
  if (to > from) canvas.drawRect(bandRect(ruler, from, to), highlight)
  drawBadge(pass, canvas, ruler, start, from)
  drawBadge(pass, canvas, ruler, end, to)
}

function drawBadge(
  pass: OverlayPass,
  canvas: Canvas,
  ruler: Ruler,
  value: number,
  position: number,
): void {
  const { vertical, theme, font } = ruler
  const { top, height, paddingX, radius } = BADGE
  const text = String(Math.round(value))
  const width = advanceWidth(font, text) + 2 * paddingX
  const baseline = BASELINE + (vertical ? VERTICAL_TEXT_SHIFT.badge : 0)
  // The pill is centered on the position: a text 20 wide gives a width of 26, a box from -13 to 13
  // and text starting at -10.
  atPosition(canvas, ruler, position, () =>
    drawLabelPill(pass, canvas, {
      text,
      font,
      radius,
      color: selectionColor,
      box: { x: -width / 2, y: top, width, height },
      textColor: theme.label,
      textOrigin: { x: paddingX - width / 2, y: baseline },
    }),
  )
}
