/*
 * Builds a tiny PNG by hand-inserting an orientation chunk into an encoded file.
 */
import { crc32 } from 'node:zlib'
import { PNG } from 'pngjs'

const PIXELS = Buffer.from([255, 0, 0, 255, 0, 0, 255, 255])

export function tiff(orientation: number): Buffer {
  const entry = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0]
  return Buffer.from([0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, ...entry, 0, 0, 0, 0])
}

/** A red and a blue pixel, side by side, with an EXIF orientation. */
export function pngFile(orientation: number): Buffer {
  const png = PNG.sync.write(Object.assign(new PNG({ width: 2, height: 1 }), { data: PIXELS }))
  const chunk = Buffer.concat([Buffer.from('eXIf'), tiff(orientation)])
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
  // The length leaves out the four bytes of the chunk type, but the checksum includes them.
  length.writeUInt32BE(chunk.length - 4)
  checksum.writeUInt32BE(crc32(chunk))
  // The signature takes 8 bytes and the IHDR chunk 25; IHDR has to stay the first chunk.
  const headerEnd = 33
  return Buffer.concat([
    png.subarray(0, headerEnd),
    length,
    chunk,
    checksum,
    png.subarray(headerEnd),
  ])
}
