const PNG_SIGNATURE = '\x89PNG\r\n\x1a\n'
const ORIENTATION_TAG = 0x0112
const TIFF_ENTRY_BYTES = 12

/** The EXIF orientation of a PNG file, from 1 to 8. Any other file has 1. */
export function pngOrientation(bytes: Uint8Array): number {
  if (latin1(bytes, 0, PNG_SIGNATURE.length) !== PNG_SIGNATURE) return 1
  const view = viewOf(bytes)
  for (let offset = PNG_SIGNATURE.length; offset + 8 <= bytes.length; ) {
    const data = offset + 8
    const end = data + view.getUint32(offset)
    const type = latin1(bytes, offset + 4, 4)
    if (type === 'eXIf') return tiffOrientation(bytes.subarray(data, end))
    // Browsers ignore metadata that follows the pixels.
    if (type === 'IDAT') break
    offset = end + 4
  }
  return 1
}

/** The file with its EXIF metadata hidden from decoders, if it is a WebP file that has any. */
export function withoutWebpExif(bytes: Uint8Array): Uint8Array {
  if (latin1(bytes, 0, 4) !== 'RIFF' || latin1(bytes, 8, 4) !== 'WEBP') return bytes
  const view = viewOf(bytes)
  for (let offset = 12; offset + 8 <= bytes.length; ) {
    if (latin1(bytes, offset, 4) === 'EXIF') {
      const copy = bytes.slice()
      // Decoders skip chunks of an unknown type.
      copy.set(new TextEncoder().encode('NONE'), offset)
      return copy
    }
    const length = view.getUint32(offset + 4, true)
    // Chunks start at even offsets.
    offset += 8 + length + (length % 2)
  }
  return bytes
}

function tiffOrientation(tiff: Uint8Array): number {
  const view = viewOf(tiff)
  const isLittleEndian = latin1(tiff, 0, 2) === 'II'
  const directory = tiff.length < 8 ? tiff.length : view.getUint32(4, isLittleEndian)
  if (directory + 2 > tiff.length) return 1
  const first = directory + 2
  const end = first + view.getUint16(directory, isLittleEndian) * TIFF_ENTRY_BYTES
  for (let entry = first; entry < end && entry + 10 <= tiff.length; entry += TIFF_ENTRY_BYTES) {
    if (view.getUint16(entry, isLittleEndian) === ORIENTATION_TAG)
      return view.getUint16(entry + 8, isLittleEndian)
  }
  return 1
}

function latin1(bytes: Uint8Array, start: number, length: number): string {
  return String.fromCharCode(...bytes.subarray(start, start + length))
}

function viewOf({ buffer, byteOffset, byteLength }: Uint8Array): DataView {
  return new DataView(buffer, byteOffset, byteLength)
}
