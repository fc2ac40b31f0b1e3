/** Tailwind writes a negative value's minus in front of the class: "mt" and -4 make "-mt-4". */
export function signedClass(prefix: string, value: string | number): string {
  const text = String(value)
  return text.startsWith('-') ? `-${prefix}${text}` : `${prefix}-${text}`
}

export function arbitraryValueClass(prefix: string, value: string): string {
  return `${prefix}-[${escapeArbitraryValue(value)}]`
}

export function arbitraryPropertyClass(property: string, value: string): string {
  return `[${property.replace(/\s/g, '_')}:${escapeArbitraryValue(value)}]`
}

/** A class cannot hold white space; Tailwind reads "_" as a space and "\_" as an underscore. */
function escapeArbitraryValue(value: string): string {
  return value.replaceAll('_', '\\_').replace(/\s/g, '_')
}
