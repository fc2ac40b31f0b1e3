/**
 * Gives the file extension for an image MIME type, ignoring case; unlisted types get '.png'.
 */
const IMAGE_EXT_BY_MIME: Readonly<Record<string, string>> = {
  'image/jpeg': '.jpg',
  'image/jpg': '.jpg',
  'image/png': '.png',
  'image/webp': '.webp',
}

export function imageExtensionFromMime(mimeType: string): string {
  return IMAGE_EXT_BY_MIME[mimeType.toLowerCase()] ?? '.png'
}
