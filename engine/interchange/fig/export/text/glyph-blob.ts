/*
 * Converts a glyph outline to the binary path format, scaling and flipping each point on the way
 * and raising quadratic curves to cubic ones.
 */
import type { OutlineCommand } from '../../../../fonts/parsed-face'
import { PathBlobWriter } from '../../../../render/paths/commands-blob'

/** With the font size as scale, the outline is in em units. The format's y axis points up. */
export function pathCommandsToBlob(commands: readonly OutlineCommand[], scale = 1): Uint8Array {
  const writer = new PathBlobWriter()
  const map = (x: number, y: number) => [x / scale, -y / scale] as const
  let current = { x: 0, y: 0 }
  for (const command of commands) {
    if (command.type === 'Z') {
      writer.close()
      continue
    }
    const end = map(command.x, command.y)
    if (command.type === 'M') writer.moveTo(...end)
    else if (command.type === 'L') writer.lineTo(...end)
    else if (command.type === 'C') {
      writer.cubicTo(...map(command.x1, command.y1), ...map(command.x2, command.y2), ...end)
    } else if (command.type === 'Q') {
      // A quadratic curve equals the cubic whose control points lie two thirds of the way from
      // each end to its control point. From (0, 0) by (30, 60) to (60, 0) they are (20, 40) and
      // (40, 40).
      const towardControl = ({ x, y }: typeof current) =>
        map(x + (2 / 3) * (command.x1 - x), y + (2 / 3) * (command.y1 - y))
      writer.cubicTo(...towardControl(current), ...towardControl(command), ...end)
    }
    // The point is kept unscaled because `map` is applied after the interpolation.
    current = command
  }
  return writer.toBlob()
}
