/*
 * Converts between drawing commands and a compact binary form of them. The writer acts as a path
 * sink that queues commands in memory, and bytes are produced when `toBlob` is called. In the
 * other direction `readBlobCommands` decodes the bytes into the same opcode and argument records,
 * and `commandsBlobToPath` replays those into a path builder. Reading also accepts quadratic
 * curves, which the writer has no method for.
 */
import type { Path } from 'canvaskit-wasm'
import { FLOAT_BYTES, forEachPathCommand, PathOpcode } from '../../document/records/geometry-path'
import type { GraphicsLibrary } from '../library/graphics-library'
import { buildPath, type PathSink } from './path-sink'

interface BlobCommand {
  opcode: number
  args: number[]
}

/** Writes a `commandsBlob`: per command an opcode byte and its little-endian 32-bit floats. */
export class PathBlobWriter implements PathSink {
  private readonly commands: BlobCommand[] = []

  moveTo(x: number, y: number): void {
    this.commands.push({ opcode: PathOpcode.moveTo, args: [x, y] })
  }

  lineTo(x: number, y: number): void {
    this.commands.push({ opcode: PathOpcode.lineTo, args: [x, y] })
  }

  cubicTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.commands.push({ opcode: PathOpcode.cubicTo, args: [x1, y1, x2, y2, x, y] })
  }

  close(): void {
    this.commands.push({ opcode: PathOpcode.close, args: [] })
  }

  toBlob(): Uint8Array {
    // The buffer cannot grow later, so its size is added up first: a move, a line and a close need
    // 9 + 9 + 1 = 19 bytes.
    const size = this.commands.reduce((sum, { args }) => sum + 1 + args.length * FLOAT_BYTES, 0)
    const view = new DataView(new ArrayBuffer(size))
    let offset = 0
    for (const { opcode, args } of this.commands) {
      view.setUint8(offset++, opcode)
      for (const value of args) {
        // The opcode bytes leave the floats unaligned; a `DataView` can write there, while a
        // `Float32Array` would reject the offset.
        view.setFloat32(offset, value, true)
        offset += FLOAT_BYTES
      }
    }
    return new Uint8Array(view.buffer)
  }
}

/** The blob's commands up to the first unknown opcode or truncated command. */
export function readBlobCommands(blob: Uint8Array): BlobCommand[] {
  // The blob may be a slice of a larger buffer, so its own offset and length must be passed on.
  const view = new DataView(blob.buffer, blob.byteOffset, blob.byteLength)
  const commands: BlobCommand[] = []
  forEachPathCommand(blob, (opcode, start, end) => {
    // Without this check `getFloat32` would throw on a command whose arguments run past the end.
    if (end > blob.length) return
    const args: number[] = []
    for (let at = start; at < end; at += FLOAT_BYTES) args.push(view.getFloat32(at, true))
    commands.push({ opcode, args })
  })
  return commands
}

/** The caller deletes the path. */
export function commandsBlobToPath(
  library: GraphicsLibrary,
  blob: Uint8Array,
  windingRule: string,
): Path {
  return buildPath(
    library,
    (builder) => {
      for (const { opcode, args } of readBlobCommands(blob)) {
        const [x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0] = args
        if (opcode === PathOpcode.moveTo) builder.moveTo(x1, y1)
        else if (opcode === PathOpcode.lineTo) builder.lineTo(x1, y1)
        else if (opcode === PathOpcode.quadTo) builder.quadTo(x1, y1, x2, y2)
        else if (opcode === PathOpcode.cubicTo) builder.cubicTo(x1, y1, x2, y2, x3, y3)
        else builder.close()
      }
    },
    windingRule,
  )
}
