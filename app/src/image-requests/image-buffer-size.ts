/**
 * Reads an image's dimensions straight from its header bytes, without decoding the picture. Each
 * format reader returns undefined when its signature or length check fails, which lets the next
 * one try.
 */
const PNG_SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')

/** The size of a PNG, WebP or JPEG image as "WxH", or "" if its header is unreadable. */
export function imageBufferSize(bytes: Buffer): string {
  const size = pngSize(bytes) ?? webpSize(bytes) ?? jpegSize(bytes)
  return size && size[0] > 0 && size[1] > 0 ? `${size[0]}x${size[1]}` : ''
}

type Size = [width: number, height: number]

function pngSize(bytes: Buffer): Size | undefined {
  if (bytes.length < 24 || !bytes.subarray(0, 8).equals(PNG_SIGNATURE)) return undefined
  // The signature, chunk length and chunk name take 16 bytes; width and height follow, big-endian.
  return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)]
}

function webpSize(bytes: Buffer): Size | undefined {
  if (tag(bytes, 0) !== 'RIFF' || tag(bytes, 8) !== 'WEBP') return undefined
  const chunk = tag(bytes, 12)
  if (chunk === 'VP8X' && bytes.length >= 30) {
    // Stored as 24-bit little-endian values minus one: ff 09 00 is 2559, so the width is 2560.
    return [1 + bytes.readUIntLE(24, 3), 1 + bytes.readUIntLE(27, 3)]
  }
  if (chunk === 'VP8L' && bytes.length >= 25 && bytes[20] === 0x2f) {
    const bits = bytes.readUInt32LE(21)
    // Two 14-bit fields, each minus one, are packed from the lowest bit: width first, then height.
    return [1 + (bits & 0x3fff), 1 + ((bits >>> 14) & 0x3fff)]
  }
  if (chunk === 'VP8 ' && bytes.length >= 30 && bytes.readUIntBE(23, 3) === 0x9d012a) {
    return [bytes.readUInt16LE(26) & 0x3fff, bytes.readUInt16LE(28) & 0x3fff]
  }
  return undefined
}

function jpegSize(bytes: Buffer): Size | undefined {
  if (bytes.length < 4 || bytes.readUInt16BE(0) !== 0xffd8) return undefined
  let offset = 2
  // The bound covers the furthest read below, which ends at this offset plus 8.
  while (offset + 8 < bytes.length) {
    if (bytes[offset] !== 0xff) {
      offset++
      continue
    }
    const marker = bytes.readUInt8(offset + 1)
    offset += 2
    if (marker === 0xd8 || marker === 0xd9) continue
    const length = bytes.readUInt16BE(offset)
    if (length < 2 || offset + length > bytes.length) return undefined
    if (isStartOfFrame(marker) && length >= 7) {
      // The frame header stores height before width, so the two are swapped here.
      return [bytes.readUInt16BE(offset + 5), bytes.readUInt16BE(offset + 3)]
    }
    // The length includes its own two bytes, so this lands on the next marker.
    offset += length
  }
  return undefined
}

// 0xc4, 0xc8 and 0xcc lie in the SOF range but are not frame markers.
function isStartOfFrame(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
}

function tag(bytes: Buffer, offset: number): string {
  return bytes.toString('latin1', offset, offset + 4)
}
