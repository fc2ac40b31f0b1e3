/*
 * Builds the layout items of grids, both for a grid that starts a pass and for one inside a flex
 * frame. The two entry points differ in how the grid's own size enters the style; a shared step
 * then adds tracks, gaps, padding and one item per child in the flow. Cell items carry no
 * children, so the pass sizes and places a cell without looking at its content.
 */
import { AlignSelf, Display, type TrackSizingFunction } from 'taffy-layout/wasm'
import { limitedSize } from '../../document/geometry/size-limits'
import { flowChildren } from '../../document/graph/flow-children'
import type { GridTrack } from '../../document/records/layout-fields'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { crossDimension, isStretched, type ResolvedDirection } from './flow'
import {
  type ItemStyle,
  type LayoutItem,
  setAlignSelf,
  setContainerBasics,
  setFill,
  setSizeLimits,
} from './layout-item'
import type { LengthSources } from './length-source'

export function hasRowTracks(grid: SceneNode): boolean {
  return grid.gridTemplateRows.length > 0
}

/** The item of the grid that a pass starts at. Its size limits apply only in its parent's pass. */
export function gridRootItem(
  graph: NodeLookup,
  grid: SceneNode,
  direction: ResolvedDirection,
): LayoutItem {
  const style: ItemStyle = { width: grid.width }
  // Without row tracks a height of 0 is left out, so that the rows can take their height from the
  // cells.
  if (hasRowTracks(grid) || grid.height > 0) style.height = grid.height
  return gridContainer(graph, grid, direction, style)
}

/** The item of a grid inside a flex frame. */
export function gridInFlexItem(
  graph: NodeLookup,
  grid: SceneNode,
  parent: SceneNode,
  direction: ResolvedDirection,
  parentSources: LengthSources,
): LayoutItem {
  const style: ItemStyle = {}
  // In a column parent, a grid that neither grows nor has row tracks gets no height here and takes
  // that of its rows.
  if (grid.layoutGrow > 0) setFill(style, grid, parent, parentSources)
  else if (parent.layoutMode === 'HORIZONTAL') style.width = grid.width
  else if (hasRowTracks(grid)) style.height = grid.height
  const cross = crossDimension(parent)
  // A set cross length would stop the library from stretching the grid.
  if (!isStretched(grid, parent)) style[cross] = grid[cross]
  setAlignSelf(style, grid)
  setSizeLimits(style, grid)
  return gridContainer(graph, grid, direction, style)
}

function gridContainer(
  graph: NodeLookup,
  grid: SceneNode,
  direction: ResolvedDirection,
  style: ItemStyle,
): LayoutItem {
  style.display = Display.Grid
  style.gridTemplateColumns = grid.gridTemplateColumns.map(trackSizing)
  style.gridTemplateRows = grid.gridTemplateRows.map(trackSizing)
  style.columnGap = grid.gridColumnGap
  style.rowGap = grid.gridRowGap
  setContainerBasics(style, grid, direction)
  return { style, children: flowChildren(graph, grid).map(gridCellItem) }
}

/**
 * A fixed track has equal bounds, so it neither grows nor shrinks. An FR track of value 2 becomes
 * auto to 2fr: it shares the free space but can still be held open by its content. For the
 * remaining sizing the value is ignored.
 */
function trackSizing({ sizing, value }: GridTrack): TrackSizingFunction {
  if (sizing === 'FIXED') return { min: value, max: value }
  return { min: 'auto', max: sizing === 'FR' ? `${value}fr` : 'auto' }
}

function gridCellItem(child: SceneNode): LayoutItem {
  const { gridPosition: position, layoutAlignSelf } = child
  // The library would size a track for the fixed length, even where that is below the minimum.
  const { width, height } = limitedSize(child, child)
  const style: ItemStyle = {}
  if (position) {
    style.gridColumn = { start: position.column, end: { span: position.columnSpan } }
    style.gridRow = { start: position.row, end: { span: position.rowSpan } }
  }
  const fillsCell = child.layoutGrow > 0 || layoutAlignSelf === 'STRETCH'
  // Width and height differ on purpose of the rule: a child with a layout of its own and AUTO
  // alignment fills the cell's width but keeps its height. Other children keep both unless they
  // grow or stretch.
  const fillsWidth = fillsCell || (child.layoutMode !== 'NONE' && layoutAlignSelf === 'AUTO')
  if (fillsWidth) style.justifySelf = AlignSelf.Stretch
  else style.width = width
  if (fillsCell) style.alignSelf = AlignSelf.Stretch
  else style.height = height
  // Stretched cells need the limits too, as the lengths limited above are used only where the cell
  // isn't filled.
  setSizeLimits(style, child)
  return { style }
}
