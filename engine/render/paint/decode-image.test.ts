import { crc32 } from 'node:zlib'
import { PNG } from 'pngjs'
import { expect, test } from 'vitest'
import { deleteAfter } from '../library/deletion'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { readRgbaPixels, withRasterSurface } from '../library/raster-surface'
import { decodeImage } from './decode-image'

/** Two by one pixels: red, then blue. */
const PIXELS = Buffer.from([255, 0, 0, 255, 0, 0, 255, 255])

function tiff(orientation: number): Buffer {
  const entry = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0]
  return Buffer.from([0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, ...entry, 0, 0, 0, 0])
}

function pngFile(orientation: number): Buffer {
  const png = PNG.sync.write(Object.assign(new PNG({ width: 2, height: 1 }), { data: PIXELS }))
  const chunk = Buffer.concat([Buffer.from('eXIf'), tiff(orientation)])
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(chunk.length - 4)
  checksum.writeUInt32BE(crc32(chunk))
  const headerEnd = 33
  return Buffer.concat([
    png.subarray(0, headerEnd),
    length,
    chunk,
    checksum,
    png.subarray(headerEnd),
  ])
}

test.each([
  [1, 2, 'RB'],
  [2, 2, 'BR'],
  [3, 2, 'BR'],
  [4, 2, 'RB'],
  [5, 1, 'RB'],
  [6, 1, 'RB'],
  [7, 1, 'BR'],
  [8, 1, 'BR'],
  [9, 2, 'RB'],
])(
  'a PNG of EXIF orientation %i is %i pixels wide and reads %s',
  async (orientation, width, colors) => {
    const library = await loadGraphicsLibrary()
    const shown = deleteAfter(decodeImage(library, pngFile(orientation))!, (image) => [
      image.width(),
      withRasterSurface(library, image.width(), image.height(), (surface) => {
        surface.getCanvas().drawImage(image, 0, 0)
        const pixels = readRgbaPixels(library, surface)!
        return [pixels[0], pixels[4]].map((red) => (red ? 'R' : 'B')).join('')
      }),
    ])
    expect(shown).toEqual([width, colors])
  },
)

test('a WebP is not rotated', async () => {
  const library = await loadGraphicsLibrary()
  const webp = deleteAfter(library.MakeImageFromEncoded(pngFile(1))!, (image) =>
    Buffer.from(image.encodeToBytes(library.ImageFormat.WEBP, 100)!),
  )
  const exif = Buffer.concat([Buffer.from('EXIF\0\0\0\0'), tiff(6)])
  exif.writeUInt32LE(exif.length - 8, 4)
  const file = Buffer.concat([webp, exif])
  file.writeUInt32LE(file.length - 8, 4)
  const hasExifFlag = 8
  file[20]! |= hasExifFlag
  const widths = [library.MakeImageFromEncoded(file), decodeImage(library, file)].map((image) =>
    deleteAfter(image!, () => image!.width()),
  )
  expect(widths).toEqual([1, 2])
})
