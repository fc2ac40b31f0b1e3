/*
 * Derives corner radii and flat rectangle arrays from a node's size and corner fields. The rounded
 * rectangle helpers all end in `makeRRectWithOffset`, which takes the four edges from `makeRect`
 * and appends an x and y radius for each corner. The order from `cornerRadii` must stay as it is,
 * because the radii are appended in that order.
 */
import type { SceneNode } from '../../document/records/scene-node'

/** Top left, top right, bottom right, bottom left. */
type CornerRadii = [number, number, number, number]

export function cornerRadii(node: SceneNode): CornerRadii {
  const { cornerRadius } = node
  return node.independentCorners
    ? [node.topLeftRadius, node.topRightRadius, node.bottomRightRadius, node.bottomLeftRadius]
    : [cornerRadius, cornerRadius, cornerRadius, cornerRadius]
}

function hasPositiveRadius(node: SceneNode): boolean {
  return node.independentCorners ? Math.max(...cornerRadii(node)) > 0 : node.cornerRadius > 0
}

export function hasCorners(node: SceneNode): boolean {
  return node.cornerRadius > 0 || hasPositiveRadius(node)
}

export function hasSmoothCorners(node: SceneNode): boolean {
  return node.cornerSmoothing > 0 && hasPositiveRadius(node)
}

/** The node's box as left, top, right, bottom; grown by `spread` and moved by (dx, dy). */
export function makeRect(
  node: SceneNode,
  spread = 0,
  dx = 0,
  dy = 0,
): [number, number, number, number] {
  return [dx - spread, dy - spread, dx + node.width + spread, dy + node.height + spread]
}

export function makeRRect(node: SceneNode): number[] {
  return makeRRectWithSpread(node, 0)
}

export function makeRRectWithSpread(node: SceneNode, spread: number): number[] {
  // An inset is a negative spread, so the sign flips here and flips back for `makeRect`.
  return makeRRectWithOffset(node, 0, 0, -spread)
}

export function makeRRectWithOffset(
  node: SceneNode,
  dx: number,
  dy: number,
  inset: number,
): number[] {
  const rrect: number[] = makeRect(node, -inset, dx, dy)
  for (const radius of cornerRadii(node)) {
    // The radius follows the edge: 8 with an inset of 3 becomes 5, and with an inset of 10 it
    // stops at 0.
    const adjusted = Math.max(0, radius - inset)
    rrect.push(adjusted, adjusted)
  }
  return rrect
}
