const ELEMENT_NODE = 1

export function childElements(parent: Element): Element[] {
  return Array.from(parent.childNodes).filter(
    (child): child is Element => child.nodeType === ELEMENT_NODE,
  )
}

/** Returns the matches in document order; "*" matches every name. */
export function descendantsNamed(parent: Element, localName: string): Element[] {
  return Array.from(parent.getElementsByTagNameNS('*', localName))
}

/** The leading decimal number of the text, so that units are ignored. */
export function leadingNumber(text: string | null, fallback = 0): number {
  const value = Number.parseFloat(text ?? '')
  return Number.isFinite(value) ? value : fallback
}

export function numberAttribute(element: Element, name: string, fallback = 0): number {
  return leadingNumber(element.getAttribute(name), fallback)
}

/** Numbers separated by white space or commas; null when an entry is not a number. */
export function numberListAttribute(element: Element, name: string): number[] | null {
  const numbers = (element.getAttribute(name)?.match(/[^\s,]+/g) ?? []).map(Number)
  return numbers.every(Number.isFinite) ? numbers : null
}
