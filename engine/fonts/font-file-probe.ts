/*
 * Extracts weight class, slant and weight axis from the raw bytes of a font file. The table
 * directory is turned into one bounded view per table, then OS/2 or head supplies the slant and
 * fvar supplies the axis with its named instances. Reads and checks signal bad data by throwing,
 * and a single catch turns that into the shared unsupported result. Results are cached per byte
 * array, while the quick check for a variable font reads just the directory and bypasses the
 * cache.
 */
import { clamp } from '../document/records/clamp'
import type { FaceData } from './face'

interface WeightAxis {
  readonly min: number
  readonly defaultValue: number
  readonly max: number
}

export interface FontFileInfo {
  readonly supported: boolean
  readonly format: 'sfnt' | 'unsupported'
  /** The OS/2 weight class. */
  readonly actualWeight: number | null
  readonly italic: boolean | null
  readonly weightAxis: WeightAxis | null
  /** The weights of the named instances, ascending. */
  readonly weightInstances: readonly number[]
}

export const unsupportedFontFileInfo: FontFileInfo = Object.freeze({
  supported: false,
  format: 'unsupported',
  actualWeight: null,
  italic: null,
  weightAxis: null,
  weightInstances: Object.freeze([]),
})

/**
 * The first four bytes of a file must equal one of these. Compressed web formats such as WOFF2
 * have other signatures and are reported as unsupported.
 */
const SFNT_VERSIONS = ['\x00\x01\x00\x00', 'OTTO', 'true']
const SFNT_HEADER_SIZE = 12
const TABLE_RECORD_SIZE = 16
const TAG_SIZE = 4
const FIXED_SIZE = 4
/**
 * Bit 0 is italic and bit 9 is oblique; either one counts as slanted.
 */
const FS_SELECTION_ITALIC_OR_OBLIQUE = 0x0201
const MAC_STYLE_ITALIC = 0x2
const FVAR_VERSION = 0x00010000
const FVAR_HEADER_SIZE = 16
const MIN_AXIS_RECORD_SIZE = 20
const INSTANCE_HEADER_SIZE = 4

/**
 * Keyed by the array object, so an entry lives no longer than its font data. A copy with equal
 * bytes is probed again, and changing an array in place does not refresh its result.
 */
const fontFileInfoCache = new WeakMap<FaceData, FontFileInfo>()

/** Reads weight, slant and weight axis from the sfnt tables, without parsing any glyph. */
export function probeFontFile(bytes: FaceData | null | undefined): FontFileInfo {
  if (!(bytes instanceof Uint8Array)) return unsupportedFontFileInfo
  let info = fontFileInfoCache.get(bytes)
  if (!info) {
    info = readFontFileInfo(bytes)
    fontFileInfoCache.set(bytes, info)
  }
  return info
}

/** Whether the table directory lists an "fvar" table. Tolerates truncated files. */
export function isVariableFontFile(bytes: FaceData): boolean {
  if (bytes.length < SFNT_HEADER_SIZE) return false
  const file = viewOf(bytes)
  // The count comes from the header and may promise more records than a truncated file contains,
  // so each tag is bounds-checked before it is read.
  return tableRecordOffsets(file).some(
    (record) => record + TAG_SIZE <= file.byteLength && readTag(file, record) === 'fvar',
  )
}

export function clampToAxis(weight: number, axis: WeightAxis): number {
  return clamp(weight, axis.min, axis.max)
}

function readFontFileInfo(bytes: FaceData): FontFileInfo {
  try {
    const tables = readTables(viewOf(bytes))
    return Object.freeze({
      supported: true,
      format: 'sfnt',
      ...readWeightAndSlant(tables),
      ...readWeightAxis(tables.get('fvar')),
    })
  } catch {
    // Each table has its own DataView, so a read beyond a table throws like a failed check.
    return unsupportedFontFileInfo
  }
}

function readTables(file: DataView): Map<string, DataView> {
  const records = tableRecordOffsets(file)
  // An unknown signature or an empty directory is rejected before any table is looked up.
  assertWellFormed(SFNT_VERSIONS.includes(readTag(file, 0)) && records.length > 0)
  const tables = new Map<string, DataView>()
  for (const record of records) {
    const tag = readTag(file, record)
    const offset = file.getUint32(record + 8)
    const length = file.getUint32(record + 12)
    // The sum of two 32-bit values is exact in a JavaScript number, so a huge offset cannot wrap
    // around and pass. A repeated tag makes the file malformed.
    assertWellFormed(offset + length <= file.byteLength && !tables.has(tag))
    // Offsets in the file count from its own start, which may lie inside a larger buffer, so the
    // view's byteOffset has to be added.
    tables.set(tag, new DataView(file.buffer, file.byteOffset + offset, length))
  }
  return tables
}

function readWeightAndSlant(
  tables: Map<string, DataView>,
): Pick<FontFileInfo, 'actualWeight' | 'italic'> {
  const os2 = tables.get('OS/2')
  if (os2) {
    // An OS/2 table shorter than 64 bytes makes the second read throw, and the whole file becomes
    // unsupported.
    const weightClass = os2.getUint16(4)
    const fsSelection = os2.getUint16(62)
    return {
      actualWeight: weightClass >= 1 && weightClass <= 1000 ? weightClass : null,
      italic: (fsSelection & FS_SELECTION_ITALIC_OR_OBLIQUE) !== 0,
    }
  }
  // With no OS/2 table the weight stays unknown and just the slant is taken from head. Without
  // either table the slant is null, meaning unknown rather than upright.
  const macStyle = tables.get('head')?.getUint16(44)
  return {
    actualWeight: null,
    italic: macStyle === undefined ? null : (macStyle & MAC_STYLE_ITALIC) !== 0,
  }
}

function readWeightAxis(
  fvar: DataView | undefined,
): Pick<FontFileInfo, 'weightAxis' | 'weightInstances'> {
  if (!fvar) return { weightAxis: null, weightInstances: [] }
  const { axes, instances } = readVariationRecordOffsets(fvar)
  // The position matters as well as the record, because instances store their coordinates in axis
  // order. If there is no weight axis the index is -1 and the lookup below yields undefined.
  const axisIndex = axes.findIndex((axis) => readTag(fvar, axis) === 'wght')
  const axis = axes[axisIndex]
  if (axis === undefined) return { weightAxis: null, weightInstances: [] }

  const min = readFixed(fvar, axis + 4)
  const defaultValue = readFixed(fvar, axis + 8)
  const max = readFixed(fvar, axis + 12)
  assertWellFormed(min <= defaultValue && defaultValue <= max)
  // The coordinates follow a four-byte header, four bytes per axis. If weight is the second axis,
  // its value is at instance + 4 + 4 * 1. Instances outside the axis range are dropped.
  const weights = instances
    .map((instance) => readFixed(fvar, instance + INSTANCE_HEADER_SIZE + FIXED_SIZE * axisIndex))
    .filter((weight) => weight >= min && weight <= max)
  return {
    weightAxis: { min, defaultValue, max },
    weightInstances: [...new Set(weights)].sort((a, b) => a - b),
  }
}

function readVariationRecordOffsets(fvar: DataView): { axes: number[]; instances: number[] } {
  const axesStart = fvar.getUint16(4)
  const axisCount = fvar.getUint16(8)
  const axisSize = fvar.getUint16(10)
  const instanceCount = fvar.getUint16(12)
  const instanceSize = fvar.getUint16(14)
  // Instance records start directly after the last axis record.
  const axesEnd = axesStart + axisCount * axisSize
  // Checked before any record is read, so the offsets returned below all lie inside the table.
  // Larger record sizes than the minimum are accepted, and the declared size is used as the
  // stride.
  assertWellFormed(
    fvar.getUint32(0) === FVAR_VERSION &&
      axesStart >= FVAR_HEADER_SIZE &&
      axisSize >= MIN_AXIS_RECORD_SIZE &&
      axesEnd + instanceCount * instanceSize <= fvar.byteLength &&
      (instanceCount === 0 || instanceSize >= INSTANCE_HEADER_SIZE + FIXED_SIZE * axisCount),
  )
  return {
    axes: recordOffsets(axesStart, axisCount, axisSize),
    instances: recordOffsets(axesEnd, instanceCount, instanceSize),
  }
}

function tableRecordOffsets(file: DataView): number[] {
  return recordOffsets(SFNT_HEADER_SIZE, file.getUint16(4), TABLE_RECORD_SIZE)
}

/**
 * For start 12, count 3 and size 16 this gives 12, 28 and 44.
 */
function recordOffsets(start: number, count: number, size: number): number[] {
  return Array.from({ length: count }, (_, index) => start + index * size)
}

function viewOf(bytes: FaceData): DataView {
  // Passing offset and length keeps a subarray from exposing the rest of its buffer.
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}

function readTag(view: DataView, offset: number): string {
  return String.fromCharCode(...recordOffsets(offset, TAG_SIZE, 1).map((at) => view.getUint8(at)))
}

/** Reads a 16.16 fixed-point number. */
function readFixed(view: DataView, offset: number): number {
  // DataView reads big-endian by default, as sfnt requires. 0x02BC0000 gives 700.
  return view.getInt32(offset) / 0x10000
}

function assertWellFormed(condition: boolean): void {
  if (!condition) throw new Error('Malformed sfnt file')
}
