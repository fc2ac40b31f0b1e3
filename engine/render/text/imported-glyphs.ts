/*
 * Draws a text from the glyph outlines stored on its node, without shaping it, and then adds the
 * underlines. Each outline is scaled and placed by its own record, while the underlines are worked
 * out from the glyph positions, the style runs and one baseline shared by the whole node. The
 * caller's paint colors the glyphs and is copied for underlines that have no solid fill of their
 * own. Paths and paints created on the way are deleted as soon as they have been used.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import type { SceneNode } from '../../document/records/scene-node'
import type { CharacterStyle, DerivedTextGlyph, StyleRun } from '../../document/records/text-style'
import { resolveCharacterStyle } from '../../fonts/node-fonts'
import { deleteAfter } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { createPaint, setPaintColor } from '../paint/paints'
import { commandsBlobToPath } from '../paths/commands-blob'
import { buildPath } from '../paths/path-sink'
import { firstSolidFill } from './paragraph/paragraph-style'

/**
 * A stretch of underline in one style, from left to right in the node's x coordinates.
 */
interface Underline {
  left: number
  right: number
  style: CharacterStyle
}

/** The one size and weight at which imported glyphs are drawn without anti-aliasing. */
const ALIASED_STYLE = { fontSize: 20, fontWeight: 400 }
/**
 * Shortens only the stretches in the node's own style: in a node 100 wide they stop at 99.25,
 * while a run that reaches the end of the text goes on to 100.
 */
const UNDERLINE_END_INSET = 0.75
const PLAIN_UNDERLINE_DROP = 2.75
const DOT_WIDTH = 1
const PATTERN_STEP = 2
/** Longer underlines get a coarser pattern, so that an imported width can't hang the page. */
const MAX_PATTERN_STEPS = 10_000
const DECORATION_FIELDS = [
  'textDecoration',
  'textDecorationStyle',
  'textDecorationThickness',
  'textDecorationFills',
  'textUnderlineOffset',
] as const

/** Draws the glyph outlines kept from an imported file. Returns false if the node has none. */
export function drawImportedGlyphs(
  library: GraphicsLibrary,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): boolean {
  const glyphs = node.figmaDerivedTextGlyphs
  if (!glyphs?.length) return false
  // The paint is the caller's, so anti-aliasing is turned on again even if a glyph throws. This
  // also happens before the paint is copied for underlines, which are therefore drawn smoothly at
  // every size.
  paint.setAntiAlias(
    node.fontSize !== ALIASED_STYLE.fontSize || node.fontWeight !== ALIASED_STYLE.fontWeight,
  )
  try {
    for (const glyph of glyphs) drawGlyph(library, canvas, glyph, paint)
  } finally {
    paint.setAntiAlias(true)
  }
  // Y grows downward, so the largest value is the lowest baseline. It is rounded as in drawGlyph,
  // to keep the underline's distance from the glyphs constant.
  const baseline = glyphs.reduce(
    (lowest, glyph) => Math.max(lowest, Math.round(glyph.y)),
    -Infinity,
  )
  const underlines = underlinesOf(node, glyphs)
  // The lengths are summed so that the limit holds for the node as a whole: a total of 300 keeps
  // the step of 2, and 50,000 gives a step of 5.
  const length = underlines.reduce((sum, { left, right }) => sum + (right - left), 0)
  const step = Math.max(PATTERN_STEP, length / MAX_PATTERN_STEPS)
  for (const underline of underlines) {
    const y = underlineY(node, underline.style, baseline)
    deleteAfter(underlinePaint(library, underline.style, paint), (linePaint) =>
      drawUnderline(library, canvas, underline, y, step, linePaint),
    )
  }
  return true
}

function drawGlyph(
  library: GraphicsLibrary,
  canvas: Canvas,
  glyph: DerivedTextGlyph,
  paint: Paint,
): void {
  // The matrix is row by row. With size 20, x 5 and y 30.4, the outline point (0.5, 0.7) lands at
  // (15, 16).
  const { x, y, fontSize, commandsBlob } = glyph
  // The outline is in em units with y pointing up. Scaling the canvas would scale a gradient too.
  const toNode = [fontSize, 0, x, 0, -fontSize, Math.round(y), 0, 0, 1]
  const placed = deleteAfter(commandsBlobToPath(library, commandsBlob, 'NONZERO'), (outline) =>
    buildPath(library, (builder) => builder.addPath(outline, toNode)),
  )
  deleteAfter(placed, () => canvas.drawPath(placed, paint))
}

/** The node's underline, interrupted by the runs that have a decoration of their own. */
function underlinesOf(node: SceneNode, glyphs: readonly DerivedTextGlyph[]): Underline[] {
  // Without a glyph at the index, the position is proportional: index 5 of 10 characters in a
  // width of 200 gives 100.
  const xAt = (index: number) =>
    index >= node.text.length
      ? node.width
      : (glyphs[index]?.x ?? (node.width * index) / node.text.length)
  const nodeStyle = resolveCharacterStyle(node)
  const nodeRight = Math.max(0, node.width - UNDERLINE_END_INSET)
  const spans: Underline[] = []
  let left = 0
  // Sorting lets left advance through the text. In a node 100 wide, a run from x 40 to 70 gives
  // the stretches 0 to 40, 40 to 70 and 70 to 99.25.
  for (const run of node.styleRuns.filter(setsDecoration).sort((a, b) => a.start - b.start)) {
    const span = { left: xAt(run.start), right: xAt(run.start + run.length) }
    spans.push({ left, right: Math.min(span.left, nodeRight), style: nodeStyle })
    spans.push({ ...span, style: resolveCharacterStyle(node, run.style) })
    // The maximum keeps left from moving back when a run ends before an earlier one does.
    left = Math.max(left, span.right)
  }
  spans.push({ left, right: nodeRight, style: nodeStyle })
  // Drops the empty stretches pushed above, such as the one before a run at the start, and leaves
  // a gap where a run turns the underline off.
  return spans.filter((span) => span.style.textDecoration === 'UNDERLINE' && span.left < span.right)
}

function setsDecoration({ style }: StyleRun): boolean {
  return DECORATION_FIELDS.some((field) => style[field] !== undefined)
}

function thicknessOf(style: CharacterStyle): number {
  return style.textDecorationThickness ?? 1
}

function underlineY(node: SceneNode, style: CharacterStyle, baseline: number): number {
  // For a baseline of 30, a plain underline lies at 32.75. A dotted one of thickness 2 at font
  // size 20 lies at 30 + 10 - 0.5 = 39.5.
  const isPlain = style.textDecorationStyle === 'SOLID' && style.textDecorationFills.length === 0
  const drop = isPlain ? PLAIN_UNDERLINE_DROP : node.fontSize / 2 - thicknessOf(style) / 4
  return baseline + drop + (style.textUnderlineOffset ?? 0)
}

function underlinePaint(library: GraphicsLibrary, style: CharacterStyle, textPaint: Paint): Paint {
  const fills = style.textDecorationFills
  const color = firstSolidFill(fills)?.color
  // A copy keeps the text's own paint, such as a gradient, and lets the stroke settings change
  // without touching the caller's paint.
  const paint = color ? createPaint(library, 'Fill') : textPaint.copy()
  if (color) setPaintColor(paint, color, color.a * (fills[0]?.opacity ?? 1))
  // The wave is an open line, and filling it would color the areas between the curve and its
  // chord.
  if (style.textDecorationStyle === 'WAVY') paint.setStyle(library.PaintStyle.Stroke)
  paint.setStrokeWidth(thicknessOf(style))
  return paint
}

function drawUnderline(
  library: GraphicsLibrary,
  canvas: Canvas,
  underline: Underline,
  y: number,
  step: number,
  paint: Paint,
): void {
  const { left, right, style } = underline
  const thickness = thicknessOf(style)
  if (style.textDecorationStyle === 'WAVY') {
    drawWave(library, canvas, underline, y, step, paint)
  } else if (style.textDecorationStyle === 'DOTTED') {
    const top = y - thickness / 3
    for (const x of patternPositions(underline, step)) {
      // The last dot is cut off at the right end: from 0 to 4.5 with step 2, the dots start at 0,
      // 2 and 4, and the last is half as wide.
      canvas.drawRect4f(x, top, Math.min(x + DOT_WIDTH, right), top + thickness, paint)
    }
  } else {
    canvas.drawRect4f(left, y, right, y + thickness, paint)
  }
}

/** Multiplies by an index, since adding a step to a huge position would not change it. */
function patternPositions({ left, right }: Underline, step: number): number[] {
  return Array.from({ length: Math.ceil((right - left) / step) }, (_, index) => left + index * step)
}

function drawWave(
  library: GraphicsLibrary,
  canvas: Canvas,
  underline: Underline,
  y: number,
  step: number,
  paint: Paint,
): void {
  const { left, right, style } = underline
  // The minimums keep thin waves visible: thickness 1 gives amplitude 0.5 and wavelength 6,
  // thickness 2 gives 1 and 10.
  const amplitude = Math.max(0.5, thicknessOf(style) / 2)
  const wavelength = Math.max(6, 5 * thicknessOf(style))
  const wave = buildPath(library, (builder) => {
    builder.moveTo(left, y)
    // The first position is left itself, where the path already starts. The phase counts from
    // there, so each wave begins at height y.
    for (const x of patternPositions(underline, step).slice(1)) {
      builder.lineTo(x, y + amplitude * Math.sin((2 * Math.PI * (x - left)) / wavelength))
    }
    builder.lineTo(right, y)
  })
  deleteAfter(wave, () => canvas.drawPath(wave, paint))
}
