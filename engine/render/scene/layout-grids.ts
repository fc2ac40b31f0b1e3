/*
 * Draws a node's layout grids as translucent bars in the node's own coordinates, where 0 is its
 * left or top edge. Every record is parsed leniently first, so one bad number falls back to a
 * default instead of losing the whole grid. The record is then resolved to columns, rows or both,
 * and both the line and the section branch end in one helper that turns a count, a start and a
 * step into spans.
 */
import type { Canvas } from 'canvaskit-wasm'
import * as v from 'valibot'
import { readLiveRawField } from '../../document/records/raw-fields'
import type { SceneNode } from '../../document/records/scene-node'
import { selectionColor } from '../../document/records/state/overlay-style'
import type { PaintResources } from '../paint/paint-context'
import { setPaintColor } from '../paint/paints'

const DEFAULT_COLOR = { ...selectionColor, a: 0.1 }
/** This limit keeps an imported grid with a huge count from hanging a frame. */
const MAX_BARS = 10_000

/**
 * The fallback wraps the optional, so a count of the wrong type reads as absent and lets the next
 * source of the count apply.
 */
const optionalNumber = v.fallback(v.optional(v.number()), undefined)
const ColorSchema = v.object({ r: v.number(), g: v.number(), b: v.number(), a: v.number() })
const GridSchema = v.object({
  visible: v.optional(v.unknown()),
  pattern: v.optional(v.unknown()),
  axis: v.optional(v.unknown()),
  alignment: v.optional(v.unknown()),
  type: v.optional(v.unknown()),
  count: optionalNumber,
  numSections: optionalNumber,
  sectionSize: v.fallback(v.number(), 0),
  offset: v.fallback(v.number(), 0),
  gutterSize: v.fallback(v.number(), 0),
  color: v.fallback(ColorSchema, DEFAULT_COLOR),
})
type Grid = v.InferOutput<typeof GridSchema>

/** Start and end of a bar along one axis. */
type Span = [number, number]

export function drawLayoutGrids(
  { paints: { auxFill } }: PaintResources,
  canvas: Canvas,
  node: SceneNode,
): void {
  const grids =
    node.layoutGrids.length > 0 ? node.layoutGrids : readLiveRawField(node, 'layoutGrids')
  if (!Array.isArray(grids)) return
  for (const raw of grids) {
    const parsed = v.safeParse(GridSchema, raw)
    if (!parsed.success || parsed.output.visible === false) continue
    const grid = parsed.output
    setPaintColor(auxFill, grid.color, grid.color.a)
    const { columns, rows } = gridBars(grid, node)
    for (const [left, right] of columns) canvas.drawRect4f(left, 0, right, node.height, auxFill)
    for (const [top, bottom] of rows) canvas.drawRect4f(0, top, node.width, bottom, auxFill)
  }
}

function gridBars(grid: Grid, { width, height }: SceneNode): { columns: Span[]; rows: Span[] } {
  const count = grid.count ?? grid.numSections ?? 1
  if (!Number.isFinite(count) || count <= 0) return { columns: [], rows: [] }
  if (grid.pattern === 'GRID')
    return { columns: gridLines(grid, width), rows: gridLines(grid, height) }
  const isRows = grid.pattern === 'ROWS' || (grid.pattern !== 'COLUMNS' && grid.axis === 'Y')
  return isRows
    ? { columns: [], rows: sections(grid, count, height) }
    : { columns: sections(grid, count, width), rows: [] }
}

function gridLines({ offset, sectionSize }: Grid, length: number): Span[] {
  return sectionSize > 0 ? spans((length - offset) / sectionSize, offset, sectionSize, 1) : []
}

function sections(grid: Grid, count: number, length: number): Span[] {
  const { offset, gutterSize } = grid
  const alignment = grid.alignment ?? grid.type
  const gutters = (count - 1) * gutterSize
  // STRETCH derives the size: length 80, offset 10, gutter 20 and count 2 give (80 - 20 - 20) / 2
  // = 20, so the bars are 10–30 and 50–70. Other alignments keep the stored size.
  const size = alignment === 'STRETCH' ? (length - 2 * offset - gutters) / count : grid.sectionSize
  if (size <= 0) return []
  const spare = length - count * size - gutters
  let start = offset
  if (alignment === 'CENTER') start = spare / 2 + offset
  else if (alignment === 'MAX') start = spare - offset
  return spans(count, start, size + gutterSize, size)
}

function spans(count: number, start: number, step: number, size: number): Span[] {
  // Rounding up keeps the last partial cell: length 80 with cells of 30 gives 2.67, hence lines at
  // 0, 30 and 60. An offset beyond the length makes the count negative, which `Array.from` treats
  // as length 0.
  return Array.from({ length: Math.min(Math.ceil(count), MAX_BARS) }, (_, index) => [
    start + index * step,
    start + index * step + size,
  ])
}
