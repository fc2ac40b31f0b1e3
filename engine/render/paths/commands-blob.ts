import type { Path } from 'canvaskit-wasm'
import type { GraphicsLibrary } from '../library/graphics-library'
import { buildPath, type PathSink } from './path-sink'

export const Opcode = { close: 0, moveTo: 1, lineTo: 2, quadTo: 3, cubicTo: 4 } as const
const ARGUMENT_COUNTS = [0, 2, 2, 4, 6]
const FLOAT_BYTES = 4

export interface BlobCommand {
  opcode: number
  args: number[]
}

/** Writes a `commandsBlob`: per command an opcode byte and its little-endian 32-bit floats. */
export class PathBlobWriter implements PathSink {
  private readonly commands: BlobCommand[] = []

  moveTo(x: number, y: number): void {
    this.commands.push({ opcode: Opcode.moveTo, args: [x, y] })
  }

  lineTo(x: number, y: number): void {
    this.commands.push({ opcode: Opcode.lineTo, args: [x, y] })
  }

  cubicTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.commands.push({ opcode: Opcode.cubicTo, args: [x1, y1, x2, y2, x, y] })
  }

  close(): void {
    this.commands.push({ opcode: Opcode.close, args: [] })
  }

  toBlob(): Uint8Array {
    const size = this.commands.reduce((sum, { args }) => sum + 1 + args.length * FLOAT_BYTES, 0)
    const view = new DataView(new ArrayBuffer(size))
    let offset = 0
    for (const { opcode, args } of this.commands) {
      view.setUint8(offset++, opcode)
      for (const value of args) {
        view.setFloat32(offset, value, true)
        offset += FLOAT_BYTES
      }
    }
    return new Uint8Array(view.buffer)
  }
}

/** The blob's commands up to the first unknown opcode or truncated command. */
export function* readBlobCommands(blob: Uint8Array): Generator<BlobCommand> {
  const view = new DataView(blob.buffer, blob.byteOffset, blob.byteLength)
  let offset = 0
  while (offset < blob.length) {
    const opcode = view.getUint8(offset++)
    const count = ARGUMENT_COUNTS[opcode]
    if (count === undefined || offset + count * FLOAT_BYTES > blob.length) return
    const args: number[] = []
    for (; args.length < count; offset += FLOAT_BYTES) args.push(view.getFloat32(offset, true))
    yield { opcode, args }
  }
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
        if (opcode === Opcode.moveTo) builder.moveTo(x1, y1)
        else if (opcode === Opcode.lineTo) builder.lineTo(x1, y1)
        else if (opcode === Opcode.quadTo) builder.quadTo(x1, y1, x2, y2)
        else if (opcode === Opcode.cubicTo) builder.cubicTo(x1, y1, x2, y2, x3, y3)
        else builder.close()
      }
    },
    windingRule,
  )
}
