const LOCAL_FONT_PREFIX = 'local-font:'
const MAX_NAME_CODE_POINTS = 128
const FORBIDDEN_CHARACTER = /[\p{Cc}\p{Cf}\p{Cs}/\\]/u
const URL_SCHEME = /^[a-z][a-z0-9+.-]*:/i

export function isValidLocalFamilyName(name: string): boolean {
  return (
    name !== '' &&
    name === name.trim() &&
    [...name].length <= MAX_NAME_CODE_POINTS &&
    !FORBIDDEN_CHARACTER.test(name) &&
    !URL_SCHEME.test(name)
  )
}

/** The value that names an installed family in nodes, saved documents and the font manager. */
export function localFontId(name: string): string {
  return LOCAL_FONT_PREFIX + encodeURIComponent(name.trim())
}

/** The family name in a canonical local font id; null for any other string. */
export function parseLocalFontId(id: string): string | null {
  if (!id.startsWith(LOCAL_FONT_PREFIX)) return null
  try {
    const name = decodeURIComponent(id.slice(LOCAL_FONT_PREFIX.length))
    return isValidLocalFamilyName(name) && localFontId(name) === id ? name : null
  } catch {
    // Malformed percent-encoding: not an id.
    return null
  }
}

export function isLocalFontId(family: string): boolean {
  return parseLocalFontId(family) !== null
}
