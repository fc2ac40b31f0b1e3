/** A name that every system accepts for a downloaded picture. */
export function sanitizeFileName(name = 'orvanta-image.png'): string {
  const clean = name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
  return clean || 'orvanta-image.png'
}
