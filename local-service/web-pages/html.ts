/** Trusted markup that needs no escaping. */
export interface Html {
  readonly markup: string
}

/** A template tag that escapes every value that is not `Html`. */
export function html(parts: TemplateStringsArray, ...values: unknown[]): Html {
  return { markup: parts.map((part, index) => part + markupOf(values[index])).join('') }
}

function markupOf(value: unknown): string {
  if (value === undefined || value === null || value === false) return ''
  if (Array.isArray(value)) return value.map(markupOf).join('')
  if (typeof value === 'object' && 'markup' in value) return String(value.markup)
  return String(value).replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)
}
