/**
 * Describes the auto layout, grid and constraint settings of a scene node as plain data, with no
 * behavior of its own. `SceneNode` extends `LayoutFields`, so a node carries the whole set
 * whatever its `layoutMode`. No field is optional: a missing grid position or size limit is
 * written as `null`.
 */
export type LayoutMode = 'NONE' | 'HORIZONTAL' | 'VERTICAL' | 'GRID'
type LayoutDirection = 'AUTO' | 'LTR' | 'RTL'
export type LayoutSizing = 'FIXED' | 'HUG' | 'FILL'
export type PrimaryAxisAlign = 'MIN' | 'CENTER' | 'MAX' | 'SPACE_BETWEEN'
export type CounterAxisAlign = 'MIN' | 'CENTER' | 'MAX' | 'STRETCH' | 'BASELINE'
export type LayoutAlignSelf = 'AUTO' | CounterAxisAlign
export type Constraint = 'MIN' | 'CENTER' | 'MAX' | 'STRETCH' | 'SCALE'

export interface GridTrack {
  sizing: 'FR' | 'FIXED' | 'AUTO'
  value: number
}

interface GridPosition {
  column: number
  columnSpan: number
  row: number
  rowSpan: number
}

/** The node fields that auto layout and constraints read. */
export interface LayoutFields {
  layoutMode: LayoutMode
  layoutDirection: LayoutDirection
  layoutWrap: 'NO_WRAP' | 'WRAP'
  primaryAxisAlign: PrimaryAxisAlign
  counterAxisAlign: CounterAxisAlign
  primaryAxisSizing: LayoutSizing
  counterAxisSizing: LayoutSizing
  itemSpacing: number
  counterAxisSpacing: number
  paddingTop: number
  paddingRight: number
  paddingBottom: number
  paddingLeft: number
  counterAxisAlignContent: 'AUTO' | 'SPACE_BETWEEN'
  itemReverseZIndex: boolean
  layoutPositioning: 'AUTO' | 'ABSOLUTE'
  layoutGrow: number
  layoutAlignSelf: LayoutAlignSelf
  gridTemplateColumns: GridTrack[]
  gridTemplateRows: GridTrack[]
  gridColumnGap: number
  gridRowGap: number
  gridPosition: GridPosition | null
  horizontalConstraint: Constraint
  verticalConstraint: Constraint
  /**
   * Each limit can be null on its own. In the raw fields of an import they are paired: an edit of
   * `minWidth` or `minHeight` makes `minSize` stale, and the max pair does the same to `maxSize`.
   */
  minWidth: number | null
  maxWidth: number | null
  minHeight: number | null
  maxHeight: number | null
}
