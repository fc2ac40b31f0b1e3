export interface CssDeclaration {
  /** The name in lower-case kebab case; a custom property stays as written. */
  readonly property: string
  /** The trimmed value, without "!important". */
  readonly value: string
  readonly important: boolean
  /** Tailwind variants of the enclosing blocks, outermost first. */
  readonly variants: readonly string[]
}

export type RawValue = string | number | null | undefined

const IMPORTANT_SUFFIX = '!important'

/** A bare number is in pixels, except for these properties. */
const UnitlessProperties: ReadonlySet<string> = new Set(
  `animation-iteration-count aspect-ratio border-image-outset border-image-slice border-image-width
  box-flex box-flex-group box-ordinal-group column-count columns flex flex-grow flex-negative
  flex-order flex-positive flex-shrink grid-area grid-column grid-column-end grid-column-start
  grid-row grid-row-end grid-row-start -webkit-line-clamp line-clamp line-height opacity order
  orphans scale scale-z stroke-width tab-size widows z-index zoom`.split(/\s+/),
)

/** Reads one entry as React reads a style object; an absent or empty value declares nothing. */
export function makeDeclaration(name: string, raw: RawValue): CssDeclaration | undefined {
  if (raw === undefined || raw === null || raw === '') return undefined
  const property = normalizePropertyName(name)
  return { property, ...normalizeDeclarationValue(property, raw), variants: [] }
}

function normalizePropertyName(name: string): string {
  if (name.startsWith('--')) return name
  return name
    .replace(/^(Webkit|Moz|ms|O)/, (vendor) => `-${vendor.toLowerCase()}`)
    .replace(/([a-z\d])([A-Z])/g, '$1-$2')
    .toLowerCase()
}

function normalizeDeclarationValue(property: string, raw: string | number) {
  const isPixels = typeof raw === 'number' && raw !== 0 && !UnitlessProperties.has(property)
  const text = isPixels ? `${raw}px` : String(raw).trim()
  const important = text.endsWith(IMPORTANT_SUFFIX)
  return { value: important ? text.slice(0, -IMPORTANT_SUFFIX.length).trim() : text, important }
}
