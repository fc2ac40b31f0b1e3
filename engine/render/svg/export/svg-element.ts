const INDENT = '  '
const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/** XML cannot represent these characters, and parsers reject a file that contains one. */
const ILLEGAL_CHARACTERS = /[^\t\n\r\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu

/** Attributes are written in this record's order; one without a value is left out. */
export type Attributes = Record<string, string | number | undefined>

export interface SvgElement {
  tag: string
  attributes: Attributes
  children: readonly (SvgElement | string)[]
}

export function element(
  tag: string,
  attributes: Attributes,
  children: SvgElement['children'] = [],
): SvgElement {
  return { tag, attributes, children }
}

export function hasAttributes(attributes: Attributes): boolean {
  return Object.values(attributes).some((value) => value !== undefined)
}

/** One element per line, indented by depth. */
export function serialize({ tag, attributes, children }: SvgElement, depth = 0): string {
  const indent = INDENT.repeat(depth)
  const opening = `${indent}<${tag}${serializeAttributes(attributes)}`
  if (children.length === 0) return `${opening}/>`
  // White space inside a text element would show up as spaces around every span.
  const isInline = tag === 'text' || tag === 'tspan'
  const content = children.map((child) =>
    typeof child === 'string'
      ? escapeXml(child, /[&<>]/g)
      : serialize(child, isInline ? 0 : depth + 1),
  )
  if (isInline) return `${opening}>${content.join('')}</${tag}>`
  return `${opening}>\n${content.join('\n')}\n${indent}</${tag}>`
}

function serializeAttributes(attributes: Attributes): string {
  return Object.entries(attributes)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => ` ${name}="${escapeXml(String(value), /[&<"]/g)}"`)
    .join('')
}

function escapeXml(text: string, special: RegExp): string {
  return text.replace(ILLEGAL_CHARACTERS, '').replace(special, (character) => ENTITIES[character]!)
}
