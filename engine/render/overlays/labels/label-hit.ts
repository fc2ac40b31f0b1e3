import type { Font } from 'canvaskit-wasm'
import { rotatePoint, toRadians } from '../../../document/geometry/rotation'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { PagePoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import type { TextResources } from '../../text/text-resources'
import type { LabelEntry } from './label-cache'

/** A page point to test against one kind of label. */
export interface LabelQuery {
  graph: SceneGraph
  point: PagePoint
  zoom: number
  text: TextResources
  /** Without its font a label is not drawn, and so never hit. */
  font: Font | null
}

/** A label's box in screen pixels. It extends right from the anchor and rotates about it. */
interface LabelBox {
  y: number
  height: number
  /** Measures lazily, only for a point at the label's height: a hover tests every label. */
  measureWidth(): number
}

export function isInLabelBox(
  { point, zoom }: LabelQuery,
  anchor: PagePoint,
  degrees: number,
  box: LabelBox,
): boolean {
  const dx = (point.x - anchor.x) * zoom
  const dy = (point.y - anchor.y) * zoom
  const { x, y } = rotatePoint(dx, dy, 0, 0, -toRadians(degrees))
  return y >= box.y && y <= box.y + box.height && x >= 0 && x <= box.measureWidth()
}

/** The last visible node of the entries that is hit. */
export function findTopmost<Entry extends LabelEntry>(
  graph: SceneGraph,
  entries: readonly Entry[],
  isHit: (node: SceneNode, entry: Entry) => boolean,
): SceneNode | null {
  for (const entry of entries.toReversed()) {
    const node = graph.getNode(entry.nodeId)
    if (node?.visible && isHit(node, entry)) return node
  }
  return null
}
