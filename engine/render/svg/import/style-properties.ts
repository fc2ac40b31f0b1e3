/**
 * Builds a lookup of an element's properties in which the "style" attribute takes precedence over
 * the presentation attribute of the same name. The style text is parsed once, when the lookup is
 * made.
 */
type PropertyLookup = (name: string) => string | undefined

const IMPORTANT = /!\s*important\s*$/i

/** Looks properties up in the element's "style" attribute, then in its presentation attributes. */
export function styleProperties(element: Element): PropertyLookup {
  const declared = parseDeclarations(element.getAttribute('style') ?? '')
  return (name) => declared.get(name) ?? element.getAttribute(name) ?? undefined
}

function parseDeclarations(css: string): Map<string, string> {
  const declarations = new Map<string, string>()
  for (const declaration of css.split(';')) {
    const colon = declaration.indexOf(':')
    const value = declaration
      .slice(colon + 1)
      .replace(IMPORTANT, '')
      .trim()
    // An empty value is skipped, so the attribute still applies; a repeated property keeps its
    // last value.
    if (colon > 0 && value) declarations.set(declaration.slice(0, colon).trim(), value)
  }
  return declarations
}
