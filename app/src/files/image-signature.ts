const SIGNATURE_BYTES = 12
/** Matches the first bytes of PNG, JPEG, GIF, WebP, BMP, TIFF, AVIF and HEIF files. */
const IMAGE_SIGNATURE =
  /^(?:\x89PNG|\xff\xd8\xff|GIF8|RIFF.{4}WEBP|BM|II\*\0|MM\0\*|.{4}ftyp(?:avi|hei|hev|mif|msf))/s

/** Whether the bytes start like a raster image file. */
export function hasImageSignature(bytes: Buffer): boolean {
  return IMAGE_SIGNATURE.test(bytes.toString('latin1', 0, SIGNATURE_BYTES))
}

/** The MIME type of a JPEG, PNG or WebP file, or undefined for other files. */
export function mimeTypeFromSignature(bytes: Buffer): string | undefined {
  const start = bytes.toString('latin1', 0, SIGNATURE_BYTES)
  if (start.startsWith('\xff\xd8\xff')) return 'image/jpeg'
  if (start.startsWith('\x89PNG')) return 'image/png'
  return /^RIFF.{4}WEBP/s.test(start) ? 'image/webp' : undefined
}
