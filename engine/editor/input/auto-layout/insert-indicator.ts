import { rectContains } from '../../../document/geometry/bounds'
import {
  absoluteTransform,
  localToPage,
  pageToLocal,
} from '../../../document/geometry/node-transform'
import { toDegrees } from '../../../document/geometry/rotation'
import { takesSpace } from '../../../document/graph/flow-children'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { LocalPoint, PagePoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { paddingOf, resolveLayoutDirection } from '../../../layout/auto-layout/flow'
import type { Editor } from '../../create-editor'

// A child dragged up to this far outside its frame, in page units, is still being reordered.
const BAND_ALONG = 8
const BAND_ACROSS = 96

/** Where a child begins and ends in reading order, along the frame's main axis. */
interface FlowSpan {
  id: NodeId
  leading: number
  trailing: number
  /** The child's extent across the main axis. */
  across: Span
}

interface Span {
  start: number
  end: number
}

function isRowLike(frame: SceneNode): boolean {
  // A grid is filled row by row.
  return frame.layoutMode !== 'VERTICAL'
}

export function isInLayoutBand(graph: SceneGraph, frame: SceneNode, point: PagePoint): boolean {
  const [marginX, marginY] = isRowLike(frame)
    ? [BAND_ALONG, BAND_ACROSS]
    : [BAND_ACROSS, BAND_ALONG]
  const band = {
    x: -marginX,
    y: -marginY,
    width: frame.width + 2 * marginX,
    height: frame.height + 2 * marginY,
  }
  return rectContains(band, pageToLocal(frame, graph, point))
}

/** Shows where in the frame's flow the moved nodes would be inserted. */
export function updateLayoutInsertIndicator(
  editor: Editor,
  frame: SceneNode,
  point: PagePoint,
  movedIds: ReadonlySet<NodeId>,
): void {
  const { graph } = editor
  const isRow = isRowLike(frame)
  const step = isRow && resolveLayoutDirection(graph, frame) === 'RTL' ? -1 : 1
  const children = graph.getChildren(frame.id).filter((child) => !movedIds.has(child.id))
  const lines = flowLines(frame, children.filter(takesSpace), step)
  const { line, previous, next, following } = slotAt(lines, pageToLocal(frame, graph, point), {
    isRow,
    step,
  })
  const index = following
    ? children.findIndex((child) => child.id === following.id)
    : children.length

  const idAtIndex = frame.childIds[index]
  if (movedIds.size === 1 && idAtIndex !== undefined && movedIds.has(idAtIndex)) {
    // The node would stay where it is.
    editor.setLayoutInsertIndicator(null)
    return
  }
  const offset = lineOffset(frame, previous, next, step)
  const { start, end } = lines.length > 1 ? extentAcross(line) : innerSpanAcross(frame, isRow)
  const [a, b, , c, d] = absoluteTransform(frame, graph)
  editor.setLayoutInsertIndicator({
    parentId: frame.id,
    index,
    ...localToPage(frame, graph, isRow ? { x: offset, y: start } : { x: start, y: offset }),
    length: end - start,
    direction: isRow ? 'VERTICAL' : 'HORIZONTAL',
    rotation: toDegrees(isRow ? Math.atan2(-b, d) : Math.atan2(c, a)),
  })
}

interface Slot {
  line: readonly FlowSpan[]
  /** The neighbors in the same line. */
  previous?: FlowSpan
  next?: FlowSpan
  /** The next child in the flow, which may be in the next line. */
  following?: FlowSpan
}

function slotAt(
  lines: readonly FlowSpan[][],
  { x, y }: LocalPoint,
  { isRow, step }: { isRow: boolean; step: number },
): Slot {
  const [along, across] = isRow ? [x, y] : [y, x]
  const lineIndex = nearestLine(lines, across)
  const line = lines[lineIndex] ?? []
  const slot = line.findIndex(
    ({ leading, trailing }) => step * ((leading + trailing) / 2 - along) > 0,
  )
  const next = line[slot]
  return {
    line,
    previous: next ? line[slot - 1] : line.at(-1),
    next,
    following: next ?? lines[lineIndex + 1]?.[0],
  }
}

/** The rows of a wrapping row or a grid, or the columns of a wrapping column. */
function flowLines(frame: SceneNode, children: readonly SceneNode[], step: number): FlowSpan[][] {
  const spans = children.map((child) => flowSpanOf(child, isRowLike(frame), step))
  if (frame.layoutMode !== 'GRID' && frame.layoutWrap !== 'WRAP') return [spans]
  const lines: FlowSpan[][] = []
  for (const span of spans) {
    const line = lines.at(-1)
    const last = line?.at(-1)
    const continuesLine =
      last && step * (span.leading - last.leading) > 0 && overlaps(span.across, last.across)
    if (line && continuesLine) line.push(span)
    else lines.push([span])
  }
  return lines
}

/** The columns of a right-to-left frame come in the reverse order, so every line is compared. */
function nearestLine(lines: readonly FlowSpan[][], position: number): number {
  const distances = lines.map((line) => {
    const { start, end } = extentAcross(line)
    return Math.max(start - position, position - end)
  })
  return distances.indexOf(Math.min(...distances))
}

function overlaps(a: Span, b: Span): boolean {
  return a.start < b.end && b.start < a.end
}

function extentAcross(line: readonly FlowSpan[]): Span {
  return {
    start: Math.min(...line.map(({ across }) => across.start)),
    end: Math.max(...line.map(({ across }) => across.end)),
  }
}

/** The frame's extent across its main axis, without its padding. */
function innerSpanAcross(frame: SceneNode, isRow: boolean): Span {
  const { top, right, bottom, left } = paddingOf(frame)
  return isRow
    ? { start: top, end: frame.height - bottom }
    : { start: left, end: frame.width - right }
}

function flowSpanOf(
  { id, x, y, width, height }: SceneNode,
  isRow: boolean,
  step: number,
): FlowSpan {
  const horizontal = { start: x, end: x + width }
  const vertical = { start: y, end: y + height }
  const [{ start, end }, across] = isRow ? [horizontal, vertical] : [vertical, horizontal]
  const [leading, trailing] = step > 0 ? [start, end] : [end, start]
  return { id, leading, trailing, across }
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
  const { top, right, left } = paddingOf(frame)
  if (!isRowLike(frame)) return top
  return step > 0 ? left : frame.width - right
}
