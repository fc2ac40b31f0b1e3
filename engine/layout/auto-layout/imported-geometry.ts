// A node imported from a .fig file may carry the box that its authoring tool computed, in
// `figmaDerivedLayout`. Layout prefers these derived values, so that the design keeps its geometry.
import type { SceneNode } from '../../document/records/scene-node'
import {
  crossDimension,
  type Dimension,
  isSameLength,
  mainContentLength,
  mainDimension,
  sizingAlong,
} from './flow'

export function isImported(node: SceneNode): boolean {
  return node.source.format === 'fig'
}

/** Layout leaves an imported instance's content as it was imported. */
export function isImportedInstance(node: SceneNode): boolean {
  return node.type === 'INSTANCE' && isImported(node)
}

export function derivedLength(node: SceneNode, dimension: Dimension): number | undefined {
  return node.figmaDerivedLayout?.[dimension]
}

/**
 * Whether the frame hugs along an axis that has a derived length. It then enters its parent's
 * layout with a fixed size, and gets a pass of its own.
 */
export function keepsDerivedHugSize(node: SceneNode): boolean {
  if (!node.figmaDerivedLayout || node.layoutMode === 'NONE' || node.layoutGrow > 0) return false
  const hugsDerivedLength = (dimension: Dimension) =>
    sizingAlong(node, dimension) === 'HUG' && derivedLength(node, dimension) !== undefined
  return hugsDerivedLength('width') || hugsDerivedLength('height')
}

/** Whether all lengths are known and, with padding and gaps, add up to the frame's main length. */
export function fillsMainLength(
  frame: SceneNode,
  childLengths: readonly (number | undefined)[],
): boolean {
  return (
    childLengths.every((length) => length !== undefined) &&
    isSameLength(mainContentLength(frame, childLengths), frame[mainDimension(frame)])
  )
}

/** True for a copy of an imported frame that still has the derived cross length. */
export function keepsDerivedCrossLength(frame: SceneNode): boolean {
  const cross = crossDimension(frame)
  const derived = derivedLength(frame, cross)
  return !isImported(frame) && derived !== undefined && isSameLength(derived, frame[cross])
}

/**
 * Whether an imported frame has a stretched child with a derived cross length. Such a child adds
 * nothing to a hugging cross length, so the frame must keep its imported one.
 */
export function hugsImportedStretchChild(
  frame: SceneNode,
  children: readonly SceneNode[],
): boolean {
  const cross = crossDimension(frame)
  return (
    isImported(frame) &&
    children.some(
      (child) => child.layoutAlignSelf === 'STRETCH' && derivedLength(child, cross) !== undefined,
    )
  )
}
