/*
 * Shows a path while the pen draws it: the segments so far, a preview of the next one, the tangent
 * handles and the vertices. Paths are converted to screen coordinates before they are stroked, so
 * widths and radii are in screen pixels. Existing segments get a black stroke with a thin outline
 * over it, the preview just the outline. Vertices come last and cover the line ends.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import { addPoints, isZeroVector, negate, zeroVector } from '../../../document/geometry/vector-math'
import { opaqueBlack } from '../../../document/records/color'
import type { PagePoint, Point } from '../../../document/records/point'
import {
  selectionColor,
  tangentHandleKnobSize,
} from '../../../document/records/state/overlay-style'
import { closingSegment, isClosing } from '../../../document/records/state/vector-editing'
import {
  transformVectorNetwork,
  type VectorNetwork,
} from '../../../document/records/vector-network'
import { deleteAfter } from '../../library/deletion'
import { appendOpenChains } from '../../paths/network-paths'
import { buildPath } from '../../paths/path-sink'
import type { PenOverlayState } from '../../scene/overlay-state'
import { type OverlayPass, overlayStroke } from '../overlay-pass'
import { drawHandleLine, drawKnob, PATH_OUTLINE_COLOR, VERTEX_RADIUS } from './vector-marks'

type PagePath = Pick<VectorNetwork, 'vertices' | 'segments'>

const LIVE_STROKE_WIDTH = 2
const HANDLE_OPACITY = 0.5
const CLOSING_VERTEX_RADIUS = 5

export function drawPenOverlay(
  pass: OverlayPass,
  canvas: Canvas,
  pen: PenOverlayState | null | undefined,
): void {
  if (!pen?.vertices.length) return
  strokePagePath(pass, canvas, pen, overlayStroke(pass, opaqueBlack, 1, LIVE_STROKE_WIDTH))
  const outline = overlayStroke(pass, PATH_OUTLINE_COLOR)
  strokePagePath(pass, canvas, pen, outline)
  const band = rubberBand(pen)
  if (band) strokePagePath(pass, canvas, band, outline)
  drawSegmentHandles(pass, canvas, pen)
  drawDragHandles(pass, canvas, pen)
  pen.vertices.forEach((vertex, index) => {
    const radius = index === 0 && pen.closingToFirst ? CLOSING_VERTEX_RADIUS : VERTEX_RADIUS
    drawKnob(pass, canvas, vertex, radius)
  })
}

function strokePagePath(pass: OverlayPass, canvas: Canvas, path: PagePath, paint: Paint): void {
  const { panX, panY, zoom } = pass.viewport
  // Maps x to zoom * x + panX, and y likewise. Scaling the points and not the canvas keeps the
  // live stroke 2 pixels wide at any zoom.
  const { segments, vertices } = transformVectorNetwork([zoom, 0, panX, 0, zoom, panY], {
    ...path,
    regions: [],
  })
  // Library paths live outside the garbage-collected heap, so this one is deleted as soon as it is
  // drawn.
  deleteAfter(
    buildPath(pass.graphicsLibrary, (sink) => appendOpenChains(sink, segments, vertices)),
    (screenPath) => canvas.drawPath(screenPath, paint),
  )
}

/** The segment that the next click, or the release of a closing press, would add. */
function rubberBand(pen: PenOverlayState): PagePath | null {
  const { vertices, cursorX, cursorY, dragTangent } = pen
  // The closing segment refers to the pen's vertices by index, so they are passed on whole. The
  // cursor position plays no part here.
  if (isClosing(pen)) return { vertices, segments: [closingSegment(pen)] }
  if (cursorX === undefined || cursorY === undefined) return null
  // A network of its own, so 0 and 1 are not indices into the pen's vertices. From (50, 50) with a
  // drag tangent of (0, 40), the curve leaves toward (50, 90) and reaches the cursor without a
  // tangent.
  return {
    vertices: [vertices.at(-1)!, { x: cursorX, y: cursorY }],
    segments: [
      { start: 0, end: 1, tangentStart: dragTangent ?? zeroVector(), tangentEnd: zeroVector() },
    ],
  }
}

function drawSegmentHandles(pass: OverlayPass, canvas: Canvas, pen: PenOverlayState): void {
  function drawUnlessZero(vertexIndex: number, tangent: Point): void {
    // The tip of a zero tangent lies on the vertex itself, so there is no handle to show.
    if (!isZeroVector(tangent)) drawHandle(pass, canvas, pen.vertices[vertexIndex]!, tangent)
  }
  for (const { start, end, tangentStart, tangentEnd } of pen.segments) {
    drawUnlessZero(start, tangentStart)
    drawUnlessZero(end, tangentEnd)
  }
  // The closing segment is not among pen.segments, so the loop above misses this tangent. It
  // starts at the last vertex.
  if (pen.closingTangentStart) drawUnlessZero(pen.vertices.length - 1, pen.closingTangentStart)
}

function drawDragHandles(pass: OverlayPass, canvas: Canvas, pen: PenOverlayState): void {
  const { dragTangent, oppositeDragTangent } = pen
  if (!dragTangent) return
  // A pending close drags the handles of the first vertex, any other drag those of the last. The
  // list can't be empty, as drawPenOverlay returns early then.
  const anchor = pen.vertices.at(pen.pendingClose ? 0 : -1)!
  drawHandle(pass, canvas, anchor, dragTangent)
  // Without an opposite tangent of its own, the second handle mirrors the first: (0, 40) gives (0,
  // -40).
  drawHandle(pass, canvas, anchor, oppositeDragTangent ?? negate(dragTangent))
}

function drawHandle(pass: OverlayPass, canvas: Canvas, vertex: PagePoint, tangent: Point): void {
  const tip = addPoints(vertex, tangent)
  drawHandleLine(pass, canvas, vertex, tip, selectionColor, HANDLE_OPACITY)
  drawKnob(pass, canvas, tip, tangentHandleKnobSize, { rimOpacity: HANDLE_OPACITY })
}
