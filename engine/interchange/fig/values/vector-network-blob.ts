/*
 * Converts a vector network to and from its binary form. Both directions walk the bytes with a
 * word counter that moves on with each read or write, so the order of the calls is the format
 * itself. Handle mirroring is not stored inline: handleMirroringTable first gives each style in
 * use an id, the encoder writes those ids, and the decoder needs the same table to turn them back.
 */
import type { Point } from '../../../document/records/point'
import type {
  HandleMirroring,
  VectorNetwork,
  VectorRegion,
  VectorSegment,
  VectorVertex,
} from '../../../document/records/vector-network'
import type { NodeChange } from '../../kiwi/node-change'
import { oneOf } from './enums'

// Little-endian 32-bit words: the three counts, then
//   each vertex:  style id, x, y
//   each segment: style id, start, tangent x, y, end, tangent x, y
//   each region:  style id × 2 + (1 if nonzero), loop count, then each loop's length and segments
const WORD_BYTES = 4
/**
 * The encoder sizes its buffer from these word counts, so they have to change together with the
 * writes below.
 */
const HEADER_WORDS = 3
const VERTEX_WORDS = 3
const SEGMENT_WORDS = 7
const REGION_HEADER_WORDS = 2

interface MirroringStyles {
  table: NodeChange[]
  styleIds: Map<HandleMirroring, number>
}

/** A vertex names its handle mirroring through an entry of the style override table. */
export function handleMirroringTable({ vertices }: VectorNetwork): MirroringStyles {
  const styleIds = new Map<HandleMirroring, number>()
  for (const { handleMirroring = 'NONE' } of vertices) {
    // Ids start at 1 because 0 is what the encoder writes for a vertex without a style. Vertices
    // with ANGLE, NONE, ANGLE and ANGLE_AND_LENGTH give ANGLE the id 1 and ANGLE_AND_LENGTH the id
    // 2.
    if (handleMirroring === 'NONE' || styleIds.has(handleMirroring)) continue
    styleIds.set(handleMirroring, styleIds.size + 1)
  }
  const table = Array.from(styleIds, ([handleMirroring, styleID]) => ({ styleID, handleMirroring }))
  return { table, styleIds }
}

/** Throws a RangeError when the bytes end early. */
export function decodeVectorNetworkBlob(
  bytes: Uint8Array,
  styleOverrideTable: readonly NodeChange[] = [],
): VectorNetwork {
  // The offset and length matter when the bytes are a slice of a larger buffer; without them
  // reading would start at the beginning of that buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  let word = 0
  const uint = () => view.getUint32(WORD_BYTES * word++, true)
  const float = () => view.getFloat32(WORD_BYTES * word++, true)
  const point = (): Point => ({ x: float(), y: float() })
  const styles = new Map(styleOverrideTable.map((style) => [style.styleID, style.handleMirroring]))

  function list<T>(length: number, read: () => T): T[] {
    // The length comes from the bytes themselves. An item takes at least one word, so a length
    // above the byte count cannot fit and is refused before the array is built. A smaller excess
    // runs into the RangeError of DataView.
    if (length > bytes.length) throw new RangeError('The vector network ends early')
    return Array.from({ length }, read)
  }
  function vertex(): VectorVertex {
    const handleMirroring = oneOf(styles.get(uint()), ['ANGLE', 'ANGLE_AND_LENGTH']) ?? 'NONE'
    return { ...point(), handleMirroring }
  }
  function segment(): VectorSegment {
    // Array elements and object properties are evaluated from left to right, which gives start,
    // its tangent, end, its tangent. The style id is read only to step over it.
    const [_styleId, start, tangentStart] = [uint(), uint(), point()]
    return { start, end: uint(), tangentStart, tangentEnd: point() }
  }
  function region(): VectorRegion {
    // Only the lowest bit holds the winding rule; the style id above it is dropped.
    const windingRule = uint() & 1 ? 'NONZERO' : 'EVENODD'
    return { windingRule, loops: list(uint(), () => list(uint(), uint)) }
  }

  const [vertexCount, segmentCount, regionCount] = [uint(), uint(), uint()]
  return {
    vertices: list(vertexCount, vertex),
    segments: list(segmentCount, segment),
    regions: list(regionCount, region),
  }
}

export function encodeVectorNetworkBlob(
  network: VectorNetwork,
  styleIds: ReadonlyMap<HandleMirroring, number>,
): Uint8Array {
  const { vertices, segments, regions } = network
  // The buffer cannot grow, so its size is computed first. A square with 4 vertices, 4 segments
  // and one region of a 4-segment loop takes 3 + 12 + 28 + 2 + 5 = 50 words, or 200 bytes.
  const view = new DataView(new ArrayBuffer(WORD_BYTES * countWords(network)))
  let word = 0
  const uint = (value: number) => view.setUint32(WORD_BYTES * word++, value, true)
  function point({ x, y }: Point): void {
    view.setFloat32(WORD_BYTES * word++, x, true)
    view.setFloat32(WORD_BYTES * word++, y, true)
  }

  for (const list of [vertices, segments, regions]) uint(list.length)
  for (const vertex of vertices) {
    // A style missing from the map is written as 0, the same as NONE.
    uint(styleIds.get(vertex.handleMirroring ?? 'NONE') ?? 0)
    point(vertex)
  }
  for (const { start, end, tangentStart, tangentEnd } of segments) {
    uint(0)
    uint(start)
    point(tangentStart)
    uint(end)
    point(tangentEnd)
  }
  for (const { windingRule, loops } of regions) {
    // The style id part is 0 here, so the word is just the winding bit.
    uint(windingRule === 'EVENODD' ? 0 : 1)
    uint(loops.length)
    for (const loop of loops) for (const value of [loop.length, ...loop]) uint(value)
  }
  return new Uint8Array(view.buffer)
}

/**
 * Has to count exactly the words the encoder writes; the 1 per loop is its length word.
 */
function countWords({ vertices, segments, regions }: VectorNetwork): number {
  const loops = regions.flatMap((region) => region.loops)
  return (
    HEADER_WORDS +
    VERTEX_WORDS * vertices.length +
    SEGMENT_WORDS * segments.length +
    REGION_HEADER_WORDS * regions.length +
    loops.reduce((words, loop) => words + 1 + loop.length, 0)
  )
}
