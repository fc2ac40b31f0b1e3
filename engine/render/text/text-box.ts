import { Matrix3 } from '../../document/geometry/matrix3'
import { isUpright, nodeLocalMatrix } from '../../document/geometry/node-transform'
import type { BoundsRect, Point, Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { freeWidthShareOnLeft } from '../../document/text/text-alignment'
import { characterStyleAt } from '../../fonts/node-fonts'
import { verticalTextOffset } from './paragraph/build-paragraph'

/** A box of `size`, placed so that the node's glyphs stay where they are drawn now. */
export function boxAroundText(node: SceneNode, size: Size, contentHeight: number): BoundsRect {
  const resized = { ...node, ...size }
  return placeBox(node, size, {
    x: (node.width - size.width) * freeWidthShareOnLeft(node),
    y: verticalTextOffset(node, contentHeight) - verticalTextOffset(resized, contentHeight),
  })
}

/**
 * The size that recognized text needs after an edit, or null if `measure` returns null.
 * `measure` lays out a text as its `textAutoResize` says.
 */
export function neededSize(
  node: SceneNode,
  measure: (node: SceneNode) => Size | null,
): Size | null {
  if (node.textAutoResize === 'WIDTH_AND_HEIGHT') return measure(node)
  const width = node.growthWhenEdited === 'DOWNWARD' ? widestCharacter(node, measure) : 0
  const content = measure({ ...node, width: Math.max(node.width, width) })
  return content && { width, height: content.height }
}

/** A character that is wider than its column would share a line with the one before it. */
function widestCharacter(node: SceneNode, measure: (node: SceneNode) => Size | null): number {
  const widths = [...node.text].map((text, index, characters) => {
    const style = characterStyleAt(node, characters.slice(0, index).join('').length)
    const character = { ...node, ...style, text, styleRuns: [], textAutoResize: 'WIDTH_AND_HEIGHT' }
    return measure(character as SceneNode)?.width ?? 0
  })
  return Math.max(0, ...widths)
}

/**
 * The box of recognized text, enlarged away from its aligned sides where it doesn't hold the
 * content. `heightBefore` is the content's height before the edit, which may have overflowed too.
 */
export function grownBox(node: SceneNode, content: Size, heightBefore = 0): BoundsRect {
  const width = Math.max(node.width, content.width)
  const height = Math.max(node.height, content.height)
  const growth = Math.max(0, content.height - Math.max(node.height, heightBefore))
  const shareAbove = { TOP: 0, CENTER: 0.5, BOTTOM: 1 }[node.textAlignVertical]
  return placeBox(
    node,
    { width, height },
    {
      x: (node.width - width) * freeWidthShareOnLeft(node),
      y: -growth * shareAbove,
    },
  )
}

/**
 * A box of the given size with its top-left corner at `corner`, in the node's current coordinates.
 * Rotation and flips apply about the center, so keeping `x` and `y` would not keep the corner.
 */
export function placeBox(node: SceneNode, { width, height }: Size, corner: Point): BoundsRect {
  if (isUpright(node)) return { x: node.x + corner.x, y: node.y + corner.y, width, height }
  const shift = Matrix3.mapPoint(nodeLocalMatrix({ ...node, x: 0, y: 0, width: 0, height: 0 }), {
    x: corner.x + (width - node.width) / 2,
    y: corner.y + (height - node.height) / 2,
  })
  return {
    x: node.x + (shift.x - (width - node.width) / 2),
    y: node.y + (shift.y - (height - node.height) / 2),
    width,
    height,
  }
}
