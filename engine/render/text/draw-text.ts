import type { Canvas, Color as LibraryColor, Paint, Path } from 'canvaskit-wasm'
import { localBox } from '../../document/geometry/bounds'
import { strokeOutset } from '../../document/geometry/outsets'
import type { Rgb } from '../../document/records/color'
import type { FillPaint, NodeStroke } from '../../document/records/paint'
import type { Bounds } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { defaultFontSize } from '../../document/records/text-style'
import { applyTextCase } from '../../document/text/text-case'
import { withLayer, withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import { drawAlignedStroke, prepareStrokePaint, withDash } from '../paint/stroke-paint'
import { grow, toRect } from '../scene/ink-bounds'
import { nodeFontReadiness } from './font-readiness'
import { drawImportedGlyphs } from './imported-glyphs'
import { cachedTextOutline } from './outline/text-outline-path'
import {
  AS_DRAWN,
  buildParagraph,
  paragraphOrigin,
  verticalTextOffset,
} from './paragraph/build-paragraph'
import type { TextResources } from './text-resources'

/**
 * Draws the node's text in its own coordinates with `paint`, on which `fill` has been prepared.
 * Without a fill it uses the paint's color. Text whose fonts are loading is not drawn.
 */
export function renderText(
  resources: TextResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
  fill?: FillPaint,
): void {
  if (!node.text) return
  const readiness = nodeFontReadiness(resources, node)
  if (readiness === 'pending') return
  withTextClip(resources, canvas, node, () => {
    if (readiness === 'exhausted' && drawStoredText(resources, canvas, node, paint)) return
    const outline = fill && fill.type !== 'SOLID' ? cachedTextOutline(resources, node) : null
    if (outline) canvas.drawPath(outline, paint)
    else if (!resources.fontsLoaded) drawPlainLine(resources, canvas, node, paint)
    else if (fill?.type.startsWith('GRADIENT')) drawThroughGlyphs(resources, canvas, node, paint)
    else drawParagraph(resources, canvas, node, paint.getColor())
  })
}

/** Draws one stroke around the glyph outlines, with `paint` set up here. */
export function drawTextStroke(
  resources: TextResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
  stroke: NodeStroke,
  color: Rgb,
): void {
  const outline = strokeOutline(resources, node)
  if (!outline) return
  const library = resources.graphicsLibrary
  prepareStrokePaint(library, paint, node, stroke, color)
  withTextClip(resources, canvas, node, () =>
    withDash(library, paint, stroke.dashPattern, 0, () =>
      drawAlignedStroke(
        library,
        canvas,
        paint,
        stroke.align,
        node,
        () => outline.copy(),
        () => canvas.drawPath(outline, paint),
      ),
    ),
  )
}

/** Null when `renderText` draws nothing, or draws stored glyphs that the outline would not match. */
function strokeOutline(resources: TextResources, node: SceneNode): Path | null {
  const readiness = nodeFontReadiness(resources, node)
  if (readiness === 'pending') return null
  const isStored =
    readiness === 'exhausted' &&
    (resources.isTextPictureCurrent(node) || node.figmaDerivedTextGlyphs?.length)
  return isStored ? null : cachedTextOutline(resources, node)
}

export function clipsText({ textAutoResize }: SceneNode): boolean {
  return textAutoResize === 'NONE' || textAutoResize === 'TRUNCATE'
}

/** What a text that is clipped shows: its box, and the stroke of the glyphs at its edges. */
export function textClip(node: SceneNode): Bounds {
  return grow(localBox(node), strokeOutset(node.strokes))
}

function withTextClip(
  { graphicsLibrary }: TextResources,
  canvas: Canvas,
  node: SceneNode,
  draw: () => void,
): void {
  if (!clipsText(node)) {
    draw()
    return
  }
  withSavedCanvas(canvas, () => {
    canvas.clipRect(toRect(textClip(node)), graphicsLibrary.ClipOp.Intersect, false)
    draw()
  })
}

/** Draws the node's stored text picture or imported glyphs; false if it can draw neither. */
function drawStoredText(
  resources: TextResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): boolean {
  const library = resources.graphicsLibrary
  const picture =
    resources.isTextPictureCurrent(node) &&
    node.textPicture &&
    library.MakePicture(node.textPicture)
  if (!picture) return drawImportedGlyphs(library, canvas, node, paint)
  deleteAfter(picture, () => canvas.drawPicture(picture))
  return true
}

function drawParagraph(
  resources: TextResources,
  canvas: Canvas,
  node: SceneNode,
  color: LibraryColor,
): void {
  const paragraph = resources.shapingCache.paragraph(node, color, () =>
    buildParagraph(resources, node, color, AS_DRAWN),
  )
  const { x, y } = paragraphOrigin(node, paragraph)
  canvas.drawParagraph(paragraph, x, y)
}

/** Fills the box, masked by the drawn glyphs. It serves faces without readable outlines. */
function drawThroughGlyphs(
  resources: TextResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): void {
  const library = resources.graphicsLibrary
  const box = [0, 0, node.width, node.height]
  withLayer(canvas, undefined, box, () => {
    drawParagraph(resources, canvas, node, library.BLACK)
    deleteAfter(new library.Paint(), (maskPaint) => {
      maskPaint.setBlendMode(library.BlendMode.SrcIn)
      withLayer(canvas, maskPaint, box, () => canvas.drawRect(box, paint))
    })
  })
}

function drawPlainLine(
  { textFont }: TextResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): void {
  const size = node.fontSize || defaultFontSize
  const baseline = verticalTextOffset(node, size) + size
  canvas.drawText(applyTextCase(node.text, node.textCase), 0, baseline, paint, textFont)
}
