// biome-ignore lint/suspicious/noControlCharactersInRegex: file systems reject them
const FORBIDDEN_CHARACTERS = /[\\/:*?"<>|\u0000-\u001f]/g
const MAX_NAME_LENGTH = 80
/** A file name holds 255 bytes, and the browser adds suffixes for duplicates and partial files. */
const MAX_NAME_BYTES = 210

export function psdFileName(projectName: string): string {
  const name = projectName
    .trim()
    .replace(FORBIDDEN_CHARACTERS, '-')
    .replace(/\s+/g, ' ')
    // The browser strips leading dots, even the extension's own.
    .replace(/^[. ]+/, '')
  return `${truncate(name) || 'Orvanta图层项目'}.psd`
}

/** Shortens the name to the length limits without splitting a code point. */
function truncate(name: string): string {
  const encoder = new TextEncoder()
  let kept = ''
  for (const character of name) {
    const longer = kept + character
    if (longer.length > MAX_NAME_LENGTH || encoder.encode(longer).length > MAX_NAME_BYTES) break
    kept = longer
  }
  return kept
}
