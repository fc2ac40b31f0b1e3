/*
 * Checks that decoding applies the EXIF orientation of a PNG but ignores that of a WebP, using
 * images of two pixels.
 */
import { expect, test } from 'vitest'
import { deleteAfter } from '../library/deletion'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { readRgbaPixels, withRasterSurface } from '../library/raster-surface'
import { pngFile, tiff } from '../testing/png-file'
import { decodeImage } from './decode-image'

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
        // The red byte of each pixel, at 0 and 4, tells red from blue. At width 1 the two pixels
        // are read from top to bottom.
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
  // The sizes in the chunk header and in the RIFF header both leave out their own first 8 bytes.
  exif.writeUInt32LE(exif.length - 8, 4)
  const file = Buffer.concat([webp, exif])
  file.writeUInt32LE(file.length - 8, 4)
  const hasExifFlag = 8
  file[20]! |= hasExifFlag
  const widths = [library.MakeImageFromEncoded(file), decodeImage(library, file)].map((image) =>
    deleteAfter(image!, () => image!.width()),
  )
  // The library alone turns the image to a width of 1, which proves that the file carries an
  // orientation; decodeImage keeps the width of 2.
  expect(widths).toEqual([1, 2])
})
