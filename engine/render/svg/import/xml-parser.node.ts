import { DOMParser, onErrorStopParsing, ParseError } from '@xmldom/xmldom'

/** `parseXml` for Node, which has no `DOMParser`. */
export function parseXml(text: string): Element | null {
  try {
    const parser = new DOMParser({ onError: onErrorStopParsing })
    // xmldom declares its own DOM types; they cover all that the SVG import reads.
    return parser.parseFromString(text, 'image/svg+xml').documentElement as Element | null
  } catch (error) {
    if (error instanceof ParseError) return null
    throw error
  }
}
