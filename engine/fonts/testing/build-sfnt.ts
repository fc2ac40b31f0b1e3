/*
 * Assembles small font files in memory, byte by byte. `sfntOf` lays out a set of tables behind a
 * directory; `buildSfnt` feeds it invented tables, and `withNamedInstances` feeds it those of an
 * existing font. `collectionOf` joins finished fonts under one header. Numbers are big-endian, and
 * `words` often packs two 16-bit fields into one value as `(high << 16) | low`.
 */
import type { FaceData } from '../face'

const POSTSCRIPT_NAME_ID = 6
const VARIATIONS_PREFIX_NAME_ID = 25
const FIRST_INSTANCE_NAME_ID = 256

export interface SfntOptions {
  weight?: number
  fsSelection?: number
  /** Minimum, default and maximum, followed by the weights of the named instances. */
  weightAxis?: [number, number, number, ...number[]]
  postscriptName?: string
}

/** A font file with just the tables that `probeFontFile` reads, as a view into a larger buffer. */
export function buildSfnt({
  weight = 400,
  fsSelection = 0,
  weightAxis,
  postscriptName,
}: SfntOptions = {}): FaceData {
  // `fsSelection` fills bytes 62 and 63, so the table cannot be shorter than 64 bytes.
  const os2 = Buffer.alloc(64)
  os2.writeUInt16BE(weight, 4)
  os2.writeUInt16BE(fsSelection, 62)
  return sfntOf({
    'OS/2': os2,
    ...(weightAxis && { fvar: fvarOf(weightAxis) }),
    ...(postscriptName && { name: nameTableOf([[POSTSCRIPT_NAME_ID, postscriptName]]) }),
  })
}

/** A font collection (.ttc). */
export function collectionOf(fonts: readonly FaceData[]): FaceData {
  // Fonts of 100 and 50 bytes need a header of 12 + 8 = 20 bytes and start at 20 and 120.
  let end = 12 + 4 * fonts.length
  const offsets = fonts.map(({ length }) => {
    end += length
    return end - length
  })
  const files = fonts.map((font, index) => {
    const file = Buffer.from(font)
    // Table offsets in a collection count from the start of the whole file, so each record's
    // offset field moves by its font's position. The shift is made in a copy, which leaves the
    // given font unchanged.
    for (let record = 12; record < 12 + 16 * file.readUInt16BE(4); record += 16) {
      file.writeUInt32BE(file.readUInt32BE(record + 8) + offsets[index]!, record + 8)
    }
    return file
  })
  return Buffer.concat([Buffer.from('ttcf'), words(0x10000, fonts.length, ...offsets), ...files])
}

export function sfntOf(tables: Record<string, Buffer>): FaceData {
  const entries = Object.entries(tables)
  // Tables of 64 and 30 bytes start at 12 + 32 = 44 and at 108, counted from the start of the
  // returned view.
  let offset = 12 + 16 * entries.length
  const records = entries.map(([tag, { length }]) => {
    offset += length
    return Buffer.concat([Buffer.from(tag), words(0, offset - length, length)])
  })
  const header = words(0x10000, entries.length << 16, 0)
  // The three extra bytes give the view a nonzero offset, so a reader that ignores `byteOffset`
  // gets wrong data.
  return Buffer.concat([Buffer.alloc(3), header, ...records, ...Object.values(tables)]).subarray(3)
}

/** A real font made variable: `prefix` is its Variations PostScript Name Prefix. */
export function withNamedInstances(
  font: FaceData,
  prefix: string,
  weightsByName: Record<string, number>,
): FaceData {
  const file = Buffer.from(font)
  const tables: Record<string, Buffer> = {}
  for (let record = 12; record < 12 + 16 * file.readUInt16BE(4); record += 16) {
    const [offset, length] = [file.readUInt32BE(record + 8), file.readUInt32BE(record + 12)]
    tables[file.toString('latin1', record, record + 4)] = file.subarray(offset, offset + length)
  }
  const names = Object.keys(weightsByName).map(
    (name, index) => [FIRST_INSTANCE_NAME_ID + index, name] as const,
  )
  // The spread comes first so that the new `name` and `fvar` replace the font's own.
  return sfntOf({
    ...tables,
    name: nameTableOf([[VARIATIONS_PREFIX_NAME_ID, prefix], ...names]),
    fvar: fvarOf([100, 400, 900, ...Object.values(weightsByName)]),
  })
}

/** Every record is for Windows, in UTF-16 and US English. */
function nameTableOf(names: (readonly [id: number, text: string])[]): Buffer {
  const texts = names.map(([, text]) => Buffer.from(text, 'utf16le').swap16())
  const records = names.map(([id, text], index) => {
    const offset = Buffer.concat(texts.slice(0, index)).length
    return words(0x30001, (0x409 << 16) | id, ((2 * text.length) << 16) | offset)
  })
  // The first word holds version 0 and the count; the second holds the text offset and two surplus
  // bytes, which are cut off.
  const header = words(names.length, (6 + 12 * names.length) << 16).subarray(0, 6)
  return Buffer.concat([header, ...records, ...texts])
}

function fvarOf(weights: number[]): Buffer {
  // Weights are 16.16 fixed-point numbers: 400 becomes 0x1900000.
  const fixed = weights.map((weight) => weight << 16)
  const instances = fixed.slice(3)
  return Buffer.concat([
    words(0x10000, 16 << 16, (1 << 16) | 20, (instances.length << 16) | 8),
    Buffer.from('wght'),
    words(...fixed.slice(0, 3), 0),
    words(
      ...instances.flatMap((weight, index) => [(FIRST_INSTANCE_NAME_ID + index) << 16, weight]),
    ),
  ])
}

function words(...values: number[]): Buffer {
  // `Int32Array` keeps the low 32 bits, so a value with the top bit set survives as a bit pattern.
  return Buffer.from(Int32Array.from(values).buffer).swap32()
}
