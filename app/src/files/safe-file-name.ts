import { basename } from 'node:path'

// Control characters and what Windows refuses in a file name.
const REFUSED_CHARACTERS = /[<>:"/\\|?*]|[^\u{20}-\u{10ffff}]/gu

/** A name that can stand in any folder; the fallback when nothing usable is left. */
export function safeFileName(name: string, fallback = 'orvanta-image'): string {
  const safe = basename(name).trim().replace(REFUSED_CHARACTERS, '-')
  // "." and ".." name folders.
  return /^\.*$/.test(safe) ? fallback : safe
}
