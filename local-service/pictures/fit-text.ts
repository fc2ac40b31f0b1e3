import type { FontFamily } from '../fonts/font-faces'
import { measureText } from './measure-text'

export interface TextRoom {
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

/** A word with the punctuation that must not stand alone at a line's start or end. */
interface Part {
  text: string
  /** As part of the font size. */
  width: number
}

const wordsOf = new Intl.Segmenter('zh', { granularity: 'word' })

/** Breaks a text between words and sizes it to its room; what stays too long ends in "…". */
export function fitText(text: string, room: TextRoom): FittedText {
  const widthOf = (words: string) => measureText(room.family, room.weight, words).width
  const parts = unbreakableParts(text).map((part) => ({ text: part, width: widthOf(part) }))
  let fitted = fitParts(parts, room, widthOf)
  while (fitted.size < room.maxSize * 0.45 && parts.length > 1) {
    parts.pop()
    const last = `${parts.pop()!.text.replace(/[\p{P}\s]+$/u, '')}…`
    parts.push({ text: last, width: widthOf(last) })
    fitted = fitParts(parts, room, widthOf)
  }
  return fitted
}

function fitParts(
  parts: readonly Part[],
  room: TextRoom,
  widthOf: (words: string) => number,
): FittedText {
  let best: FittedText = { lines: [], size: 0 }
  for (let lineCount = 1; lineCount <= Math.min(room.maxLines, parts.length); lineCount++) {
    const lines = breakLines(parts, lineCount).lines.map((line) => line.trim())
    const size = Math.min(room.maxSize, room.width / Math.max(...lines.map(widthOf)))
    if (size > best.size) best = { lines, size }
    // One more line is not worth the last tenth of the size.
    if (size >= room.maxSize * 0.9) break
  }
  return best
}

/** The breaks that keep the widest line narrowest, where the text pauses if possible. */
function breakLines(parts: readonly Part[], lineCount: number): { lines: string[]; cost: number } {
  if (lineCount === 1) return { lines: [textOf(parts)], cost: totalWidth(parts) }
  let best = { lines: [] as string[], cost: Number.POSITIVE_INFINITY }
  for (let end = 1; end <= parts.length - lineCount + 1; end++) {
    const first = parts.slice(0, end)
    const rest = breakLines(parts.slice(end), lineCount - 1)
    const pauses = /[\p{P}\s]$/u.test(textOf(first))
    const cost = Math.max(totalWidth(first), rest.cost) * (pauses ? 1 : 1.2)
    if (cost < best.cost) best = { lines: [textOf(first), ...rest.lines], cost }
  }
  return best
}

function textOf(parts: readonly Part[]): string {
  return parts.map((part) => part.text).join('')
}

function totalWidth(parts: readonly Part[]): number {
  return parts.reduce((sum, part) => sum + part.width, 0)
}

function unbreakableParts(text: string): string[] {
  const parts: string[] = []
  for (const { segment } of wordsOf.segment(text)) {
    const last = parts.at(-1)
    const closes = /^[\s\p{P}]/u.test(segment) && !/^[\p{Ps}\p{Pi}]/u.test(segment)
    if (last !== undefined && (closes || /[\p{Ps}\p{Pi}]$/u.test(last))) {
      parts[parts.length - 1] = last + segment
    } else {
      parts.push(segment)
    }
  }
  return parts
}
