import type { Canvas, Color as LibraryColor, Paint, Path } from 'canvaskit-wasm'
import { localBox } from '../../document/geometry/bounds'
import { strokeOutset } from '../../document/geometry/outsets'
import type { Rgb } from '../../document/records/color'
import type { FillPaint, NodeStroke } from '../../document/records/paint'
import type { Bounds } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { defaultFontSize, type RunStyle } from '../../document/records/text-style'
import { applyTextCase } from '../../document/text/text-case'
import { withLayer, withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import { toLibraryBlendMode } from '../paint/blend-mode'
import { drawAlignedStroke, prepareStrokePaint, withDash } from '../paint/stroke-paint'
import { grow, inkBounds, toRect } from '../scene/ink-bounds'
import { hasRunFills, type TextFillPart, textFillParts, textMask } from './fill-parts'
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
    const shader = fill?.type === 'SOLID' ? undefined : fill
    const outline = shader && isOutlineComplete(node) ? cachedTextOutline(resources, node) : null
    if (outline) canvas.drawPath(outline, paint)
    else if (!resources.fontsLoaded) drawPlainLine(resources, canvas, node, paint)
    else if (shader) drawThroughGlyphs(resources, canvas, node, paint, shader)
    else drawParagraph(resources, canvas, node, paint.getColor())
  })
}

/** Whether the outline shows all of the text: it has no underlines and can't hide words. */
function isOutlineComplete(node: SceneNode): boolean {
  const isUndecorated = ({ textDecoration = 'NONE' }: RunStyle) => textDecoration === 'NONE'
  return (
    !hasRunFills(node) &&
    isUndecorated(node) &&
    node.styleRuns.every(({ style }) => isUndecorated(style))
  )
}

/**
 * The parts in which the text has to be drawn by `renderText`. Stored glyphs, and the plain line that
 * is drawn before the fonts are loaded, can't be divided.
 */
export function separatelyFilledParts(resources: TextResources, node: SceneNode): TextFillPart[] {
  const whole = [{ text: node, fills: node.fills }]
  if (!hasRunFills(node)) return whole
  // Not for each part: the parts are copies, and the node itself is redrawn when its fonts arrive.
  if (nodeFontReadiness(resources, node) === 'pending') return []
  return resources.fontsLoaded && !isStoredText(resources, node) ? textFillParts(node) : whole
}

/** Draws what the text shows, opaque and in the color of `paint`, as a mask for a shadow. */
export function renderTextMask(
  resources: TextResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): void {
  if (nodeFontReadiness(resources, node) !== 'pending')
    renderText(resources, canvas, textMask(node), paint)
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
  if (nodeFontReadiness(resources, node) === 'pending') return null
  return isStoredText(resources, node) ? null : cachedTextOutline(resources, node)
}

/** Whether the text's fonts are lost, and its stored picture or glyphs are drawn instead. */
function isStoredText(resources: TextResources, node: SceneNode): boolean {
  return (
    nodeFontReadiness(resources, node) === 'exhausted' &&
    (resources.isTextPictureCurrent(node) || Boolean(node.figmaDerivedTextGlyphs?.length))
  )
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

/** Draws the fill masked by the drawn text. It serves texts without a complete outline. */
function drawThroughGlyphs(
  resources: TextResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
  fill: FillPaint,
): void {
  const library = resources.graphicsLibrary
  const bounds = toRect(inkBounds(node))
  deleteAfter(new library.Paint(), (layerPaint) => {
    layerPaint.setBlendMode(toLibraryBlendMode(library, fill.blendMode))
    withLayer(canvas, layerPaint, bounds, () => {
      drawParagraph(resources, canvas, node, library.BLACK)
      layerPaint.setBlendMode(library.BlendMode.SrcIn)
      withLayer(canvas, layerPaint, bounds, () => canvas.drawRect(bounds, paint))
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
