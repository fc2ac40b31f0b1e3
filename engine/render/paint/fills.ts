/*
 * Draws a node's fills one after another with a single shared fill paint. The code first decides
 * what to draw: text parts, separate regions or the whole shape. For each fill it then loads
 * shader, color and blend mode onto the paint, calls back to draw, and resets the paint. A
 * callback must therefore draw at once and not keep the paint. A pattern fill leads back into the
 * same code to record its source node as a tile.
 */
import type { Canvas, Shader } from 'canvaskit-wasm'
import type { NodeId } from '../../document/records/node-id'
import type { FillPaint } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import { withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import { recordPicture } from '../library/record-picture'
import { drawPaths } from '../paths/node-shape'
import { getFillGeometry } from '../paths/path-cache'
import { renderText, separatelyFilledParts } from '../text/draw-text'
import { isNormalBlendMode, toLibraryBlendMode } from './blend-mode'
import { drawNodeShape } from './draw-shape'
import { applyGradientFill } from './gradient-fill'
import { applyImageFill, clipFitMargins } from './image-fill'
import { resolveFillColor, UNBOUND } from './paint-color'
import type { PaintContext } from './paint-context'
import { setPaintColor } from './paints'
import { findPatternSource, layOutPatternTile } from './pattern-tile'
import { adoptShader } from './shader'

interface FillContext extends PaintContext {
  /** The pattern sources being drawn further up; a pattern that reaches one of them stops there. */
  readonly patternStack?: readonly NodeId[]
}

/** Draws all visible fills of the node's shape; region by region where regions have their own. */
export function drawFills(context: FillContext, canvas: Canvas, node: SceneNode): void {
  if (node.type === 'TEXT') {
    drawTextFills(context, canvas, node)
    return
  }
  const hasRegionFills =
    node.type === 'VECTOR' && node.fillGeometry.some(({ fills }) => fills?.length)
  if (!hasRegionFills) {
    forEachFill(context, canvas, node, node.fills, () => drawNodeFill(context, canvas, node))
    return
  }
  getFillGeometry(context.paths, node)?.forEach((path, index) => {
    const regionFills = node.fillGeometry[index]?.fills
    // An empty list counts as none. The fallback has to be node.fills itself and not a copy,
    // because forEachFill compares the lists by identity to decide whether bindings apply.
    const fills = regionFills?.length ? regionFills : node.fills
    forEachFill(context, canvas, node, fills, () => canvas.drawPath(path, context.paints.fillPaint))
  })
}

function drawTextFills(context: FillContext, canvas: Canvas, node: SceneNode): void {
  for (const { text, fills } of separatelyFilledParts(context.text, node)) {
    forEachFill(context, canvas, node, fills, (fill) =>
      renderText(context.text, canvas, text, context.paints.fillPaint, fill),
    )
  }
}

/** Draws the node's shape with the prepared fill paint. */
function drawNodeFill(context: PaintContext, canvas: Canvas, node: SceneNode): void {
  const { fillPaint } = context.paints
  // A vector with fill geometry is filled along it; one without falls through to its own vector
  // paths.
  if (node.type === 'VECTOR' && node.fillGeometry.length > 0) {
    drawPaths(canvas, getFillGeometry(context.paths, node), fillPaint)
  } else {
    drawNodeShape(context, canvas, node, fillPaint)
  }
}

/**
 * Prepares the fill paint for each visible fill that can be drawn and calls `draw`. Variable
 * bindings and OKLCH colors apply only when `fills` is the node's own list.
 */
export function forEachFill(
  context: FillContext,
  canvas: Canvas,
  node: SceneNode,
  fills: readonly FillPaint[],
  draw: (fill: FillPaint) => void,
): void {
  const {
    graphicsLibrary: library,
    paints: { fillPaint },
  } = context
  for (let index = 0; index < fills.length; index++) {
    const fill = fills[index]!
    // The index counts hidden fills too, so each binding stays with its fill: after one hidden
    // fill, the next has index 1.
    if (
      !fill.visible ||
      !applyFill(context, canvas, fill, node, fills === node.fills ? index : UNBOUND)
    )
      continue
    const blends = !isNormalBlendMode(fill.blendMode)
    if (blends) fillPaint.setBlendMode(toLibraryBlendMode(library, fill.blendMode))
    try {
      if (fill.type === 'IMAGE' && fill.imageScaleMode === 'FIT') {
        // The clip is meant for this fill alone, so the canvas is restored before the next one.
        withSavedCanvas(canvas, () => {
          clipFitMargins(context, canvas, fill, node)
          draw(fill)
        })
      } else {
        draw(fill)
      }
    } finally {
      // The next fill uses the same paint, and a leftover shader or blend mode would show in it,
      // so both are reset even when draw throws. A solid fill sets no shader.
      if (fill.type !== 'SOLID') fillPaint.setShader(null)
      if (blends) fillPaint.setBlendMode(library.BlendMode.SrcOver)
    }
  }
}

/** Sets the fill's shader, color and opacity on the fill paint; false when it cannot be drawn. */
function applyFill(
  context: FillContext,
  canvas: Canvas,
  fill: FillPaint,
  node: SceneNode,
  bindingIndex: number,
): boolean {
  // Has to come before the color. Recording a pattern's source draws with this same paint and
  // would overwrite a color that was already set.
  if (!applyShader(context, canvas, fill, node)) return false
  // The fill's opacity replaces the alpha of its color.
  setPaintColor(
    context.paints.fillPaint,
    resolveFillColor(fill, bindingIndex, node, context.graph),
    fill.opacity,
  )
  return true
}

function applyShader(
  context: FillContext,
  canvas: Canvas,
  fill: FillPaint,
  node: SceneNode,
): boolean {
  switch (fill.type) {
    case 'SOLID':
    case 'NOISE':
    case 'CUSTOM':
      return true
    case 'IMAGE':
      return applyImageFill(context, canvas, fill, node)
    case 'PATTERN':
      // Without a shader the pattern shows as its solid color.
      adoptShader(context.paints.fillPaint, makePatternShader(context, fill, node))
      return true
    default:
      return applyGradientFill(context, fill, node)
  }
}

/**
 * Records one tile of the source node's fills and repeats it in both directions. Null when there
 * is no source, or when the source is already being drawn further up.
 */
function makePatternShader(context: FillContext, fill: FillPaint, node: SceneNode): Shader | null {
  const { graphicsLibrary: library, patternStack = [] } = context
  const source = findPatternSource(context.graph, fill, node)
  // Ends cycles. If A is filled with B and B with A, the stack grows to [B] and then [B, A]; when
  // B comes up again the result is null, and that fill shows its solid color.
  if (!source || patternStack.includes(source.id)) return null
  const { width, height, scale, copies } = layOutPatternTile(fill, source)
  const tileRect = [0, 0, width, height]
  // The stack is copied and not extended in place, so another fill on the same level can still use
  // the same source.
  const tileContext = {
    ...context,
    deviceScale: null,
    supersampling: undefined,
    patternStack: [...patternStack, source.id],
  }
  const picture = recordPicture(library, tileRect, (canvas) => {
    for (const { x, y } of copies) {
      withSavedCanvas(canvas, () => {
        // Translating before scaling keeps x and y in tile units: with x 10 and scale 2 the copy
        // starts at 10, not at 20.
        canvas.translate(x, y)
        canvas.scale(scale, scale)
        drawFills(tileContext, canvas, source)
      })
    }
  })
  const { Repeat } = library.TileMode
  // The rectangle sets the size of the repeated tile, not the area that gets filled. The picture
  // can be deleted once the shader exists, because the shader holds its own reference to the
  // recording.
  return deleteAfter(picture, () =>
    picture.makeShader(Repeat, Repeat, library.FilterMode.Linear, undefined, tileRect),
  )
}
