/*
 * Turns a flex frame and the children in its flow into a tree of layout items, the input of the
 * layout library. Control starts at the frame of the pass and recurses: each container writes its
 * own style, then builds an item per child, which is a leaf, a grid, a nested flex container or a
 * childless box of fixed size. Direction and length sources are handed down on the way, because a
 * child's style depends on how its parent gets its lengths. Nodes are only read here.
 */
import {
  AlignContent,
  AlignItems,
  AlignSelf,
  FlexDirection,
  FlexWrap,
  JustifyContent,
} from 'taffy-layout/wasm'
import { flowChildren } from '../../document/graph/flow-children'
import type { CounterAxisAlign, PrimaryAxisAlign } from '../../document/records/layout-fields'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import {
  crossDimension,
  DIMENSIONS,
  mainDimension,
  mainGap,
  type ResolvedDirection,
  sizingAlong,
} from './flow'
import { gridInFlexItem } from './grid-items'
import {
  derivedLength,
  fillsMainLength,
  keepsDerivedCrossLength,
  keepsDerivedHugSize,
} from './imported-geometry'
import {
  type ItemStyle,
  type LayoutItem,
  setAlignSelf,
  setContainerBasics,
  setFill,
  setSizeLimits,
} from './layout-item'
import { leafItem } from './leaf-items'
import {
  hasParentsLength,
  type LengthSources,
  nestedLengthSources,
  rootLengthSources,
} from './length-source'

/**
 * FlexStart and FlexEnd follow the style's direction, so MIN in a right-to-left row means the
 * right edge.
 */
const JUSTIFY_CONTENT: Record<PrimaryAxisAlign, JustifyContent> = {
  MIN: JustifyContent.FlexStart,
  CENTER: JustifyContent.Center,
  MAX: JustifyContent.FlexEnd,
  SPACE_BETWEEN: JustifyContent.SpaceBetween,
}

const ALIGN_ITEMS: Record<CounterAxisAlign, AlignItems> = {
  MIN: AlignItems.FlexStart,
  CENTER: AlignItems.Center,
  MAX: AlignItems.FlexEnd,
  STRETCH: AlignItems.Stretch,
  BASELINE: AlignItems.Baseline,
}

/** The item of the flex frame that a pass starts at. */
export function flexRootItem(
  graph: NodeLookup,
  frame: SceneNode,
  direction: ResolvedDirection,
): LayoutItem {
  const style: ItemStyle = {}
  const sources = rootLengthSources(graph, frame)
  // A dimension that passes neither test stays unset, and the library then sizes it from the
  // content.
  for (const dimension of DIMENSIONS) {
    if (sources[dimension] === 'OWN' || hasParentsLength(graph, frame, dimension))
      style[dimension] = frame[dimension]
  }
  return flexContainer(graph, frame, direction, style, sources)
}

function flexContainer(
  graph: NodeLookup,
  frame: SceneNode,
  direction: ResolvedDirection,
  style: ItemStyle,
  sources: LengthSources,
): LayoutItem {
  const isRow = frame.layoutMode === 'HORIZONTAL'
  const wraps = frame.layoutWrap === 'WRAP'
  style.flexDirection = isRow ? FlexDirection.Row : FlexDirection.Column
  style.flexWrap = wraps ? FlexWrap.Wrap : FlexWrap.NoWrap
  style.justifyContent = JUSTIFY_CONTENT[frame.primaryAxisAlign]
  style.alignItems = ALIGN_ITEMS[frame.counterAxisAlign]
  style.alignContent = wraps ? alignLines(frame) : AlignContent.FlexStart
  // A column gap separates the items of a row but the wrapped lines of a column, so the two
  // spacings trade places with the axis.
  style.columnGap = isRow ? mainGap(frame) : frame.counterAxisSpacing
  style.rowGap = isRow ? frame.counterAxisSpacing : mainGap(frame)
  // `clipsContent` is not passed on: with minimum sizes of 0, all that `overflow: hidden` would do
  // is collapse a filling frame in a hugging parent.
  setContainerBasics(style, frame, direction)
  setSizeLimits(style, frame)
  return { style, children: childItems(graph, frame, direction, sources) }
}

/** Never returns the CSS default, which would stretch wrapped lines over a fixed cross length. */
function alignLines({ counterAxisAlign, counterAxisAlignContent }: SceneNode): AlignContent {
  if (counterAxisAlignContent === 'SPACE_BETWEEN') return AlignContent.SpaceBetween
  if (counterAxisAlign === 'CENTER') return AlignContent.Center
  // STRETCH and BASELINE don't place the lines as a group, so they pack at the start like MIN.
  return counterAxisAlign === 'MAX' ? AlignContent.FlexEnd : AlignContent.FlexStart
}

function childItems(
  graph: NodeLookup,
  frame: SceneNode,
  inherited: ResolvedDirection,
  sources: LengthSources,
): LayoutItem[] {
  const children = flowChildren(graph, frame)
  const main = mainDimension(frame)
  // An import's derived lengths are kept until an edit makes them too long or short for the frame.
  const keepsDerivedLengths = fillsMainLength(
    frame,
    children.map((child) => derivedLength(child, main)),
  )
  // Looser than the check above: children that don't grow count with their current length, so a
  // missing derived length on one of them doesn't matter.
  const derivedGrowFits = fillsMainLength(
    frame,
    children.map((child) => (child.layoutGrow > 0 ? derivedLength(child, main) : child[main])),
  )
  // Grids branch off before the nested length sources are worked out, as those serve only flex
  // children. A child that keeps its derived hug size gets an item without children, so this pass
  // doesn't descend into it.
  return children.map((child) => {
    if (child.layoutMode === 'NONE') return leafItem(child, frame, sources, derivedGrowFits)
    const direction = child.layoutDirection === 'AUTO' ? inherited : child.layoutDirection
    if (child.layoutMode === 'GRID') return gridInFlexItem(graph, child, frame, direction, sources)
    const childSources = nestedLengthSources(graph, child, frame, sources)
    const style = styleInFlexParent(child, frame, sources, childSources, keepsDerivedLengths)
    return keepsDerivedHugSize(child)
      ? derivedHugItem(child, style)
      : flexContainer(graph, child, direction, style, childSources)
  })
}

/**
 * Along the parent's main axis the first match wins: pinned derived length, then fill, then the
 * frame's own length. If none applies, the length stays unset and the content decides. Sizing is
 * looked up by dimension, since a column inside a row has its width on its own counter axis.
 */
function styleInFlexParent(
  frame: SceneNode,
  parent: SceneNode,
  parentSources: LengthSources,
  sources: LengthSources,
  keepsDerivedLengths: boolean,
): ItemStyle {
  const style: ItemStyle = {}
  const main = mainDimension(parent)
  // Pinning beats growth. In a frame 100 wide with padding 10 on both sides and a gap of 10, two
  // children with derived widths of 35 add up to 100 and keep them. Once the frame is 120 wide the
  // sum no longer fits, and growing children share the space again.
  const pinnedLength = keepsDerivedLengths ? derivedLength(frame, main) : undefined
  if (pinnedLength !== undefined) style[main] = pinnedLength
  else if (frame.layoutGrow > 0 || sizingAlong(frame, main) === 'FILL')
    setFill(style, frame, parent, parentSources)
  else if (sources[main] === 'OWN') style[main] = frame[main]

  const cross = crossDimension(parent)
  // The library stretches only an item without a cross length, so a stretched child of such a
  // parent must not get its own.
  const followsParent = frame.layoutAlignSelf === 'STRETCH' && keepsDerivedCrossLength(parent)
  if (sizingAlong(frame, cross) === 'FILL') style.alignSelf = AlignSelf.Stretch
  else if (sources[cross] === 'OWN' && !followsParent) style[cross] = frame[cross]
  // Comes last, so that an explicit layoutAlignSelf replaces the Stretch set for FILL. AUTO leaves
  // it in place.
  setAlignSelf(style, frame)
  return style
}

/**
 * The item has no children to hug, so each hugging dimension needs an explicit length or it would
 * collapse. If only the width has a derived value, a hugging height falls back to the frame's
 * current one.
 */
function derivedHugItem(frame: SceneNode, style: ItemStyle): LayoutItem {
  for (const dimension of DIMENSIONS) {
    if (sizingAlong(frame, dimension) === 'HUG')
      style[dimension] = derivedLength(frame, dimension) ?? frame[dimension]
  }
  setSizeLimits(style, frame)
  return { style }
}
