// Imported as "#xml-parser", which package.json maps to xml-parser.node.ts in Node.

/** The root element; null for text that is not well-formed. */
export function parseXml(text: string): Element | null {
  const parsed = new DOMParser().parseFromString(text, 'image/svg+xml')
  // DOMParser doesn't throw: it adds an error element to whatever it could read.
  return parsed.querySelector('parsererror') ? null : parsed.documentElement
}
