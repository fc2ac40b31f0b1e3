import { diffArrays } from 'diff'
import type { StyleRun } from '../../engine/document/records/text-style'
import { replaceInStyleRuns } from '../../engine/document/text/replace-in-style-runs'
import { type ChangedRange, changedRange } from './changed-range'

/** A piece of the old text and what the new one has in its place, which may be the same. */
type Match = readonly [before: string, after: string]

/**
 * The style runs for `newText`, which differs from the text in the range: characters that both have
 * keep their style, and a replaced word takes the style of the old one.
 */
export function replaceWords(
  { text, styleRuns }: { text: string; styleRuns: StyleRun[] },
  newText: string,
  { start, endBefore, endAfter }: ChangedRange,
): StyleRun[] {
  let runs = styleRuns
  let offset = start
  for (const [before, after] of matchWords(
    text.slice(start, endBefore),
    newText.slice(start, endAfter),
  )) {
    if (before !== after) {
      const edited = { styleRuns: runs, replacement: null }
      runs = replaceInStyleRuns(edited, offset, offset + before.length, after.length).styleRuns
    }
    offset += after.length
  }
  return runs
}

function matchWords(before: string, after: string): Match[] {
  const changes = diffArrays(splitWords(before), splitWords(after), {
    // Spaces that both texts have don't tell which words belong together.
    comparator: (a, b) => a === b && a.trim() !== '',
  })
  return changes.flatMap(({ value, added, removed }, index) => {
    const words = value.join('')
    const next = changes[index + 1]
    if (removed) return matchPhrase(words, next?.added ? next.value.join('') : '')
    if (added) return changes[index - 1]?.removed ? [] : matchPhrase('', words)
    return [[words, words]]
  })
}

/** Adjacent Chinese characters count as one word here, because its replacement may be longer. */
const WORDS = /\p{Ideographic}+|\s+|[^\s\p{Ideographic}]+/gu
const PARTS_OF_WORD = [/[\p{P}\p{S}]|[^\p{P}\p{S}]+/gu, /./gu]

/** Matches what lies between two unchanged words piece by piece, if both texts have as many. */
function matchPhrase(before: string, after: string): Match[] {
  const isWord = !/\s/.test(before + after)
  for (const pattern of [WORDS, ...(isWord ? PARTS_OF_WORD : [])]) {
    const [oldPieces, newPieces] = [before.match(pattern) ?? [], after.match(pattern) ?? []]
    if (oldPieces.length > 1 && oldPieces.length === newPieces.length)
      return oldPieces.flatMap((piece, index) => matchPhrase(piece, newPieces[index]!))
  }

  let { start, endBefore, endAfter } = changedRange(before, after)
  if (start === endBefore && before) {
    // Added letters replace a neighbor, to take its style: that of the same word, if there is one.
    if (start === before.length || /\S$/.test(before.slice(0, start))) start--
    else [endBefore, endAfter] = [endBefore + 1, endAfter + 1]
  }
  return [
    [before.slice(0, start), after.slice(0, start)],
    [before.slice(start, endBefore), after.slice(start, endAfter)],
    [before.slice(endBefore), after.slice(endAfter)],
  ]
}

/** Chinese has no spaces, so each of its characters counts as a word. */
function splitWords(text: string): string[] {
  return text.match(/\p{Ideographic}|\s+|[^\s\p{Ideographic}]+/gu) ?? []
}
