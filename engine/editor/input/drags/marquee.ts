/*
 * Recomputes the selection on each move from the press point and the current pointer, so a node
 * drops out again when the marquee shrinks away from it.
 */
import { boundsOfPoints, boundsToRect } from '../../../document/geometry/bounds'
import { pageToLocal } from '../../../document/geometry/node-transform'
import type { Bounds, BoundsRect, PagePoint } from '../../../document/records/point'
import type { Editor } from '../../create-editor'
import type { PointerSample } from '../pointer-sample'

export interface MarqueeDrag {
  type: 'marquee'
  start: PagePoint
}

/** Selects the children of the entered container, or of the page, that the marquee overlaps. */
export function handleMarqueeMove(
  editor: Editor,
  { start }: MarqueeDrag,
  { page }: PointerSample,
): void {
  const { graph, state } = editor
  const scope = graph.getNode(state.enteredContainerId ?? state.currentPageId)
  if (!scope) return
  const corners = [start, page]
  // Children store their boxes in the coordinates of their container, so the corners are converted
  // to match.
  const area = boundsOfPoints(corners.map((corner) => pageToLocal(scope, graph, corner)))
  const covered = graph
    .getChildren(scope.id)
    .filter((node) => node.visible && !node.locked && overlaps(node, area))
  editor.select(covered.map((node) => node.id))
  // The overlay takes the unconverted page corners.
  editor.setMarquee(boundsToRect(boundsOfPoints(corners)))
}

/**
 * Touching is not enough: a box from 0 to 100 misses an area that starts at 100.
 */
function overlaps({ x, y, width, height }: BoundsRect, area: Bounds): boolean {
  return x + width > area.minX && x < area.maxX && y + height > area.minY && y < area.maxY
}
