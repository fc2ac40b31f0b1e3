import type { FaceData } from '../face'

export interface SfntOptions {
  weight?: number
  fsSelection?: number
  /** Minimum, default and maximum, followed by the weights of the named instances. */
  weightAxis?: [number, number, number, ...number[]]
}

/** A font file with just the tables that `probeFontFile` reads, as a view into a larger buffer. */
export function buildSfnt({
  weight = 400,
  fsSelection = 0,
  weightAxis,
}: SfntOptions = {}): FaceData {
  const os2 = Buffer.alloc(64)
  os2.writeUInt16BE(weight, 4)
  os2.writeUInt16BE(fsSelection, 62)
  return sfntOf({ 'OS/2': os2, ...(weightAxis && { fvar: fvarOf(weightAxis) }) })
}

export function sfntOf(tables: Record<string, Buffer>): FaceData {
  const entries = Object.entries(tables)
  let offset = 12 + 16 * entries.length
  const records = entries.map(([tag, { length }]) => {
    offset += length
    return Buffer.concat([Buffer.from(tag), words(0, offset - length, length)])
  })
  const header = words(0x10000, entries.length << 16, 0)
  return Buffer.concat([Buffer.alloc(3), header, ...records, ...Object.values(tables)]).subarray(3)
}

function fvarOf(weights: number[]): Buffer {
  const fixed = weights.map((weight) => weight << 16)
  const instances = fixed.slice(3)
  return Buffer.concat([
    words(0x10000, 16 << 16, (1 << 16) | 20, (instances.length << 16) | 8),
    Buffer.from('wght'),
    words(...fixed.slice(0, 3), 0),
    words(...instances.flatMap((weight) => [0, weight])),
  ])
}

function words(...values: number[]): Buffer {
  return Buffer.from(Int32Array.from(values).buffer).swap32()
}
