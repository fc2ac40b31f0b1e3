/*
 * Turns a text node into positioned glyph outlines read from parsed fonts, or null when the
 * support check rejects the text. The text is split at newlines, each character gets an outline
 * and an advance, and long lines are cut at computed breaks. Each resulting line is then aligned
 * and its glyphs are placed by a running pen. Offsets count UTF-16 units throughout, because
 * styles are looked up by them.
 */
import type { Size } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { wrapsInLayout } from '../../../document/text/wraps-in-layout'
import { characterStyleAt } from '../../../fonts/node-fonts'
import { glyphOutlineRuns, type OutlineCommand } from '../../../fonts/parsed-face'
import { verticalTextOffset } from '../paragraph/build-paragraph'
import { measuredLineBreaks, nominalLineHeight } from './measured-lines'
import type { PlacedGlyph } from './placed-glyph'
import { resolveOutlineFace, textOutlineSupport } from './text-outline-support'

interface TextGlyphLayout extends Size {
  glyphs: PlacedGlyph[]
}

interface Character {
  text: string
  commands: OutlineCommand[]
  /** Includes the letter spacing. */
  advance: number
}

/**
 * Lays out glyph outlines by their advances alone, without the graphics library and so without
 * kerning. Each line sits on the bottom of its line box unless `baselines` places it.
 */
export function layoutTextGlyphs(
  node: SceneNode,
  baselines: readonly number[] = [],
): TextGlyphLayout | null {
  if (!textOutlineSupport(node).supported) return null
  const lines = hardLines(node).flatMap((line) => splitAt(line, lineBreaks(node, line)))
  const lineHeight = nominalLineHeight(node)
  const height = lines.length * lineHeight
  const top = verticalTextOffset(node, height)
  const glyphs = lines.flatMap((line, index) => {
    const given = baselines[index]
    // A missing or non-finite baseline falls back to the bottom of the line box: with top 20 and
    // lines of 12, the second line sits at 44.
    const y = given !== undefined && Number.isFinite(given) ? given : top + (index + 1) * lineHeight
    return placeLine(line, alignmentOffset(node, widthOf(line)), y)
  })
  return { glyphs, width: Math.max(...lines.map(widthOf)), height }
}

function hardLines(node: SceneNode): Character[][] {
  let start = 0
  return node.text.split('\n').map((line) => {
    const characters = line.split('').map((text, index) => readCharacter(node, text, start + index))
    // The extra one stands for the newline that the split removed. Without it, styles would be
    // read one unit too early for each preceding line.
    start += line.length + 1
    return characters
  })
}

function readCharacter(node: SceneNode, text: string, offset: number): Character {
  const style = characterStyleAt(node, offset)
  const face = resolveOutlineFace(style, text)
  // Without a glyph the character draws nothing and advances by its letter spacing alone.
  const glyph = face && glyphOutlineRuns(...face, text, style.fontSize)?.[0]
  return {
    text,
    commands: glyph?.commands ?? [],
    advance: (glyph?.advance ?? 0) + style.letterSpacing,
  }
}

function lineBreaks(node: SceneNode, line: readonly Character[]): number[] {
  const isOneLine = node.textAutoResize === 'WIDTH_AND_HEIGHT' && !wrapsInLayout(node)
  if (isOneLine || line.length === 0) return []
  // The browser measurement is given only the node's own font and size, so text with style runs is
  // broken by its characters' advances instead.
  if (node.styleRuns.length > 0) return breaksByAdvance(line, node.width)
  return measuredLineBreaks(line.map(({ text }) => text).join(''), node) ?? []
}

/** Breaks after the last whitespace that fits, else before the character that overflows. */
function breaksByAdvance(line: readonly Character[], maxWidth: number): number[] {
  const breaks: number[] = []
  let start = 0
  // Each pass takes at least one character, so the loop ends even when a single one is wider than
  // the box. A width of zero turns wrapping off.
  while (maxWidth > 0) {
    const length = fittingLength(line.slice(start), maxWidth)
    start += length
    if (start >= line.length) break
    breaks.push(start)
  }
  return breaks
}

function fittingLength(characters: readonly Character[], maxWidth: number): number {
  let width = 0
  let afterWhitespace = 0
  for (const [index, { text, advance }] of characters.entries()) {
    width += advance
    // Noted before the overflow test, so a space that itself overflows stays at the end of its
    // line.
    if (/\s/.test(text)) afterWhitespace = index + 1
    // With advances of 10 and a width of 25 the sum first exceeds the width at index 2, so two
    // characters fit.
    if (width > maxWidth && index > 0) return afterWhitespace || index
  }
  return characters.length
}

function splitAt(line: readonly Character[], breaks: readonly number[]): Character[][] {
  // Breaks [2, 4] give the ranges 0 to 2, 2 to 4 and 4 to the end, since the last start has no
  // matching break.
  return [0, ...breaks].map((start, index) => line.slice(start, breaks[index]))
}

function widthOf(line: readonly Character[]): number {
  return line.reduce((width, { advance }) => width + advance, 0)
}

function alignmentOffset(node: SceneNode, lineWidth: number): number {
  // Clamped so that a line wider than the box starts at the left edge whatever its alignment.
  const freeWidth = Math.max(0, node.width - lineWidth)
  if (node.textAlignHorizontal === 'CENTER') return freeWidth / 2
  return node.textAlignHorizontal === 'RIGHT' ? freeWidth : 0
}

function placeLine(line: readonly Character[], left: number, y: number): PlacedGlyph[] {
  let pen = left
  return line.map(({ commands, advance }) => {
    const glyph = { commands, x: pen, y }
    pen += advance
    return glyph
  })
}
