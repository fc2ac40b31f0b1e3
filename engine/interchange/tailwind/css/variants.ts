/*
 * Turns the key of a nested style block into a Tailwind variant. variantForKey picks a reader by
 * the key's prefix; for at-rules, the rest of the key is the condition. Known media and container
 * conditions get a short name from the tables, others are written out in brackets. A key without a
 * variant gives undefined, on which normalizeDeclarations drops the whole block.
 */
import { collapseWhitespace } from './value-syntax'

/** Variants by media query pattern. The first match wins. */
const MEDIA_VARIANTS: readonly (readonly [RegExp, string])[] = [
  [/min-width: ?640px/, 'sm'],
  [/min-width: ?768px/, 'md'],
  [/min-width: ?1024px/, 'lg'],
  [/min-width: ?1280px/, 'xl'],
  [/min-width: ?1536px/, '2xl'],
  [/prefers-color-scheme: ?dark/, 'dark'],
  [/prefers-color-scheme: ?light/, 'light'],
  [/prefers-reduced-motion: ?reduce/, 'motion-reduce'],
  [/prefers-reduced-motion: ?no-preference/, 'motion-safe'],
  [/prefers-contrast: ?more/, 'contrast-more'],
  [/prefers-contrast: ?less/, 'contrast-less'],
  [/\(hover: ?hover\)/, 'hover'],
  [/\(pointer: ?fine\)/, 'pointer-fine'],
  [/\(pointer: ?coarse\)/, 'pointer-coarse'],
  [/print/, 'print'],
  [/\(orientation: ?portrait\)/, 'portrait'],
  [/\(orientation: ?landscape\)/, 'landscape'],
]

const CONTAINER_VARIANTS_BY_WIDTH = new Map([
  [320, '@xs'],
  [384, '@sm'],
  [448, '@md'],
  [512, '@lg'],
  [576, '@xl'],
  [672, '@2xl'],
  [768, '@3xl'],
  [896, '@4xl'],
  [1024, '@5xl'],
  [1152, '@6xl'],
  [1280, '@7xl'],
])

/** The Tailwind variant for the key of a nested block; other selectors have none. */
export function variantForKey(key: string): string | undefined {
  if (key === 'dark') return key
  if (key.startsWith('&:')) return pseudoClassVariant(key.slice(2))
  if (key.startsWith(':')) return pseudoClassVariant(key.slice(1))
  if (key.startsWith('@media')) return mediaQueryVariant(key)
  if (key.startsWith('@supports')) return `supports-[${conditionOf(key, '@supports')}]`
  if (key.startsWith('@container')) return containerQueryVariant(key)
  return undefined
}

function pseudoClassVariant(text: string): string {
  // The callers cut one colon, so a pseudo-element such as "&::before" still has its second one
  // here and becomes "before"; "first-child" becomes "first".
  return text.replace(/^:/, '').replace(/-child$/, '')
}

function mediaQueryVariant(key: string): string {
  const query = collapseWhitespace(conditionOf(key, '@media'))
  return MEDIA_VARIANTS.find(([pattern]) => pattern.test(query))?.[1] ?? `media-[${query}]`
}

function containerQueryVariant(key: string): string {
  const query = collapseWhitespace(conditionOf(key, '@container'))
  const width = /^\(min-width: ?(\d+)px\)/.exec(query)?.[1]
  if (!width) return `@container-[${query}]`
  return CONTAINER_VARIANTS_BY_WIDTH.get(Number(width)) ?? `@min-[${width}px]`
}

function conditionOf(key: string, atRule: string): string {
  return key.slice(atRule.length).trim()
}
