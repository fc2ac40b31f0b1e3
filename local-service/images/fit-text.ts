/*
 * Chooses line breaks and a font size for a text in a limited width and number of lines. The text
 * is cut into segments that must not be split, and each is measured once in em. Every allowed line
 * count is then tried for the largest size. If even that is too small, segments are dropped from
 * the end and the fit is repeated.
 */
import type { FontFamily } from '../fonts/font-faces'
import { measureText } from './measure-text'

export interface TextConstraints {
  family: FontFamily
  weight: number
  width: number
  maxLines: number
  maxSize: number
}

export interface FittedText {
  lines: string[]
  size: number
}

/** A word plus the punctuation that must stay on its line. */
interface Segment {
  text: string
  /** The width in em. */
  width: number
}

const wordSegmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** Wraps and sizes text to fit the constraints, truncating with "…" if it is still too long. */
export function fitText(text: string, constraints: TextConstraints): FittedText {
  const widthOf = (line: string) => measureText(constraints.family, constraints.weight, line).width
  const segments = unbreakableSegments(text).map((part) => ({ text: part, width: widthOf(part) }))
  let fitted = fitSegments(segments, constraints, widthOf)
  // With a maxSize of 76, truncation starts below 34.2. A single remaining segment is kept,
  // however small it must be drawn.
  while (fitted.size < constraints.maxSize * 0.45 && segments.length > 1) {
    segments.pop()
    // Stripping trailing punctuation also removes the "…" of the previous round, so ellipses don't
    // pile up.
    const last = `${segments.pop()!.text.replace(/[\p{P}\s]+$/u, '')}…`
    segments.push({ text: last, width: widthOf(last) })
    fitted = fitSegments(segments, constraints, widthOf)
  }
  return fitted
}

function fitSegments(
  segments: readonly Segment[],
  constraints: TextConstraints,
  widthOf: (line: string) => number,
): FittedText {
  // Empty text has no segments, so this value is returned: no lines and size 0.
  let best: FittedText = { lines: [], size: 0 }
  for (
    let lineCount = 1;
    lineCount <= Math.min(constraints.maxLines, segments.length);
    lineCount++
  ) {
    const lines = breakLines(segments, lineCount).lines.map((line) => line.trim())
    // Widths are in em, so dividing the available width by the widest line gives the font size:
    // 720 units for 10 em allow 72.
    const size = Math.min(constraints.maxSize, constraints.width / Math.max(...lines.map(widthOf)))
    if (size > best.size) best = { lines, size }
    // Within 10% of the maximum size, another line is not worth it.
    if (size >= constraints.maxSize * 0.9) break
  }
  return best
}

/** Finds the breaks that minimize the widest line, preferring breaks at punctuation. */
function breakLines(
  segments: readonly Segment[],
  lineCount: number,
): { lines: string[]; cost: number } {
  if (lineCount === 1) return { lines: [textOf(segments)], cost: totalWidth(segments) }
  let best = { lines: [] as string[], cost: Number.POSITIVE_INFINITY }
  // The upper bound leaves at least one segment for each remaining line.
  for (let end = 1; end <= segments.length - lineCount + 1; end++) {
    const first = segments.slice(0, end)
    const rest = breakLines(segments.slice(end), lineCount - 1)
    const pauses = /[\p{P}\s]$/u.test(textOf(first))
    // A break in mid-phrase costs 20% more. A widest line of 10 em after a comma therefore beats
    // one of 9 em without a pause, which counts as 10.8.
    const cost = Math.max(totalWidth(first), rest.cost) * (pauses ? 1 : 1.2)
    if (cost < best.cost) best = { lines: [textOf(first), ...rest.lines], cost }
  }
  return best
}

function textOf(segments: readonly Segment[]): string {
  return segments.map((part) => part.text).join('')
}

function totalWidth(segments: readonly Segment[]): number {
  return segments.reduce((sum, part) => sum + part.width, 0)
}

function unbreakableSegments(text: string): string[] {
  const segments: string[] = []
  for (const { segment } of wordSegmenter.segment(text)) {
    const last = segments.at(-1)
    // Spaces and closing punctuation join the segment before them, so no line starts with a comma.
    // Opening brackets and quotes start a segment, and the check below attaches the next word to
    // them.
    const closes = /^[\s\p{P}]/u.test(segment) && !/^[\p{Ps}\p{Pi}]/u.test(segment)
    if (last !== undefined && (closes || /[\p{Ps}\p{Pi}]$/u.test(last))) {
      segments[segments.length - 1] = last + segment
    } else {
      segments.push(segment)
    }
  }
  return segments
}
