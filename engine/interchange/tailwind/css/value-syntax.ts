/** Splits at white space outside parentheses and quotes. */
export function splitValueTokens(text: string): string[] {
  const tokens: string[] = []
  let token = ''
  let openQuote = ''
  let depth = 0
  for (const character of text.trim()) {
    if (openQuote) {
      if (character === openQuote) openQuote = ''
    } else if (character === '"' || character === "'") openQuote = character
    else if (character === '(') depth++
    else if (character === ')') depth = Math.max(0, depth - 1)
    else if (depth === 0 && /\s/.test(character)) {
      tokens.push(token)
      token = ''
      continue
    }
    token += character
  }
  return [...tokens, token].filter(Boolean)
}

/** The index of the first comma outside parentheses, or -1. */
export function topLevelCommaIndex(text: string, from = 0): number {
  let depth = 0
  for (let index = from; index < text.length; index++) {
    if (text[index] === '(') depth++
    else if (text[index] === ')') depth--
    else if (text[index] === ',' && depth === 0) return index
  }
  return -1
}

/** The trimmed, non-empty parts between the commas outside parentheses. */
export function splitTopLevelCommas(text: string): string[] {
  const parts: string[] = []
  let start = 0
  for (let end = topLevelCommaIndex(text); end >= 0; end = topLevelCommaIndex(text, start)) {
    parts.push(text.slice(start, end))
    start = end + 1
  }
  return [...parts, text.slice(start)].map((part) => part.trim()).filter(Boolean)
}

/** The name and argument of a text that is exactly one call, such as "blur(4px)". */
export function parseFunctionCall(text: string): { name: string; argument: string } | undefined {
  const [, name, argument] = /^([a-z-]+)\((.+)\)$/is.exec(text) ?? []
  // "a(1) b(2)" matches too, with the argument "1) b(2".
  return name && argument && hasBalancedParentheses(argument) ? { name, argument } : undefined
}

export function collapseWhitespace(text: string): string {
  return text.trim().replace(/\s+/g, ' ')
}

function hasBalancedParentheses(text: string): boolean {
  let depth = 0
  for (const character of text) {
    if (character === '(') depth++
    else if (character === ')' && --depth < 0) return false
  }
  return depth === 0
}
