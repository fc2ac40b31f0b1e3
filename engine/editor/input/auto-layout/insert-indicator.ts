import { rectContains } from '../../../document/geometry/bounds'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { PagePoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { resolveLayoutDirection } from '../../../layout/auto-layout/flow'
import type { Editor } from '../../create-editor'

// A child dragged up to this far outside its frame, in page units, is still being reordered.
const BAND_ALONG = 8
const BAND_ACROSS = 96

/** Where a child begins and ends in reading order, along the frame's main axis. */
interface FlowSpan {
  id: NodeId
  leading: number
  trailing: number
}

export function isInLayoutBand(graph: SceneGraph, frame: SceneNode, point: PagePoint): boolean {
  const { x, y } = graph.getBoxOrigin(frame.id)
  const [marginX, marginY] =
    frame.layoutMode === 'HORIZONTAL' ? [BAND_ALONG, BAND_ACROSS] : [BAND_ACROSS, BAND_ALONG]
  const band = {
    x: x - marginX,
    y: y - marginY,
    width: frame.width + 2 * marginX,
    height: frame.height + 2 * marginY,
  }
  return rectContains(band, point)
}

/** Shows where in the frame's flow the moved nodes would be inserted. */
export function updateLayoutInsertIndicator(
  editor: Editor,
  frame: SceneNode,
  point: PagePoint,
  movedIds: ReadonlySet<NodeId>,
): void {
  const { graph } = editor
  const isRow = frame.layoutMode === 'HORIZONTAL'
  const step = isRow && resolveLayoutDirection(graph, frame) === 'RTL' ? -1 : 1
  const origin = graph.getBoxOrigin(frame.id)
  const pointer = isRow ? point.x - origin.x : point.y - origin.y

  const children = graph.getChildren(frame.id).filter((child) => !movedIds.has(child.id))
  const flow = children
    .filter((child) => child.layoutPositioning !== 'ABSOLUTE')
    .map((child) => flowSpanOf(child, isRow, step))
  const slot = flow.findIndex(
    ({ leading, trailing }) => step * ((leading + trailing) / 2 - pointer) > 0,
  )
  const next = flow[slot]
  const previous = next ? flow[slot - 1] : flow.at(-1)
  const index = next ? children.findIndex((child) => child.id === next.id) : children.length

  const idAtIndex = frame.childIds[index]
  if (movedIds.size === 1 && idAtIndex !== undefined && movedIds.has(idAtIndex)) {
    // The node would stay where it is.
    editor.setLayoutInsertIndicator(null)
    return
  }
  const offset = lineOffset(frame, previous, next, step)
  editor.setLayoutInsertIndicator({
    parentId: frame.id,
    index,
    x: origin.x + (isRow ? offset : frame.paddingLeft),
    y: origin.y + (isRow ? frame.paddingTop : offset),
    length: isRow
      ? frame.height - frame.paddingTop - frame.paddingBottom
      : frame.width - frame.paddingLeft - frame.paddingRight,
    direction: isRow ? 'VERTICAL' : 'HORIZONTAL',
  })
}

function flowSpanOf(
  { id, x, y, width, height }: SceneNode,
  isRow: boolean,
  step: number,
): FlowSpan {
  const [start, end] = isRow ? [x, x + width] : [y, y + height]
  return step > 0 ? { id, leading: start, trailing: end } : { id, leading: end, trailing: start }
}

/** The line's place on the main axis, in the frame's coordinates. */
function lineOffset(
  frame: SceneNode,
  previous: FlowSpan | undefined,
  next: FlowSpan | undefined,
  step: number,
): number {
  const halfSpacing = (step * frame.itemSpacing) / 2
  if (previous && next) return (previous.trailing + next.leading) / 2
  if (previous) return previous.trailing + halfSpacing
  if (next) return next.leading - halfSpacing
  if (frame.layoutMode !== 'HORIZONTAL') return frame.paddingTop
  return step > 0 ? frame.paddingLeft : frame.width - frame.paddingRight
}
