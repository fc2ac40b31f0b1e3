/*
 * Takes a file name from a Content-Disposition header, preferring the encoded filename* form to
 * the plain one, and sanitizes it.
 */
import { safeFileName } from './safe-file-name'

/** The sanitized file name from a Content-Disposition header. */
export function contentDispositionFileName(
  header: string | null,
  fallback = 'orvanta-image.png',
): string {
  const extended = /filename\*\s*=\s*(?:UTF-8'')?([^;]+)/i.exec(header ?? '')?.[1]
  const plain = /filename\s*=\s*(?:"([^"]*)"|([^;]+))/i.exec(header ?? '')
  const name = extended
    ? decode(extended.trim().replace(/^"|"$/g, ''))
    : (plain?.[1] ?? plain?.[2] ?? '').trim()
  return safeFileName(name, fallback)
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // decodeURIComponent throws on a malformed escape such as '%zz', so the text is kept
    // undecoded.
    return text
  }
}
