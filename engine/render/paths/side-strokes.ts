import type { StrokeAlign } from '../../document/records/paint'
import type { SceneNode, SceneNodeType } from '../../document/records/scene-node'

const RECTANGULAR_TYPES: ReadonlySet<SceneNodeType> = new Set([
  'FRAME',
  'RECTANGLE',
  'ROUNDED_RECTANGLE',
  'COMPONENT',
  'INSTANCE',
  'SECTION',
  'GROUP',
])

/** Where a stroke's center lies, in stroke weights inward from the edge. */
export const INSET_BY_ALIGN: Readonly<Record<StrokeAlign, number>> = {
  INSIDE: 0.5,
  CENTER: 0,
  OUTSIDE: -0.5,
}

export interface SideStrokeLine {
  weight: number
  x1: number
  y1: number
  x2: number
  y2: number
}

/** Whether each side of the node's box is stroked with a weight of its own. */
export function hasSideStrokes({ type, independentStrokeWeights }: SceneNode): boolean {
  return independentStrokeWeights && RECTANGULAR_TYPES.has(type)
}

/** One line per side that has a border weight; the corners are not joined. */
export function sideStrokeLines(node: SceneNode, align: StrokeAlign): SideStrokeLine[] {
  const {
    width,
    height,
    borderTopWeight: top,
    borderRightWeight: right,
    borderBottomWeight: bottom,
    borderLeftWeight: left,
  } = node
  const inset = INSET_BY_ALIGN[align]
  const lines = [
    { weight: top, x1: 0, y1: top * inset, x2: width, y2: top * inset },
    { weight: right, x1: width - right * inset, y1: 0, x2: width - right * inset, y2: height },
    { weight: bottom, x1: 0, y1: height - bottom * inset, x2: width, y2: height - bottom * inset },
    { weight: left, x1: left * inset, y1: 0, x2: left * inset, y2: height },
  ]
  return lines.filter(({ weight }) => weight > 0)
}
