export interface SetCookie {
  readonly name: string
  readonly value: string
  readonly path: string
  /**
   * The two flags differ on purpose: the window's store also removes cookies that expired in 1969.
   */
  readonly removesFromJar: boolean
  readonly removesFromStore: boolean
}

export function collectSetCookieHeaders(headers: Headers): SetCookie[] {
  return headers
    .getSetCookie()
    .flatMap(splitSetCookieHeader)
    .map(parseSetCookieHeader)
    .filter((cookie) => cookie !== undefined)
}

/**
 * Splits cookies that a proxy folded into one header with ", ". A comma in a date or without a space
 * after it belongs to its cookie.
 */
function splitSetCookieHeader(text: string): string[] {
  return text
    .split(/,(?=\s+[^;,=\s]+=)/)
    .map((header) => header.trim())
    .filter(Boolean)
}

function parseSetCookieHeader(header: string): SetCookie | undefined {
  const [pair = '', ...attributes] = header.split(';')
  const [name, value] = splitPair(pair)
  if (!name || !pair.includes('=')) return undefined
  let path = '/'
  let removesFromStore = false
  for (const [attribute, setting] of attributes.map(splitPair)) {
    const attributeName = attribute.toLowerCase()
    if (attributeName === 'path' && setting) path = setting
    if (attributeName === 'max-age' && setting === '0') removesFromStore = true
    if (attributeName === 'expires' && /1969|1970/.test(setting)) removesFromStore = true
  }
  const removesFromJar = /;\s*(?:max-age=0|expires=thu,\s*01 jan 1970)/i.test(header)
  return { name, value, path, removesFromJar, removesFromStore }
}

function splitPair(part: string): [name: string, value: string] {
  const [name = '', ...value] = part.split('=')
  return [name.trim(), value.join('=').trim()]
}
