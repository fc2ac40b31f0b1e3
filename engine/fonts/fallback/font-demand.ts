import { REGULAR_STYLE } from '../face'
import type { FallbackScript } from './fallback-packs'

type FaceSource = 'registered' | 'local' | 'cache' | 'remote'

/** One place to look for a font. A fallback candidate's family is its script. */
export type FontCandidate = { id: string; style: string } & (
  | { source: FaceSource; family: string }
  | { source: 'fallback'; family: FallbackScript }
)

/** A request for missing glyphs. Demands with equal keys are resolved once. */
export interface FontDemand {
  key: string
  characters: string
  /** The candidates in the order in which they are tried. */
  candidates: readonly FontCandidate[]
}

const FACE_SOURCES: readonly FaceSource[] = ['registered', 'local', 'cache', 'remote']

/** Asks for a face that is not loaded. */
export function faceDemand(family: string, style: string, characters: string): FontDemand {
  return {
    key: `face:${normalizedFace(family, style)}`,
    characters,
    candidates: FACE_SOURCES.map((source) => faceCandidate(source, family, style)),
  }
}

/** Asks for a larger subset of a web font. */
export function remoteCoverageDemand(
  family: string,
  style: string,
  characters: readonly string[],
): FontDemand {
  const sorted = distinctSorted(characters).join('')
  return {
    key: `remote-coverage:${normalizedFace(family, style)}:${sorted}`,
    characters: sorted,
    candidates: [faceCandidate('remote', family, style)],
  }
}

/** Asks for a script's fallback fonts. */
export function coverageDemand(script: FallbackScript, characters: readonly string[]): FontDemand {
  const codePoints = characters.map((character) => (character.codePointAt(0) ?? 0).toString(16))
  return {
    key: `coverage:${script}:${distinctSorted(codePoints).join(',')}`,
    characters: characters.join(''),
    candidates: [
      { id: `fallback:${script}`, source: 'fallback', family: script, style: REGULAR_STYLE },
    ],
  }
}

function faceCandidate(source: FaceSource, family: string, style: string): FontCandidate {
  return { id: `${source}:${family}:${style}`, source, family, style }
}

function normalizedFace(family: string, style: string): string {
  return `${family.trim()}:${style}`.toLowerCase()
}

function distinctSorted(values: readonly string[]): string[] {
  return [...new Set(values)].sort((a, b) => a.localeCompare(b))
}
