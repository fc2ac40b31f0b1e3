/*
 * Measures and draws single-line labels without shaping. A text is split into runs that each use
 * one font, and the runs are placed side by side by their advance widths. Measuring and drawing
 * share `fontRuns`, so a label takes up the width that `labelWidth` reports.
 */
import type { Canvas, Font, Paint } from 'canvaskit-wasm'
import type { ScreenPoint } from '../../document/records/point'
import { MISSING_GLYPH } from '../text/paragraph/shaped-lines'
import { shapeable } from '../text/paragraph/text-pieces'
import type { TextResources } from '../text/text-resources'

interface FontRun {
  font: Font
  text: string
}

/** The width of a text that the font covers, such as a number. Names need `labelWidth`. */
export function advanceWidth(font: Font, text: string): number {
  return font.getGlyphWidths(font.getGlyphIDs(text)).reduce((sum, width) => sum + width, 0)
}

export function labelWidth(resources: TextResources, font: Font, text: string): number {
  const runs = fontRuns(resources, font, text)
  return runs.reduce((sum, run) => sum + advanceWidth(run.font, run.text), 0)
}

/** Draws unshaped text on the baseline at `origin`, with fallback glyphs where the font has none. */
export function drawLabelText(
  resources: TextResources,
  canvas: Canvas,
  font: Font,
  text: string,
  origin: ScreenPoint,
  paint: Paint,
): void {
  let { x } = origin
  for (const run of fontRuns(resources, font, text)) {
    canvas.drawText(run.text, x, origin.y, paint, run.font)
    x += advanceWidth(run.font, run.text)
  }
}

function fontRuns({ fallbackFonts }: TextResources, font: Font, name: string): FontRun[] {
  const text = shapeable(name)
  const glyphs = font.getGlyphIDs(text)
  // The usual case: one run for the whole text. Without fallback fonts, missing glyphs stay as
  // they are.
  if (!fallbackFonts || !glyphs.includes(MISSING_GLYPH)) return [{ font, text }]
  const runs: FontRun[] = []
  // Spreading splits by code point, as `getGlyphIDs` does, so `index` fits both. Indexing the
  // string would go wrong after an emoji, which takes two UTF-16 units.
  for (const [index, character] of [...text].entries()) {
    const isMissing = glyphs[index] === MISSING_GLYPH
    // When no fallback has the character either, it stays in the label's font.
    const runFont = (isMissing && fallbackFonts.fontFor(character, font.getSize())) || font
    const last = runs.at(-1)
    // Neighbors with the same font object share a run, which saves draw calls.
    if (last?.font === runFont) last.text += character
    else runs.push({ font: runFont, text: character })
  }
  return runs
}
