import { basename } from 'node:path'

// Control characters and the characters that Windows forbids.
const INVALID_CHARACTERS = /[<>:"/\\|?*]|[^\u{20}-\u{10ffff}]/gu

/** Sanitizes a file name for every platform. Returns the fallback if nothing usable remains. */
export function safeFileName(name: string, fallback = 'orvanta-image'): string {
  const safe = basename(name).trim().replace(INVALID_CHARACTERS, '-')
  // "." and ".." name folders.
  return /^\.*$/.test(safe) ? fallback : safe
}
