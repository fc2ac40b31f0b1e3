import type { Size } from '../../../document/records/point'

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
export function leadingNumber(text: string | null | undefined, fallback = 0): number {
  const value = Number.parseFloat(text ?? '')
  return Number.isFinite(value) ? value : fallback
}

/** The leading number in user units; a percentage is relative to `whole`. */
export function resolveLength(
  text: string | null | undefined,
  whole: number,
  fallback = 0,
): number {
  const value = leadingNumber(text, Number.NaN)
  if (Number.isNaN(value)) return fallback
  return text?.trim().endsWith('%') ? (value / 100) * whole : value
}

/** What percentages of a length without a direction, such as a radius, are relative to. */
export function normalizedDiagonal({ width, height }: Size): number {
  return Math.hypot(width, height) / Math.SQRT2
}

/** The id of the element that a "use" or a gradient refers to. */
export function referencedId(element: Element): string | undefined {
  const href = element.getAttribute('href') ?? element.getAttribute('xlink:href')
  return href?.trim().replace(/^#/, '')
}

/** Numbers separated by white space or commas; null when an entry is not a number. */
export function numberListAttribute(element: Element, name: string): number[] | null {
  const numbers = (element.getAttribute(name)?.match(/[^\s,]+/g) ?? []).map(Number)
  return numbers.every(Number.isFinite) ? numbers : null
}
