/** Markup that may be put into a page as it is. */
export interface Html {
  readonly markup: string
}

/** Puts values into markup; everything that isn't markup itself is escaped. */
export function html(parts: TemplateStringsArray, ...values: unknown[]): Html {
  return { markup: parts.map((part, index) => part + markupOf(values[index])).join('') }
}

function markupOf(value: unknown): string {
  if (value === undefined || value === null || value === false) return ''
  if (Array.isArray(value)) return value.map(markupOf).join('')
  if (typeof value === 'object' && 'markup' in value) return String(value.markup)
  return String(value).replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)
}
