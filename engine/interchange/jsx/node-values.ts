import { colorToHex } from '../../document/color/css-color'
import { isFlex } from '../../document/graph/flow-children'
import type { GridTrack, LayoutMode } from '../../document/records/layout-fields'
import type { FillPaint, NodeEffect, NodeStroke } from '../../document/records/paint'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { defaultFontFamily } from '../../document/records/text-style'
import { cornerRadii } from '../../render/paths/corners'

export interface LayoutFlags {
  /** Whether the layout is flex or grid. */
  isAutoLayout: boolean
  isGrid: boolean
  isFlex: boolean
  parentIsAutoLayout: boolean
  parentIsGrid: boolean
  parentMode: LayoutMode
}

export function layoutFlags(node: SceneNode, graph: NodeLookup): LayoutFlags {
  const parent = node.parentId ? graph.getNode(node.parentId) : undefined
  const parentMode = parent?.layoutMode ?? 'NONE'
  return {
    isAutoLayout: node.layoutMode !== 'NONE',
    isGrid: node.layoutMode === 'GRID',
    isFlex: isFlex(node),
    parentIsAutoLayout: parentMode !== 'NONE',
    parentIsGrid: parentMode === 'GRID',
    parentMode,
  }
}

/** The name, unless it is empty or only repeats the type. */
export function customName(node: SceneNode): string | undefined {
  return node.name && node.name !== node.type ? node.name : undefined
}

export function customFontFamily({ fontFamily }: SceneNode): string | undefined {
  return fontFamily && fontFamily !== defaultFontFamily ? fontFamily : undefined
}

/** A flex container's main axis, then its cross axis. */
export function flexAxes(node: SceneNode) {
  const isRow = node.layoutMode === 'HORIZONTAL'
  return [
    { dimension: isRow ? 'width' : 'height', sizing: node.primaryAxisSizing },
    { dimension: isRow ? 'height' : 'width', sizing: node.counterAxisSizing },
  ] as const
}

/** The paddings as CSS abbreviates them: one, two or four values, and none when all are 0. */
export function paddingValues(node: SceneNode): number[] {
  const { paddingTop: top, paddingRight: right, paddingBottom: bottom, paddingLeft: left } = node
  if (top !== bottom || left !== right) return [top, right, bottom, left]
  if (top !== left) return [top, left]
  return top === 0 ? [] : [top]
}

/** One radius, or four clockwise from the top left; none unless `cornerRadius` is positive. */
export function radiusValues(node: SceneNode): readonly number[] {
  if (node.cornerRadius <= 0) return []
  return node.independentCorners ? cornerRadii(node) : [node.cornerRadius]
}

export function gridTrackListText(tracks: readonly GridTrack[]): string {
  return tracks.map(gridTrackText).join(' ')
}

function gridTrackText({ sizing, value }: GridTrack): string {
  if (sizing === 'FR') return `${value}fr`
  return sizing === 'FIXED' ? `${value}px` : 'auto'
}

/** The hex color of the only visible solid fill. */
export function singleSolidFillColor(fills: readonly FillPaint[]): string | undefined {
  const [fill, another] = fills.filter(({ visible, type }) => visible && type === 'SOLID')
  return fill && !another ? colorToHex(fill.color, fill.opacity) : undefined
}

export function singleVisibleStroke(strokes: readonly NodeStroke[]) {
  const [stroke, another] = strokes.filter(({ visible }) => visible)
  if (!stroke || another) return undefined
  return {
    color: colorToHex(stroke.color, stroke.opacity),
    weight: stroke.weight,
    dash: stroke.dashPattern?.length ? stroke.dashPattern : undefined,
  }
}

export function isShadow({ type }: NodeEffect): boolean {
  return type === 'DROP_SHADOW' || type === 'INNER_SHADOW'
}
