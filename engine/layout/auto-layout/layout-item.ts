import { AlignSelf, Direction, type StylePropertyValues } from 'taffy-layout/wasm'
import type { LayoutAlignSelf } from '../../document/records/layout-fields'
import type { Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { mainDimension, paddingOf, type ResolvedDirection } from './flow'
import type { LengthSources } from './length-source'

export type ItemStyle = StylePropertyValues

/** `knownWidth` is the width that the text gets, `offeredWidth` the most that it may take. */
export type MeasureText = (knownWidth?: number, offeredWidth?: number) => Size

/** One node as the layout library sees it. */
export interface LayoutItem {
  style: ItemStyle
  /** One item for each child that takes space; absent when the pass skips the node's content. */
  children?: LayoutItem[]
  measure?: MeasureText
}

const ALIGN_SELF: Record<Exclude<LayoutAlignSelf, 'AUTO'>, AlignSelf> = {
  MIN: AlignSelf.FlexStart,
  CENTER: AlignSelf.Center,
  MAX: AlignSelf.FlexEnd,
  STRETCH: AlignSelf.Stretch,
  BASELINE: AlignSelf.Baseline,
}

const SIZE_LIMITS = ['minWidth', 'maxWidth', 'minHeight', 'maxHeight'] as const

export function setAlignSelf(style: ItemStyle, { layoutAlignSelf }: SceneNode): void {
  if (layoutAlignSelf !== 'AUTO') style.alignSelf = ALIGN_SELF[layoutAlignSelf]
}

export function setSizeLimits(style: ItemStyle, node: SceneNode): void {
  for (const limit of SIZE_LIMITS) {
    const value = node[limit]
    if (value !== null) style[limit] = value
  }
}

/**
 * Takes a share of the parent's main length, whatever the item's own content. Where the parent only
 * hugs its content, the item keeps its length.
 */
export function setFill(
  style: ItemStyle,
  node: SceneNode,
  parent: SceneNode,
  parentSources: LengthSources,
): void {
  const main = mainDimension(parent)
  style.flexGrow = node.layoutGrow || 1
  style.flexShrink = 1
  if (parentSources[main] === 'KEPT_CONTENT') style[main] = node[main]
  else style.flexBasis = 0
}

export function setContainerBasics(
  style: ItemStyle,
  frame: SceneNode,
  direction: ResolvedDirection,
): void {
  style.direction = direction === 'RTL' ? Direction.Rtl : Direction.Ltr
  const { top, right, bottom, left } = paddingOf(frame)
  style.paddingTop = top
  style.paddingRight = right
  style.paddingBottom = bottom
  style.paddingLeft = left
  // The library would stretch a frame to less than its padding.
  style.minWidth ??= left + right
  style.minHeight ??= top + bottom
}
