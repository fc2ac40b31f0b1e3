import type { Canvas, Paint } from 'canvaskit-wasm'
import type { SceneNode } from '../../document/records/scene-node'
import type { CharacterStyle, DerivedTextGlyph, StyleRun } from '../../document/records/text-style'
import { resolveCharacterStyle } from '../../fonts/node-fonts'
import { withSavedCanvas } from '../library/canvas-state'
import { deleteAfter } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { createPaint, setPaintColor } from '../paint/paints'
import { commandsBlobToPath } from '../paths/commands-blob'
import { buildPath } from '../paths/path-sink'
import { firstSolidFill } from './paragraph/paragraph-style'

interface Underline {
  left: number
  right: number
  style: CharacterStyle
}

/** The one size and weight at which imported glyphs are drawn without anti-aliasing. */
const ALIASED_STYLE = { fontSize: 20, fontWeight: 400 }
const UNDERLINE_END_INSET = 0.75
const PLAIN_UNDERLINE_DROP = 2.75
const DOT_WIDTH = 1
const PATTERN_STEP = 2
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
  paint.setAntiAlias(
    node.fontSize !== ALIASED_STYLE.fontSize || node.fontWeight !== ALIASED_STYLE.fontWeight,
  )
  try {
    for (const glyph of glyphs) drawGlyph(library, canvas, glyph, paint)
  } finally {
    paint.setAntiAlias(true)
  }
  const baseline = glyphs.reduce(
    (lowest, glyph) => Math.max(lowest, Math.round(glyph.y)),
    -Infinity,
  )
  for (const underline of underlinesOf(node, glyphs)) {
    deleteAfter(underlinePaint(library, underline.style, paint), (linePaint) =>
      drawUnderline(
        library,
        canvas,
        underline,
        underlineY(node, underline.style, baseline),
        linePaint,
      ),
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
  withSavedCanvas(canvas, () => {
    canvas.translate(glyph.x, Math.round(glyph.y))
    // The outline is in em units with y pointing up.
    canvas.scale(glyph.fontSize, -glyph.fontSize)
    deleteAfter(commandsBlobToPath(library, glyph.commandsBlob, 'NONZERO'), (path) =>
      canvas.drawPath(path, paint),
    )
  })
}

/** The node's underline, interrupted by the runs that have a decoration of their own. */
function underlinesOf(node: SceneNode, glyphs: readonly DerivedTextGlyph[]): Underline[] {
  const xAt = (index: number) =>
    index >= node.text.length
      ? node.width
      : (glyphs[index]?.x ?? (node.width * index) / node.text.length)
  const nodeStyle = resolveCharacterStyle(node)
  const nodeRight = Math.max(0, node.width - UNDERLINE_END_INSET)
  const spans: Underline[] = []
  let left = 0
  for (const run of node.styleRuns.filter(setsDecoration).sort((a, b) => a.start - b.start)) {
    const span = { left: xAt(run.start), right: xAt(run.start + run.length) }
    spans.push({ left, right: Math.min(span.left, nodeRight), style: nodeStyle })
    spans.push({ ...span, style: resolveCharacterStyle(node, run.style) })
    left = Math.max(left, span.right)
  }
  spans.push({ left, right: nodeRight, style: nodeStyle })
  return spans.filter((span) => span.style.textDecoration === 'UNDERLINE' && span.left < span.right)
}

function setsDecoration({ style }: StyleRun): boolean {
  return DECORATION_FIELDS.some((field) => style[field] !== undefined)
}

function thicknessOf(style: CharacterStyle): number {
  return style.textDecorationThickness ?? 1
}

function underlineY(node: SceneNode, style: CharacterStyle, baseline: number): number {
  const isPlain = style.textDecorationStyle === 'SOLID' && style.textDecorationFills.length === 0
  const drop = isPlain ? PLAIN_UNDERLINE_DROP : node.fontSize / 2 - thicknessOf(style) / 4
  return baseline + drop + (style.textUnderlineOffset ?? 0)
}

function underlinePaint(library: GraphicsLibrary, style: CharacterStyle, textPaint: Paint): Paint {
  const paint = createPaint(library, style.textDecorationStyle === 'WAVY' ? 'Stroke' : 'Fill')
  const fills = style.textDecorationFills
  const color = firstSolidFill(fills)?.color
  if (color) setPaintColor(paint, color, color.a * (fills[0]?.opacity ?? 1))
  else paint.setColor(textPaint.getColor())
  paint.setStrokeWidth(thicknessOf(style))
  return paint
}

function drawUnderline(
  library: GraphicsLibrary,
  canvas: Canvas,
  underline: Underline,
  y: number,
  paint: Paint,
): void {
  const { left, right, style } = underline
  const thickness = thicknessOf(style)
  if (style.textDecorationStyle === 'WAVY') {
    drawWave(library, canvas, underline, y, paint)
  } else if (style.textDecorationStyle === 'DOTTED') {
    const top = y - thickness / 3
    for (let x = left; x < right; x += PATTERN_STEP) {
      canvas.drawRect4f(x, top, Math.min(x + DOT_WIDTH, right), top + thickness, paint)
    }
  } else {
    canvas.drawRect4f(left, y, right, y + thickness, paint)
  }
}

function drawWave(
  library: GraphicsLibrary,
  canvas: Canvas,
  { left, right, style }: Underline,
  y: number,
  paint: Paint,
): void {
  const amplitude = Math.max(0.5, thicknessOf(style) / 2)
  const wavelength = Math.max(6, 5 * thicknessOf(style))
  const wave = buildPath(library, (builder) => {
    builder.moveTo(left, y)
    for (let x = left + PATTERN_STEP; x < right; x += PATTERN_STEP) {
      builder.lineTo(x, y + amplitude * Math.sin((2 * Math.PI * (x - left)) / wavelength))
    }
    builder.lineTo(right, y)
  })
  deleteAfter(wave, () => canvas.drawPath(wave, paint))
}
