/*
 * Draws the hints for a hovered auto layout frame: dashed outlines around its children, or
 * hatching over its gaps or one padding, with a badge for the value on request. Short markers for
 * the paddings and gaps follow on top, whatever part is hovered. Regions are computed in the
 * frame's own units and multiplied by the zoom when drawn inside `withNodeAxes`, so line widths,
 * stripes and markers keep their size on screen.
 */
import type { Canvas } from 'canvaskit-wasm'
import {
  PADDING_FIELDS,
  PADDING_SIDES,
  paddingBand,
  spacingGaps,
} from '../../document/geometry/auto-layout-regions'
import { rectCenter } from '../../document/geometry/bounds'
import { flowChildren, isFlex } from '../../document/graph/flow-children'
import type { Color } from '../../document/records/color'
import type { BoundsRect, LocalPoint } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import type { AutoLayoutHover } from '../../document/records/state/overlay-hints'
import {
  layoutMarkerWidth,
  paddingFillColor,
  paddingMarkerColor,
  selectionColor,
  spacingFillColor,
  spacingMarkerColor,
} from '../../document/records/state/overlay-style'
import { deleteAfter } from '../library/deletion'
import { buildPath } from '../paths/path-sink'
import { drawLabelPill } from './label-pill'
import { strokeNodeBox } from './node-outlines'
import { type OverlayPass, overlayFill, overlayStroke, withDashedStroke } from './overlay-pass'
import { localToScreen, withNodeAxes } from './screen-space'

/**
 * The horizontal distance between stripes in screen pixels, the same at each zoom.
 */
const HATCH_STEP = 8
/** A huge region gets wider stripes, so that it can't hang the page. */
const MAX_HATCH_LINES = 20_000
/**
 * Half of a marker's length in screen pixels; a marker is 24 long.
 */
const MARKER_HALF_LENGTH = 12
/**
 * Measures in screen pixels. `offset` moves the badge's center both right and up from the region's
 * center.
 */
const BADGE = {
  offset: 18,
  minWidth: 24,
  characterWidth: 8,
  paddingX: 5,
  height: 22,
  baseline: 16,
  radius: 5,
}

/**
 * The alpha of each color is passed on as the opacity of its paint.
 */
interface HintColors {
  line: Color
  fill: Color
}

const PADDING_COLORS: HintColors = { line: paddingMarkerColor, fill: paddingFillColor }
const SPACING_COLORS: HintColors = { line: spacingMarkerColor, fill: spacingFillColor }

export function drawAutoLayoutHover(
  pass: OverlayPass,
  canvas: Canvas,
  hover?: AutoLayoutHover | null,
): void {
  const frame = hover && pass.graph.getNode(hover.nodeId)
  if (!frame || !isFlex(frame)) return
  const children = flowChildren(pass.graph, frame)
  const isRow = frame.layoutMode === 'HORIZONTAL'
  // Children that touch or overlap leave a gap without size along the layout direction, which gets
  // neither hatching nor a marker.
  const gaps = spacingGaps(frame, children).filter((gap) => (isRow ? gap.width : gap.height) > 0)
  const { kind, side } = hover

  if (kind === 'children') {
    withDashedStroke(pass, 1, (paint) => {
      for (const child of children) strokeNodeBox(pass, canvas, child, paint)
    })
  } else if (kind === 'spacing' || kind === 'spacing-value') {
    for (const gap of gaps) drawHatching(pass, canvas, frame, gap, SPACING_COLORS)
    // All gaps are hatched, but only the first gets a badge. It shows the frame's `itemSpacing`,
    // not the measured size of the gap.
    if (kind === 'spacing-value' && gaps[0])
      drawValueBadge(pass, canvas, frame, gaps[0], frame.itemSpacing)
  } else if (side && (kind === 'padding' || kind === 'padding-value')) {
    const band = paddingBand(frame, side)
    drawHatching(pass, canvas, frame, band, PADDING_COLORS)
    if (kind === 'padding-value')
      drawValueBadge(pass, canvas, frame, band, frame[PADDING_FIELDS[side]])
  }
  drawMarkers(pass, canvas, frame, gaps)
}

/** A short line in the middle of each padding and each gap. */
function drawMarkers(
  pass: OverlayPass,
  canvas: Canvas,
  frame: SceneNode,
  gaps: readonly BoundsRect[],
): void {
  const { zoom } = pass.viewport

  function drawMarker(center: LocalPoint, isVertical: boolean, color: Color): void {
    // Only the center is scaled by the zoom. The half length is added afterwards, so the marker
    // doesn't grow with the frame.
    const [x, y] = [center.x * zoom, center.y * zoom]
    const [dx, dy] = isVertical ? [0, MARKER_HALF_LENGTH] : [MARKER_HALF_LENGTH, 0]
    canvas.drawLine(
      x - dx,
      y - dy,
      x + dx,
      y + dy,
      overlayStroke(pass, color, color.a, layoutMarkerWidth),
    )
  }

  withNodeAxes(pass, canvas, frame, () => {
    for (const side of PADDING_SIDES) {
      if (frame[PADDING_FIELDS[side]] <= 0) continue
      // The marker runs along the padding's band: upright on the left and right, level at the top
      // and bottom.
      drawMarker(
        rectCenter(paddingBand(frame, side)),
        side === 'left' || side === 'right',
        paddingMarkerColor,
      )
    }
    const isRow = frame.layoutMode === 'HORIZONTAL'
    // A gap only gives the position along the layout direction. Across it, the marker sits in the
    // middle of the frame, even where the gap's own center is elsewhere.
    for (const { x, y } of gaps.map(rectCenter)) {
      drawMarker(
        isRow ? { x, y: frame.height / 2 } : { x: frame.width / 2, y },
        isRow,
        spacingMarkerColor,
      )
    }
  })
}

function drawHatching(
  pass: OverlayPass,
  canvas: Canvas,
  frame: SceneNode,
  region: BoundsRect,
  { line, fill }: HintColors,
): void {
  if (region.width <= 0 || region.height <= 0) return
  const {
    graphicsLibrary: library,
    viewport: { zoom },
  } = pass
  const [width, height] = [region.width * zoom, region.height * zoom]
  const rect = library.XYWHRect(0, 0, width, height)
  // Up to a width and height of 160,000 together the step stays 8; at 400,000 it becomes 20, which
  // keeps the count near the maximum.
  const step = Math.max(HATCH_STEP, (width + height) / MAX_HATCH_LINES)
  const lines = buildPath(library, (builder) => {
    // Each stripe rises to the right at 45 degrees. Starting at `-height` covers the upper left
    // corner: with a height of 50, the first stripe runs from (-50, 50) to (0, 0).
    for (let x = -height; x < width; x += step) builder.moveTo(x, height).lineTo(x + height, 0)
  })
  deleteAfter(lines, () =>
    withNodeAxes(pass, canvas, frame, () => {
      canvas.translate(region.x * zoom, region.y * zoom)
      canvas.drawRect(rect, overlayFill(pass, fill, fill.a))
      // The stripes stick out to the left and right of the region by up to its height, so they are
      // clipped to it.
      canvas.clipRect(rect, library.ClipOp.Intersect, true)
      canvas.drawPath(lines, overlayStroke(pass, line, line.a))
    }),
  )
}

/** Shows the value above and to the right of the region's center. */
function drawValueBadge(
  pass: OverlayPass,
  canvas: Canvas,
  frame: SceneNode,
  region: BoundsRect,
  value: number,
): void {
  // Without a label font the badge is left out, while the hatching and markers still appear.
  const font = pass.labelFont
  if (!font) return
  const { offset, minWidth, characterWidth, paddingX, height, baseline, radius } = BADGE
  const text = String(Math.round(value))
  // The box is laid out in screen coordinates around this point, outside `withNodeAxes`, so the
  // badge stays upright on a rotated frame.
  const center = localToScreen(pass, frame, rectCenter(region))
  // One digit needs 8 + 10 = 18 and gets the minimum of 24; three digits get 34.
  const width = Math.max(minWidth, characterWidth * text.length + 2 * paddingX)
  const box = { x: center.x + offset - width / 2, y: center.y - offset - height / 2, width, height }
  const textOrigin = { x: box.x + paddingX, y: box.y + baseline }
  drawLabelPill(pass, canvas, { text, font, color: selectionColor, box, radius, textOrigin })
}
