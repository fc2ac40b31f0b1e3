import { deflateSync, inflateSync } from 'fflate'

// A container is the magic, a version, then chunks that each start with their length. All
// numbers are little-endian uint32. Chunk 0 is the schema and chunk 1 the message.
const MAGIC = new TextEncoder().encode('fig-kiwi')
const WORD_BYTES = 4
const VERSION_OFFSET = MAGIC.length
const FIRST_CHUNK_OFFSET = VERSION_OFFSET + WORD_BYTES
const DEFAULT_VERSION = 101
const ZSTD_MAGIC = Uint8Array.of(0x28, 0xb5, 0x2f, 0xfd)

export interface FigKiwiParts {
  schemaDeflated: Uint8Array
  dataRaw: Uint8Array
  version: number
}

type ZstdDecompressor = (frame: Uint8Array) => Uint8Array

export function isFigKiwiContainer(bytes: Uint8Array): boolean {
  return startsWith(bytes, MAGIC)
}

/** The lenient reader for clipboard data: it truncates a chunk that overruns the input. */
export function readFigKiwiContainer(bytes: Uint8Array): Uint8Array[] | null {
  if (!startsWith(bytes, MAGIC)) return null
  const chunks: Uint8Array[] = []
  for (let offset = FIRST_CHUNK_OFFSET; offset < bytes.length; ) {
    const start = offset + WORD_BYTES
    offset = start + readWord(bytes, offset)
    chunks.push(bytes.subarray(start, offset))
  }
  return chunks.length >= 2 ? chunks : null
}

/** The strict reader for files: it throws on a chunk that overruns the input. */
export function parseFigKiwiContainer(
  bytes: Uint8Array,
  decompressZstd: ZstdDecompressor,
): FigKiwiParts | null {
  if (!startsWith(bytes, MAGIC)) return null
  const chunks: Uint8Array[] = []
  for (let offset = FIRST_CHUNK_OFFSET; offset + WORD_BYTES <= bytes.length; ) {
    const length = readWord(bytes, offset)
    const start = offset + WORD_BYTES
    const remaining = bytes.length - start
    if (length > remaining) {
      throw new Error(
        `Corrupted .fig file: chunk at offset ${offset} declares length ${length} but only ${remaining} bytes remain`,
      )
    }
    offset = start + length
    chunks.push(bytes.subarray(start, offset))
  }
  const [schemaDeflated, data] = chunks
  if (!schemaDeflated || !data) return null
  const dataRaw = isZstdFrame(data) ? decompressZstd(data) : inflateSync(data)
  return { schemaDeflated, dataRaw, version: readWord(bytes, VERSION_OFFSET) }
}

/** Checks the magic first: fflate accepts some zstd frames as DEFLATE and returns garbage. */
export async function decompressFigChunk(chunk: Uint8Array): Promise<Uint8Array> {
  return isZstdFrame(chunk) ? (await import('fzstd')).decompress(chunk) : inflateSync(chunk)
}

export function isZstdFrame(bytes: Uint8Array): boolean {
  return startsWith(bytes, ZSTD_MAGIC)
}

export function writeFigKiwiContainer(
  schemaDeflated: Uint8Array,
  message: Uint8Array,
  version = DEFAULT_VERSION,
): Uint8Array {
  const chunks = [schemaDeflated, deflateSync(message)]
  const size = chunks.reduce((sum, chunk) => sum + WORD_BYTES + chunk.length, FIRST_CHUNK_OFFSET)
  const bytes = new Uint8Array(size)
  const view = new DataView(bytes.buffer)
  bytes.set(MAGIC)
  view.setUint32(VERSION_OFFSET, version, true)
  let offset = FIRST_CHUNK_OFFSET
  for (const chunk of chunks) {
    view.setUint32(offset, chunk.length, true)
    bytes.set(chunk, offset + WORD_BYTES)
    offset += WORD_BYTES + chunk.length
  }
  return bytes
}

function startsWith(bytes: Uint8Array, prefix: Uint8Array): boolean {
  return prefix.every((byte, index) => bytes[index] === byte)
}

function readWord(bytes: Uint8Array, offset: number): number {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength).getUint32(offset, true)
}
