/*
 * Runs the store of installed fonts against generated font files whose blob calls are counted. The
 * cases cover listing families, choosing one face per style, extracting fonts from collections,
 * cache eviction and disposal. Call counts matter as much as results, because they show which
 * files were cached and which were read again.
 */
import { expect, test } from 'vitest'
import { buildSfnt, collectionOf, type SfntOptions } from '../../engine/fonts/testing/build-sfnt'
import { machineFace } from '../testing/machine-face'
import { localFontId } from './local-font-id'
import { LocalFontStore } from './local-font-store'

const ITALIC = 1
const FILE_SIZE = buildSfnt().byteLength

test('lists each valid family once, sorted', () => {
  const store = new LocalFontStore(['b', ' B c ', 'a/b', 'A', 'b'].map((name) => machineFace(name)))
  // Trimming turns the padded name into "B c", the slash rules out "a/b", and the repeated "b"
  // collapses into one entry.
  expect(store.entries.map(({ id }) => id)).toEqual(['A', 'b', 'B c'].map(localFontId))
})

// The expected strings hold weight, style and the file's index. The axis from 550 to 700 covers
// 600 and 700, and its 700 comes before the equally exact static face. In the second case 350 and
// 400 both claim Regular, and 400 deviates less; the italic has a style name of its own and stays.
test.each<[string, (SfntOptions | string)[], string[]]>([
  [
    'a variable face wins a tie with a later static one',
    [{ weightAxis: [550, 600, 700] }, { weight: 700 }],
    ['600 SemiBold 0', '700 Bold 0'],
  ],
  [
    "the face nearest to a style's weight gets that style",
    [{ weight: 350 }, { weight: 400 }, { weight: 350, fsSelection: ITALIC }],
    ['400 Regular 1', '350 Regular Italic 2'],
  ],
  [
    'damaged collections and faces without a weight are skipped',
    ['ttcf'.padEnd(64), { weight: 0 }],
    [],
  ],
])('%s', async (_name, files, expected) => {
  const store = new LocalFontStore(files.map((file) => machineFace('A B', file)))
  const { sources } = (await store.resolveFamily(localFontId('A B')))!
  const described = sources.map(
    ({ weight, style, url }) => `${weight} ${style} ${url.replace('local-font-face:AB:', '')}`,
  )
  expect(described).toEqual(expected)
})

test('reads the listed faces of a font collection from their own fonts', async () => {
  const fonts = [
    { postscriptName: 'A-Light', weight: 300 },
    { postscriptName: 'A-Heavy', weight: 900 },
  ]
  const collection = new Uint8Array(collectionOf(fonts.map(buildSfnt)))
  const open = (file: Uint8Array<ArrayBuffer>) =>
    new LocalFontStore(
      ['A-Heavy', 'A-Other', 'A-Light'].map((postscriptName) => {
        return { ...machineFace('A'), postscriptName, blob: async () => new Blob([file]) }
      }),
    )
  const id = localFontId('A')
  // The collection has no font named A-Other, so that face is skipped and the other two remain.
  expect((await open(collection).resolveFamily(id))?.weights).toEqual([300, 900])
  expect((await open(collection).readFace(id, 900, false))?.data).toEqual(
    new Uint8Array(buildSfnt(fonts[1])),
  )
  // Without its last byte, the collection's second font is damaged. A-Light is still found,
  // because the search returns at the first font and never gets to the second.
  expect((await open(collection.slice(0, -1)).resolveFamily(id))?.weights).toEqual([300])
})

test('reads the nearest face, each file once, and skips an unreadable one', async () => {
  const files = [{ weight: 900 }, { weight: 700 }, { weight: 400, fsSelection: ITALIC }]
  const faces = files.map((file) => machineFace('A', file))
  faces[0]!.blob.mockRejectedValue(new Error('The file is gone.'))
  const store = new LocalFontStore(faces)
  const id = localFontId('A')
  expect(
    await Promise.all([store.readFace(id, 900, false), store.readFace(id, 900, true)]),
  ).toEqual([
    expect.objectContaining({ style: 'Bold', data: new Uint8Array(buildSfnt(files[1])) }),
    expect.objectContaining({ style: 'Regular Italic', weight: 400, italic: true }),
  ])
  // Both requests run at once and share one probe of the family. The unreadable file isn't tried
  // again either.
  expect(faces.map(({ blob }) => blob.mock.calls.length)).toEqual([1, 1, 1])
  expect(await store.readFace(localFontId('Unknown'), 400, false)).toBeNull()
})

// The order is A B A C A B. With room for two files, C pushes out B, which is read again at the
// end. When no file fits, a family's first use costs two reads, one to probe and one to return the
// data, and later uses cost one. With two cached families, B must also be probed again, which
// brings it to four.
test.each([
  { options: {}, reads: [1, 1, 1] },
  { options: { maxCachedFaces: 2 }, reads: [1, 2, 1] },
  { options: { maxCachedBytes: 2 * FILE_SIZE }, reads: [1, 2, 1] },
  { options: { maxCachedBytes: FILE_SIZE - 1 }, reads: [4, 3, 2] },
  { options: { maxCachedFaces: -1, maxCachedFamilies: 2 }, reads: [4, 4, 2] },
])('$options evicts the least recently used', async ({ options, reads }) => {
  const faces = [...'ABC'].map((name) => machineFace(name))
  const store = new LocalFontStore(faces, options)
  for (const name of 'ABACAB') {
    expect(await store.readFace(localFontId(name), 400, false)).not.toBeNull()
  }
  expect(faces.map(({ blob }) => blob.mock.calls.length)).toEqual(reads)
})

test('disposing ends a pending resolution and reads no further file', async () => {
  const faces = [machineFace('A'), machineFace('A', { weight: 700 })]
  const store = new LocalFontStore(faces)
  const pending = store.resolveFamily(localFontId('A'))
  store.dispose()
  expect(await pending).toBeNull()
  // The next read fails its disposal check before it opens the blob.
  expect(faces[1]!.blob).not.toHaveBeenCalled()
})
