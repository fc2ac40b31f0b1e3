/*
 * Finds the scripts for which a text node needs fallback fonts. Each Arabic or CJK character is
 * mapped to a script, using the language of its style, and counts if the face of that style lacks
 * the glyph. Han characters without a usable language are guessed from the characters themselves,
 * and that guess is settled once per node.
 */
import type { SceneNode } from '../../document/records/scene-node'
import { characterStyleAt, fontKeyOf, type TextCoverage } from '../node-fonts'
import { glyphCoverage } from '../parsed-face'
import { type FallbackScript, localeCjkScript } from './fallback-packs'
import { traditionalOnlyCharacters } from './traditional-only-characters'

const ARABIC = /[\u0600-\u06ff\u0750-\u077f\u08a0-\u08ff\ufb50-\ufdff\ufe70-\ufeff]/u
const HANGUL = /[\uac00-\ud7af]/u
const KANA = /[\u3040-\u30ff]/u
const HAN = /\p{Script=Han}/u
/**
 * matchAll requires the global flag. The four single patterns go without it, because test() on a
 * global pattern would carry its lastIndex over to the next character.
 */
const FALLBACK_CHARACTERS = new RegExp(
  [ARABIC, HANGUL, KANA, HAN].map((pattern) => pattern.source).join('|'),
  'gu',
)

/** The script whose fallback fonts may have the character. The language decides for Han. */
export function fallbackScriptFor(
  character: string,
  language?: string | null,
): FallbackScript | null {
  if (ARABIC.test(character)) return 'arabic'
  if (HANGUL.test(character)) return 'cjk-kr'
  if (KANA.test(character)) return 'cjk-jp'
  if (!HAN.test(character)) return null
  // A known language wins over the character's form, so a traditional-only character tagged "ja"
  // still gives 'cjk-jp'.
  return (
    localeCjkScript(language) ?? (traditionalOnlyCharacters.has(character) ? 'cjk-tc' : 'cjk-sc')
  )
}

/** The scripts of the characters that the node's own loaded faces lack. */
export function requiredFallbackScripts(node: SceneNode): FallbackScript[] {
  if (node.type !== 'TEXT') return []
  const scripts = new Set<FallbackScript>()
  const guessedHanScripts = new Set<FallbackScript>()
  for (const { 0: character, index } of node.text.matchAll(FALLBACK_CHARACTERS)) {
    const style = characterStyleAt(node, index)
    const script = fallbackScriptFor(character, style.textLanguage)
    if (!script || glyphCoverage(...fontKeyOf(style), character) !== 'missing') continue
    // Guesses are held back until the whole text has been seen, since a later character can change
    // them.
    if (HAN.test(character) && !localeCjkScript(style.textLanguage)) guessedHanScripts.add(script)
    else scripts.add(script)
  }
  // One traditional character marks all Han text without a language as traditional.
  if (guessedHanScripts.size > 0) scripts.add(guessedHanScripts.has('cjk-tc') ? 'cjk-tc' : 'cjk-sc')
  // Arabic moves to the front and the others keep their order of appearance: 'cjk-sc', 'arabic'
  // becomes 'arabic', 'cjk-sc'.
  return scripts.has('arabic') ? [...new Set<FallbackScript>(['arabic', ...scripts])] : [...scripts]
}

/**
 * Guesses are made per node, so two nodes can contribute both 'cjk-sc' and 'cjk-tc'.
 */
export function collectFallbackScripts(coverage: TextCoverage): FallbackScript[] {
  return [...new Set(coverage.nodes.flatMap(requiredFallbackScripts))]
}
