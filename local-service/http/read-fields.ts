/** The trimmed field, or "" if it is not a string. */
export function textField(body: Record<string, unknown>, name: string): string {
  const value = body[name]
  return typeof value === 'string' ? value.trim() : ''
}

export function textListField(body: Record<string, unknown>, name: string): string[] {
  const value = body[name]
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : []
}
