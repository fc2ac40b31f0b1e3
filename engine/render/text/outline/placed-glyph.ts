import type { Point } from '../../../document/records/point'
import type { OutlineCommand } from '../../../fonts/parsed-face'

/** A glyph outline whose origin, on the baseline, lies at (x, y) in the node's box. */
export interface PlacedGlyph extends Point {
  commands: readonly OutlineCommand[]
  /** The horizontal shear of a synthesized italic. */
  skew?: number
}
