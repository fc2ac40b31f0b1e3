/*
 * Draws the visible strokes of a node, either by stroking a path or by filling outlines that the
 * node already carries. `forEachStroke` sets up the shared stroke paint before each callback and
 * `drawStrokes` adds the fill paint, so the functions below rely on both being ready. Because the
 * paints are shared, one stroke has to be drawn completely before the next is prepared. Vectors
 * take their own way through `drawVectorStroke`, and other shapes choose between ready outlines,
 * separate sides and an aligned stroke.
 */
import type { Canvas } from 'canvaskit-wasm'
import type { Color } from '../../document/records/color'
import type { NodeStroke, StrokeAlign } from '../../document/records/paint'
import { hasVisible } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import type { VectorNetwork } from '../../document/records/vector-network'
import { withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import { drawNodeShape } from '../paint/draw-shape'
import { resolveStrokeColor } from '../paint/paint-color'
import type { PaintContext } from '../paint/paint-context'
import { setPaintColor } from '../paint/paints'
import {
  drawAlignedStroke,
  prepareStrokePaint,
  toLibraryCap,
  toLibraryJoin,
  withDash,
} from '../paint/stroke-paint'
import { makeDashedCenterLine } from '../paths/center-line'
import { incidentSegments } from '../paths/network-paths'
import { clipNodeShape, drawPaths, makeNodeShapePath } from '../paths/node-shape'
import { getFillGeometry, getStrokeGeometry, getVectorStrokePath } from '../paths/path-cache'
import { hasSideStrokes, sideStrokeLines } from '../paths/side-strokes'
import { branchChains } from '../paths/stroke-path'

/** Calls `draw` for each visible stroke, with the stroke paint prepared for it. */
export function forEachStroke(
  context: PaintContext,
  node: SceneNode,
  draw: (stroke: NodeStroke, color: Color) => void,
): void {
  // With independent weights a `weight` of 0 is let through, because the sides bring their own
  // widths.
  node.strokes.forEach((stroke, index) => {
    // The library would draw a width of 0 as a hairline.
    if (!stroke.visible || (stroke.weight <= 0 && !node.independentStrokeWeights)) return
    const color = resolveStrokeColor(stroke, index, node, context.graph)
    prepareStrokePaint(context.graphicsLibrary, context.paints.strokePaint, node, stroke, color)
    draw(stroke, color)
  })
}

/** Draws the strokes of any node but a text. */
export function drawStrokes(context: PaintContext, canvas: Canvas, node: SceneNode): void {
  forEachStroke(context, node, (stroke, color) => {
    // Stroke geometry is filled.
    setPaintColor(context.paints.fillPaint, color, stroke.opacity)
    if (node.type === 'VECTOR') {
      drawVectorStroke(context, canvas, node, stroke)
    } else if (
      node.strokeGeometry.length > 0 &&
      stroke.align === 'INSIDE' &&
      node.type !== 'LINE'
    ) {
      // The clip cuts off whatever part of the outline reaches beyond the shape. Saving the canvas
      // keeps that clip from affecting the next stroke.
      withSavedCanvas(canvas, () => {
        clipNodeShape(context.graphicsLibrary, canvas, node)
        drawPaths(canvas, getStrokeGeometry(context.paths, node), context.paints.fillPaint)
      })
    } else {
      drawShapeStroke(context, canvas, node, stroke)
    }
  })
}

function drawShapeStroke(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  stroke: NodeStroke,
): void {
  withDash(context.graphicsLibrary, context.paints.strokePaint, stroke.dashPattern, 0, () => {
    if (hasSideStrokes(node)) {
      drawIndividualSideStrokes(context, canvas, node, stroke.align)
    } else {
      // A line has no inside.
      drawStrokeWithAlign(context, canvas, node, node.type === 'LINE' ? 'CENTER' : stroke.align)
    }
  })
}

export function drawStrokeWithAlign(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  align: StrokeAlign,
): void {
  const { graphicsLibrary: library, paints } = context
  const makeShape = () => makeNodeShapePath(library, node)
  const drawNodeStroke = () => drawNodeShape(context, canvas, node, paints.strokePaint)
  drawAlignedStroke(library, canvas, paints.strokePaint, align, node, makeShape, drawNodeStroke)
}

export function drawIndividualSideStrokes(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  align: StrokeAlign,
): void {
  const { strokePaint } = context.paints
  // Each side overwrites the width in the shared paint, and the last side's width stays there
  // after the loop.
  for (const { weight, x1, y1, x2, y2 } of sideStrokeLines(node, align)) {
    strokePaint.setStrokeWidth(weight)
    canvas.drawLine(x1, y1, x2, y2, strokePaint)
  }
}

function drawVectorStroke(
  context: PaintContext,
  canvas: Canvas,
  node: SceneNode,
  stroke: NodeStroke,
): void {
  const {
    graphicsLibrary: library,
    paths,
    paints: { fillPaint, strokePaint },
  } = context
  // An empty dash pattern has length 0 and goes on to the undashed ways below. Dashes follow the
  // center line, so `stroke.align` plays no part here.
  if (stroke.dashPattern?.length && node.vectorNetwork) {
    // Unlike other strokes, dashes don't inherit the node's cap and join.
    strokePaint.setStrokeCap(toLibraryCap(library, stroke.cap))
    strokePaint.setStrokeJoin(toLibraryJoin(library, stroke.join))
    // This path is made for a single draw and deleted after it, unlike those from the path cache,
    // which other draws may use again.
    deleteAfter(makeDashedCenterLine(library, node.vectorNetwork), (path) =>
      withDash(library, strokePaint, stroke.dashPattern, 0, () =>
        canvas.drawPath(path, strokePaint),
      ),
    )
    return
  }
  // A centered stroke without rounding or a visible fill is drawn from its line even if the node
  // has stroke geometry. Other vectors use the line only when that geometry is missing: a filled
  // vector with stroke geometry gets null here and is drawn from its outline.
  const isBareLine = stroke.align === 'CENTER' && node.cornerRadius === 0 && !hasVisible(node.fills)
  const line =
    isBareLine || node.strokeGeometry.length === 0 ? getVectorStrokePath(paths, node) : null
  if (line && !line.isEmpty()) {
    // The line is stroked directly: a cached outline is smooth only at the scale it was made for.
    const canAlign = stroke.align !== 'CENTER' && node.vectorNetwork && isClosed(node.vectorNetwork)
    // An open path, or a vector without a network, is stroked on its center whatever alignment it
    // asks for.
    const align = canAlign ? stroke.align : 'CENTER'
    const makeShape = () => makeNodeShapePath(library, node)
    drawAlignedStroke(library, canvas, strokePaint, align, node, makeShape, () =>
      canvas.drawPath(line, strokePaint),
    )
  } else {
    // An inside stroke is drawn once for each fill path, clipped to that path. With two separate
    // fill paths, clipping to both in a row would leave only their overlap, so each pass has its
    // own saved canvas. Other alignments get the single null entry, which means one pass without a
    // clip.
    const clips = stroke.align === 'INSIDE' ? getFillGeometry(paths, node) : null
    for (const clip of clips ?? [null]) {
      withSavedCanvas(canvas, () => {
        if (clip) canvas.clipPath(clip, library.ClipOp.Intersect, true)
        drawPaths(canvas, getStrokeGeometry(paths, node), fillPaint)
      })
    }
  }
}

/** Whether the network consists of closed outlines: only they have an inside and an outside. */
function isClosed(network: VectorNetwork): boolean {
  // The degree is the number of segments that meet at a point. A triangle has degrees 2, 2, 2 and
  // passes this test, while an open path over three points has 1, 2, 1 and fails. Two loops that
  // share a point give it degree 4, which is even too.
  const degrees = [...incidentSegments(network.segments).values()].map(({ length }) => length)
  return branchChains(network).length === 0 && degrees.every((degree) => degree % 2 === 0)
}
