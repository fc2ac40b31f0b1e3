import type { Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { estimateTextSize } from '../estimate-text-size'
import { getTextMeasurer, type TextMeasurer } from '../text-measurer'
import { crossDimension, isStretched, mainDimension } from './flow'
import { derivedLength } from './imported-geometry'
import { type ItemStyle, type LayoutItem, setAlignSelf, setSizeLimits } from './layout-item'

/** A text that still has the node factory's size on both sides has never been measured. */
const FACTORY_LENGTH = 100

interface Leaf {
  node: SceneNode
  parent: SceneNode
  /** The derived main-axis length that a growing text keeps instead of growing. */
  pinnedLength: number | undefined
  style: ItemStyle
}

/**
 * The item of a flex frame's child that has no layout of its own. `derivedGrowFits` is true when
 * the derived lengths of the growing children fill the frame.
 */
export function leafItem(node: SceneNode, parent: SceneNode, derivedGrowFits: boolean): LayoutItem {
  const main = mainDimension(parent)
  const isText = node.type === 'TEXT'
  const pinnedLength =
    isText && node.layoutGrow > 0 && derivedGrowFits ? derivedLength(node, main) : undefined
  const style: ItemStyle = pinnedLength === undefined ? {} : { [main]: pinnedLength }
  setAlignSelf(style, node)
  setSizeLimits(style, node)

  const leaf = { node, parent, pinnedLength, style }
  const autoResizes = node.textAutoResize === 'HEIGHT' || node.textAutoResize === 'WIDTH_AND_HEIGHT'
  if (!isText || !autoResizes) return fixedLeaf(leaf)
  const measurer = getTextMeasurer()
  return measurer ? measuredText(leaf, measurer) : estimatedText(leaf)
}

function fixedLeaf({ node, parent, style }: Leaf): LayoutItem {
  const main = mainDimension(parent)
  const cross = crossDimension(parent)
  if (node.layoutGrow > 0) style.flexGrow = node.layoutGrow
  else style[main] = node[main]
  if (!isStretched(node, parent)) style[cross] = node[cross]
  return { style }
}

function isStretchedInColumn({ node, parent }: Leaf): boolean {
  return parent.layoutMode === 'VERTICAL' && isStretched(node, parent)
}

/** The width at which a text of automatic height wraps, unless the layout gives it another. */
function baseWidthOf({ node, pinnedLength }: Leaf): number {
  return pinnedLength === undefined ? node.width : (derivedLength(node, 'width') ?? node.width)
}

function measuredText(leaf: Leaf, measurer: TextMeasurer): LayoutItem {
  const { node, style } = leaf
  if (node.layoutGrow > 0 && leaf.pinnedLength === undefined) setTextGrow(leaf)
  const sizeAt = memoizeByWidth((width) => measurer(node, width) ?? estimateTextSize(node, width))

  if (node.textAutoResize === 'WIDTH_AND_HEIGHT') {
    const derived = node.figmaDerivedLayout
    if (derived?.width !== undefined && derived.height !== undefined)
      return { style: { ...style, width: node.width, height: node.height } }
    return { style, measure: (known, offered) => sizeAt(known ?? offered) }
  }

  const baseWidth = baseWidthOf(leaf)
  const stretches = isStretchedInColumn(leaf)
  if (node.layoutGrow <= 0 && !stretches) style.width = baseWidth
  const widthWithin = (offered = baseWidth) =>
    stretches || baseWidth === 0 ? offered : Math.min(offered, baseWidth)
  return {
    style,
    measure(known, offered) {
      const width = known ?? widthWithin(offered)
      return { width, height: sizeAt(width).height }
    },
  }
}

function setTextGrow({ node, parent, style }: Leaf): void {
  style.flexGrow = node.layoutGrow
  style.flexShrink = 1
  // An auto-height text measures as wide as the last pass left it, so each pass would widen it.
  if (node.textAutoResize === 'HEIGHT' && parent.layoutMode === 'HORIZONTAL') style.flexBasis = 0
}

/** The library asks for one text many times in a pass, and shaping it is the costly part. */
function memoizeByWidth(measure: (width?: number) => Size): (width?: number) => Size {
  const sizes = new Map<number | undefined, Size>()
  return (width) => {
    const key = width && Math.round(width)
    const size = sizes.get(key) ?? measure(width)
    sizes.set(key, size)
    return size
  }
}

function estimatedText(leaf: Leaf): LayoutItem {
  const { node, style } = leaf
  const { width, height } = node
  const isSized = width > 0 && height > 0 && (width !== FACTORY_LENGTH || height !== FACTORY_LENGTH)
  if (node.textAutoResize === 'WIDTH_AND_HEIGHT')
    return { style: { ...style, ...(isSized ? { width, height } : estimateTextSize(node)) } }
  if (!isStretchedInColumn(leaf) && leaf.pinnedLength === undefined) style.width = width
  style.height = isSized ? height : estimateTextSize(node, baseWidthOf(leaf)).height
  return { style }
}
