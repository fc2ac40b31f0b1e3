/*
 * Turns a style name and the characters in use into a font query, and reduces the faces that come
 * back to the files worth downloading. `resolveOptionsFor` builds the query, and `chooseFontFiles`
 * takes one source per face and then drops worse priorities and repeated URLs.
 */
import type { FontFaceData, RemoteFontSource, ResolveFontOptions } from 'unifont'
import { parseFontStyleName } from '../../document/text/font-style-name'

export interface WebFontFile {
  url: string
  init: RequestInit | undefined
}

const DEFAULT_SUBSETS = [
  'latin',
  'latin-ext',
  'vietnamese',
  'cyrillic',
  'cyrillic-ext',
  'greek',
  'greek-ext',
]

/**
 * The patterns have no `g` flag, which would make `test` remember its position between calls. Han
 * characters do not tell the language, so they request three subsets.
 */
const SCRIPT_SUBSETS: readonly [script: RegExp, subsets: string[]][] = [
  [/\p{Script=Arabic}/u, ['arabic']],
  [/\p{Script=Hangul}/u, ['korean']],
  [/[\p{Script=Hiragana}\p{Script=Katakana}]/u, ['japanese']],
  [/\p{Script=Han}/u, ['chinese-simplified', 'chinese-traditional', 'japanese']],
]

/** Uncompressed formats first: only those can be probed and outlined. */
const PREFERRED_FORMATS = [['truetype', 'ttf'], ['opentype', 'otf'], ['woff2'], ['woff']]

/**
 * Spreading splits by code point, so surrogate pairs stay whole. "ba" and "aab" both give "ab" and
 * therefore the same request key.
 */
export function sortedUniqueCharacters(text: string): string {
  return [...new Set(text)].sort().join('')
}

export function subsetsForCharacters(characters: string): string[] {
  const needed = SCRIPT_SUBSETS.flatMap(([script, subsets]) =>
    script.test(characters) ? subsets : [],
  )
  return [...new Set([...DEFAULT_SUBSETS, ...needed])]
}

export function resolveOptionsFor(
  style: string,
  characters: string,
): Omit<ResolveFontOptions, 'variableAxis'> {
  const { weight, italic } = parseFontStyleName(style)
  return {
    weights: [String(weight)],
    styles: [italic ? 'italic' : 'normal'],
    formats: ['ttf', 'otf', 'woff2', 'woff'],
    subsets: subsetsForCharacters(characters),
  }
}

/** One file for each font face of the best priority, without repeats. */
export function chooseFontFiles(faces: readonly FontFaceData[]): WebFontFile[] {
  // Faces without a URL drop out here, before they can set the best priority.
  const candidates = faces.flatMap((face) => {
    const source = preferredSource(face)
    if (!source) return []
    return { url: source.url, init: face.meta?.init, priority: face.meta?.priority ?? 0 }
  })
  // The lowest number wins. Without candidates this is Infinity, and the result is empty.
  const bestPriority = Math.min(...candidates.map((file) => file.priority))
  return candidates
    .filter((file) => file.priority === bestPriority)
    .filter((file, index, files) => files.findIndex(({ url }) => url === file.url) === index)
}

function preferredSource(face: FontFaceData): RemoteFontSource | undefined {
  const sources = face.src.filter((source) => 'url' in source)
  for (const formats of PREFERRED_FORMATS) {
    const source = sources.find(({ format = '' }) => formats.includes(format))
    if (source) return source
  }
  // A source with an unknown or missing format is still better than none.
  return sources[0]
}
