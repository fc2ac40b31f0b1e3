/*
 * Runs imageBufferSize on handwritten hex headers. The supported formats encode the same
 * 2560x1440, so a wrong offset, byte order or swapped axis shows up, while a truncated JPEG and a
 * GIF must give "".
 */
import { expect, test } from 'vitest'
import { imageBufferSize } from './image-buffer-size'

const webp = (chunk: string) => `52494646 00000000 57454250 ${chunk}`

// Only the file headers are read.
test.each([
  ['PNG', '89504e470d0a1a0a 0000000d 49484452 00000a00 000005a0', '2560x1440'],
  [
    'JPEG with APP0',
    'ffd8 ffe0 0004 0000 ffc0 0011 08 05a0 0a00 03 01220002110103110100',
    '2560x1440',
  ],
  ['JPEG cut off', 'ffd8 ffe0 0010 4a46494600', ''],
  ['WebP, extended', webp('56503858 0a000000 00000000 ff0900 9f0500'), '2560x1440'],
  ['WebP, lossless', webp('5650384c 00000000 2f ffc96701 0000000000'), '2560x1440'],
  ['WebP, lossy', webp('56503820 00000000 000000 9d012a 000a a005'), '2560x1440'],
  ['GIF', '474946383961 000a a005 000000 0000000000000000000000000000', ''],
])('reads the image size: %s', (_, hex, size) => {
  // The spaces must go first, because Buffer.from stops decoding hex at the first invalid
  // character.
  expect(imageBufferSize(Buffer.from(hex.replaceAll(' ', ''), 'hex'))).toBe(size)
})
