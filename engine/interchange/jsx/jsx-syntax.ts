type JsxPropValue = string | number | boolean | readonly number[]

export type JsxProp = readonly [name: string, value: JsxPropValue]

/** Props in order; an undefined one is left out. */
export type PropRecord = Record<string, JsxPropValue | undefined>

const TEXT_ENTITIES: Readonly<Record<string, string>> = {
  '{': '&#123;',
  '}': '&#125;',
  '<': '&lt;',
  '>': '&gt;',
  '&': '&amp;',
}

export function formatJsxProp(name: string, value: JsxPropValue): string {
  if (typeof value === 'string') return `${name}="${escapeJsxAttribute(value)}"`
  return value === true ? name : `${name}={${JSON.stringify(value)}}`
}

export function escapeJsxText(text: string): string {
  return text.replace(/[{}<>&]/g, (character) => TEXT_ENTITIES[character]!)
}

/** An ampersand stays as it is, unless JSX would decode it as the start of an entity. */
function escapeJsxAttribute(text: string): string {
  return text.replace(/&(?=#?\w+;)/g, '&amp;').replaceAll('"', '&quot;')
}
