import { clamp } from '../../engine/document/records/clamp'

/** Offsets in UTF-16 code units; `end` is exclusive. */
export type TextRange = readonly [start: number, end: number]

export function clampRange([from, to]: TextRange, length: number): TextRange {
  const start = clamp(from, 0, length)
  return [start, clamp(to, start, length)]
}

/** The offsets whose style represents the range: its characters, or else the nearest character. */
export function selectedCharacterIndices(text: string, range: TextRange): number[] {
  const isCharacter = (offset: number) => /[^\n\r]/.test(text.charAt(offset))
  const [start, end] = clampRange(range, text.length)
  const selected = Array.from({ length: end - start }, (_, index) => start + index).filter(
    isCharacter,
  )
  if (selected.length > 0) return selected
  for (let distance = 0; distance < text.length; distance++) {
    const nearest = [start + distance, start - distance - 1].find(isCharacter)
    if (nearest !== undefined) return [nearest]
  }
  return []
}
