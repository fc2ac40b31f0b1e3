import { copyPaints, type FillPaint } from './paint'
import type { WindingRule } from './vector-network'

/** A fill or stroke outline in the node's local units. */
export interface GeometryPath {
  windingRule: WindingRule
  /** Per command one `PathOpcode` byte, then its points as little-endian 32-bit float pairs. */
  commandsBlob: Uint8Array
  fills?: FillPaint[]
}

export const PathOpcode = { close: 0, moveTo: 1, lineTo: 2, quadTo: 3, cubicTo: 4 } as const

export const FLOAT_BYTES = 4
export const POINT_BYTES = 2 * FLOAT_BYTES
const POINTS_BY_OPCODE: readonly number[] = [0, 1, 1, 2, 3]

/**
 * Visits each command with the byte range of its points, up to the first unknown opcode. In a
 * truncated blob the last range ends past the blob.
 */
export function forEachPathCommand(
  blob: Uint8Array,
  visit: (opcode: number, start: number, end: number) => void,
): void {
  for (let offset = 0; offset < blob.length; ) {
    const opcode = blob[offset]!
    const pointCount = POINTS_BY_OPCODE[opcode]
    if (pointCount === undefined) return
    const start = offset + 1
    offset = start + pointCount * POINT_BYTES
    visit(opcode, start, offset)
  }
}

export function copyGeometryPaths(paths: readonly GeometryPath[]): GeometryPath[] {
  return paths.map(({ windingRule, commandsBlob, fills }) => ({
    windingRule,
    commandsBlob: new Uint8Array(commandsBlob),
    ...(fills && { fills: copyPaints(fills) }),
  }))
}

function scaleBlobInPlace(blob: Uint8Array, sx: number, sy: number): void {
  const view = new DataView(blob.buffer, blob.byteOffset, blob.byteLength)
  const scaleFloat = (at: number, factor: number) =>
    view.setFloat32(at, view.getFloat32(at, true) * factor, true)
  forEachPathCommand(blob, (_opcode, start, end) => {
    if (end > blob.length) return
    for (let at = start; at < end; at += POINT_BYTES) {
      scaleFloat(at, sx)
      scaleFloat(at + FLOAT_BYTES, sy)
    }
  })
}

export function scaleGeometryPaths(
  paths: readonly GeometryPath[],
  sx: number,
  sy: number,
): GeometryPath[] {
  const copies = copyGeometryPaths(paths)
  if (sx === 1 && sy === 1) return copies
  for (const copy of copies) scaleBlobInPlace(copy.commandsBlob, sx, sy)
  return copies
}
