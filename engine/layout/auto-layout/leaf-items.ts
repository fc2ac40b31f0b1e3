import type { Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { wrapsInLayout } from '../../document/text/wraps-in-layout'
import { estimateTextSize } from '../estimate-text-size'
import { getTextMeasurer, type TextMeasurer } from '../text-measurer'
import { crossDimension, isStretched, mainDimension } from './flow'
import { derivedLength } from './imported-geometry'
import { type ItemStyle, type LayoutItem, setAlignSelf, setSizeLimits } from './layout-item'
import { hasGivenLength, type LengthSources } from './length-source'

/** A text that still has the node factory's size on both sides has never been measured. */
const FACTORY_LENGTH = 100

interface Leaf {
  node: SceneNode
  parent: SceneNode
  /** Whether the parent's main length has room for growing children. */
  sharesLength: boolean
  /** Whether the parent's width doesn't follow from its content, so that texts can wrap in it. */
  hasGivenWidth: boolean
  /** The derived main-axis length that a growing text keeps instead of growing. */
  pinnedLength: number | undefined
  style: ItemStyle
}

/**
 * The item of a flex frame's child that has no layout of its own. `derivedGrowFits` is true when
 * the derived lengths of the growing children fill the frame.
 */
export function leafItem(
  node: SceneNode,
  parent: SceneNode,
  parentSources: LengthSources,
  derivedGrowFits: boolean,
): LayoutItem {
  const main = mainDimension(parent)
  const isText = node.type === 'TEXT'
  const pinnedLength =
    isText && node.layoutGrow > 0 && derivedGrowFits ? derivedLength(node, main) : undefined
  const style: ItemStyle = pinnedLength === undefined ? {} : { [main]: pinnedLength }
  setAlignSelf(style, node)
  setSizeLimits(style, node)

  const leaf = {
    node,
    parent,
    sharesLength: parentSources[main] !== 'KEPT_CONTENT',
    hasGivenWidth: hasGivenLength(parent, parentSources, 'width'),
    pinnedLength,
    style,
  }
  const autoResizes = node.textAutoResize === 'HEIGHT' || node.textAutoResize === 'WIDTH_AND_HEIGHT'
  if (!isText || !autoResizes) return fixedLeaf(leaf)
  const measurer = getTextMeasurer()
  return measurer ? measuredText(leaf, measurer) : estimatedText(leaf)
}

function fixedLeaf({ node, parent, sharesLength, style }: Leaf): LayoutItem {
  const main = mainDimension(parent)
  const cross = crossDimension(parent)
  if (node.layoutGrow > 0) style.flexGrow = node.layoutGrow
  if (node.layoutGrow <= 0 || !sharesLength) style[main] = node[main]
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
  const { node, parent, style } = leaf
  if (node.layoutGrow > 0 && leaf.pinnedLength === undefined) setTextGrow(leaf)
  const sizeAt = memoizeByWidth((width) => measurer(node, width) ?? estimateTextSize(node, width))

  if (node.textAutoResize === 'WIDTH_AND_HEIGHT') {
    const derived = node.figmaDerivedLayout
    if (derived?.width !== undefined && derived.height !== undefined)
      return { style: { ...style, width: node.width, height: node.height } }
    return autoWidthText(leaf, sizeAt)
  }

  const baseWidth = baseWidthOf(leaf)
  const stretches = isStretchedInColumn(leaf)
  const grows = node.layoutGrow > 0 && parent.layoutMode === 'HORIZONTAL'
  if (!stretches && !(grows && leaf.sharesLength)) style.width = baseWidth
  const widthWithin = (offered = baseWidth) => {
    if (baseWidth === 0) return offered
    return stretches && leaf.hasGivenWidth ? offered : Math.min(offered, baseWidth)
  }
  return {
    style,
    measure(known, offered) {
      const width = known ?? widthWithin(offered)
      return { width, height: sizeAt(width).height }
    },
  }
}

/** A text on one line, or one that wraps where its row or column is too narrow for it. */
function autoWidthText(leaf: Leaf, sizeAt: (width?: number) => Size): LayoutItem {
  const { node, style } = leaf
  if (!wrapsInLayout(node)) {
    // A column may align the line in its whole width, but not cut it.
    if (isStretchedInColumn(leaf)) style.minWidth = Math.max(sizeAt().width, node.minWidth ?? 0)
    return { style, measure: () => sizeAt() }
  }
  return {
    style,
    measure(known, offered = Infinity) {
      const limit = leaf.hasGivenWidth ? offered : Infinity
      const width = known ?? Math.min(limit, node.maxWidth ?? Infinity)
      const line = sizeAt()
      if (line.width <= width) return line
      const lines = sizeAt(width)
      return { width: Math.max(width, lines.width), height: lines.height }
    },
  }
}

function setTextGrow({ node, parent, sharesLength, style }: Leaf): void {
  style.flexGrow = node.layoutGrow
  style.flexShrink = 1
  // An auto-height text measures as wide as the last pass left it, so each pass would widen it.
  if (node.textAutoResize === 'HEIGHT' && parent.layoutMode === 'HORIZONTAL' && sharesLength)
    style.flexBasis = 0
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
