import type { FaceData } from '../../engine/fonts/face'

const COLLECTION_TAG = 'ttcf'
const COLLECTION_HEADER_SIZE = 12
const FONT_HEADER_SIZE = 12
const TABLE_RECORD_SIZE = 16
const NAME_HEADER_SIZE = 6
const NAME_RECORD_SIZE = 12
const POSTSCRIPT_NAME_ID = 6
const DAMAGED = 'The font collection is damaged.'

/**
 * Returns a listed face's own font. A collection (.ttc) holds several, of which the graphics library
 * always loads the first; any other file is returned as it is. Throws if the collection is damaged
 * or lacks the face.
 */
export function fontOfFace(file: FaceData, postscriptName: string): FaceData {
  if (latin1(file.subarray(0, 4)) !== COLLECTION_TAG) return file
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  for (let index = 0; index < view.getUint32(8); index++) {
    const font = view.getUint32(COLLECTION_HEADER_SIZE + 4 * index)
    const tables = readTables(file, view, font)
    if (postscriptNames(tables).includes(postscriptName)) {
      return buildFont(file.subarray(font, font + FONT_HEADER_SIZE), tables)
    }
  }
  throw new Error(`The font collection has no face named "${postscriptName}".`)
}

interface Table {
  record: Uint8Array
  content: Uint8Array
}

/** Offsets count from the start of the collection, whose fonts may share tables. */
function readTables(file: FaceData, view: DataView, font: number): Table[] {
  if (font < COLLECTION_HEADER_SIZE) throw new Error(DAMAGED)
  return Array.from({ length: view.getUint16(font + 4) }, (_, index) => {
    const record = font + FONT_HEADER_SIZE + TABLE_RECORD_SIZE * index
    const start = view.getUint32(record + 8)
    const end = start + view.getUint32(record + 12)
    if (end > file.byteLength) throw new Error(DAMAGED)
    return {
      record: file.subarray(record, record + TABLE_RECORD_SIZE),
      content: file.subarray(start, end),
    }
  })
}

function postscriptNames(tables: readonly Table[]): string[] {
  const table = tables.find(({ record }) => latin1(record.subarray(0, 4)) === 'name')?.content
  if (!table) return []
  const view = new DataView(table.buffer, table.byteOffset, table.byteLength)
  const texts = view.getUint16(4)
  return Array.from(
    { length: view.getUint16(2) },
    (_, index) => NAME_HEADER_SIZE + NAME_RECORD_SIZE * index,
  )
    .filter((record) => view.getUint16(record + 6) === POSTSCRIPT_NAME_ID)
    .map((record) => {
      const start = texts + view.getUint16(record + 10)
      // The name is ASCII, stored with one or two bytes for each character.
      return latin1(table.subarray(start, start + view.getUint16(record + 8))).replaceAll('\0', '')
    })
}

function buildFont(header: Uint8Array, tables: readonly Table[]): FaceData {
  let size = FONT_HEADER_SIZE + TABLE_RECORD_SIZE * tables.length
  const offsets = tables.map(({ content }) => {
    const offset = size
    // Tables start at multiples of four.
    size += Math.ceil(content.byteLength / 4) * 4
    return offset
  })
  const font = new Uint8Array(size)
  const view = new DataView(font.buffer)
  font.set(header)
  for (const [index, { record, content }] of tables.entries()) {
    const position = FONT_HEADER_SIZE + TABLE_RECORD_SIZE * index
    font.set(record, position)
    view.setUint32(position + 8, offsets[index]!)
    font.set(content, offsets[index])
  }
  return font
}

function latin1(bytes: Uint8Array): string {
  return String.fromCharCode(...bytes)
}
