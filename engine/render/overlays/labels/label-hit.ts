import type { Font } from 'canvaskit-wasm'
import { rectContains } from '../../../document/geometry/bounds'
import { rotatePoint, toRadians } from '../../../document/geometry/rotation'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { BoundsRect, PagePoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import type { LabelEntry } from './label-cache'

/** A page point to test against one kind of label. */
export interface LabelQuery {
  graph: SceneGraph
  point: PagePoint
  zoom: number
  /** Without its font a label is not drawn, and so never hit. */
  font: Font | null
}

/** `box` is in screen pixels, relative to the anchor and rotated about it. */
export function isInLabelBox(
  { point, zoom }: LabelQuery,
  anchor: PagePoint,
  degrees: number,
  box: BoundsRect,
): boolean {
  const dx = (point.x - anchor.x) * zoom
  const dy = (point.y - anchor.y) * zoom
  return rectContains(box, rotatePoint(dx, dy, 0, 0, -toRadians(degrees)))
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
