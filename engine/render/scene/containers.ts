/*
 * Draws the boxes of sections and component sets: first the fills of a rounded rectangle, then
 * strokes along the same rectangle. Sections dash the whole outline in one go, while component
 * sets draw corners and sides apart when a stroke is dashed. A component set without a visible
 * stroke gets a default border whose size on screen is the same at every zoom. The stroke code
 * relies on `forEachStroke` to have prepared the shared `strokePaint` before each callback.
 */
import type { Canvas } from 'canvaskit-wasm'
import type { NodeStroke } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { componentColor, componentSetBorderWidth } from '../../document/records/state/overlay-style'
import { forEachFill } from '../paint/fills'
import type { PaintContext } from '../paint/paint-context'
import { setPaintColor } from '../paint/paints'
import { drawAlignedStroke, withDash } from '../paint/stroke-paint'
import { hasSmoothCorners, makeRect } from '../paths/corners'
import { buildPath } from '../paths/path-sink'
import { INSET_BY_ALIGN } from '../paths/side-strokes'
import type { ScenePass } from './scene-pass'
import { drawIndividualSideStrokes, drawStrokeWithAlign, forEachStroke } from './strokes'

/** Sections and component sets have this radius whatever their own corner fields say. */
const CORNER_RADIUS = 5
// The dash and its gap are in screen pixels.
const COMPONENT_SET_DASH = 6
const COMPONENT_SET_DASH_GAP = 4

export function renderSection(context: PaintContext, canvas: Canvas, node: SceneNode): void {
  const rrect = fillContainer(context, canvas, node)
  // Solid strokes pass through `withDash` too, with a missing or empty dash pattern.
  forEachStroke(context, node, (stroke) =>
    withDash(context.graphicsLibrary, context.paints.strokePaint, stroke.dashPattern, 0, () => {
      if (node.independentStrokeWeights)
        drawIndividualSideStrokes(context, canvas, node, stroke.align)
      else drawRRectStrokeWithAlign(context, canvas, rrect, node, stroke)
    }),
  )
}

export function renderComponentSet(pass: ScenePass, canvas: Canvas, node: SceneNode): void {
  const rrect = fillContainer(pass, canvas, node)
  // Strokes that are all hidden count as none, so the default border shows for them as well.
  if (!hasVisible(node.strokes)) drawDefaultBorder(pass, canvas, rrect)
  forEachStroke(pass, node, (stroke) => {
    if (stroke.dashPattern?.length) drawDashedBorder(pass, canvas, node, stroke)
    else drawRRectStrokeWithAlign(pass, canvas, rrect, node, stroke)
  })
}

/** Returns the rounded rectangle that it filled. */
function fillContainer(context: PaintContext, canvas: Canvas, node: SceneNode): Float32Array {
  const rrect = context.graphicsLibrary.RRectXY(makeRect(node), CORNER_RADIUS, CORNER_RADIUS)
  forEachFill(context, canvas, node, node.fills, () =>
    canvas.drawRRect(rrect, context.paints.fillPaint),
  )
  return rrect
}

function drawRRectStrokeWithAlign(
  context: PaintContext,
  canvas: Canvas,
  rrect: Float32Array,
  node: SceneNode,
  { align }: NodeStroke,
): void {
  if (hasSmoothCorners(node)) {
    drawStrokeWithAlign(context, canvas, node, align)
    return
  }
  const { graphicsLibrary: library, paints } = context
  // This is a function so that a path is built only if the alignment needs one. The last argument
  // strokes the rectangle directly.
  const makeShape = () => buildPath(library, (builder) => builder.addRRect(rrect))
  drawAlignedStroke(library, canvas, paints.strokePaint, align, node, makeShape, () =>
    canvas.drawRRect(rrect, paints.strokePaint),
  )
}

function drawDefaultBorder(pass: ScenePass, canvas: Canvas, rrect: Float32Array): void {
  const { auxStroke } = pass.paints
  // The width and dash below are divided by the zoom, so a picture of this border recorded at one
  // zoom would be wrong at another.
  pass.stats.dependsOnZoom = true
  setPaintColor(auxStroke, componentColor, 1)
  auxStroke.setStrokeWidth(componentSetBorderWidth / pass.zoom)
  // At zoom 2 the dash is 3 and the gap 2 in page units, which the canvas scales back to 6 and 4
  // on screen.
  const dash = [COMPONENT_SET_DASH / pass.zoom, COMPONENT_SET_DASH_GAP / pass.zoom]
  withDash(pass.graphicsLibrary, auxStroke, dash, 0, () => canvas.drawRRect(rrect, auxStroke))
}

/** Draws solid corners, and a dash that restarts on every side. */
function drawDashedBorder(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  stroke: NodeStroke,
): void {
  const {
    graphicsLibrary: library,
    paints: { strokePaint },
  } = context
  // A positive inset moves the line into the box, a negative one out of it. The radius changes by
  // the same amount to keep the corners concentric: an inset of 2 leaves a radius of 3, and one of
  // 5 or more gives square corners.
  const inset = stroke.weight * INSET_BY_ALIGN[stroke.align]
  const [left, top, right, bottom] = makeRect(node, -inset)
  const radius = Math.max(0, CORNER_RADIUS - inset)
  const size = 2 * radius
  // The arc is a quarter of the circle inscribed in this square. Angles run clockwise from the
  // right, so 180 starts at the left edge and ends at the top.
  const drawCorner = (x: number, y: number, startAngle: number) =>
    canvas.drawArc([x, y, x + size, y + size], startAngle, 90, false, strokePaint)

  // Butt caps end each arc where its side begins. Longer caps would run into the first dash.
  strokePaint.setStrokeCap(library.StrokeCap.Butt)
  drawCorner(left, top, 180)
  drawCorner(right - size, top, 270)
  drawCorner(right - size, bottom - size, 0)
  drawCorner(left, bottom - size, 90)
  // The corners above are drawn before the dash is set, which keeps them solid. Starting one gap
  // length into the pattern shortens the first dash: with 6 and 4, a side begins with a dash of 2.
  withDash(library, strokePaint, stroke.dashPattern, stroke.dashPattern?.[1] ?? 0, () => {
    canvas.drawLine(left + radius, top, right - radius, top, strokePaint)
    canvas.drawLine(right, top + radius, right, bottom - radius, strokePaint)
    canvas.drawLine(right - radius, bottom, left + radius, bottom, strokePaint)
    canvas.drawLine(left, bottom - radius, left, top + radius, strokePaint)
  })
}
