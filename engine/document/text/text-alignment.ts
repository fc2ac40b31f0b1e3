import type { NodeChanges, SceneNode } from '../records/scene-node'
import type { TextAlignHorizontal } from '../records/text-style'
import { resolveTextDirection } from './text-direction'

type AlignedText = Pick<SceneNode, 'text' | 'textDirection' | 'textAlignHorizontal'>

const OPPOSITE_SIDE: Record<TextAlignHorizontal, TextAlignHorizontal> = {
  LEFT: 'RIGHT',
  RIGHT: 'LEFT',
  CENTER: 'CENTER',
  JUSTIFIED: 'JUSTIFIED',
}

/**
 * The side on which the lines are aligned. `textAlignHorizontal` names the side as it is in
 * left-to-right text, and this converts in both directions.
 */
export function alignedSide(
  node: AlignedText,
  alignment: TextAlignHorizontal = node.textAlignHorizontal,
): TextAlignHorizontal {
  return resolveTextDirection(node) === 'RTL' ? OPPOSITE_SIDE[alignment] : alignment
}

/** Extends an edit of the text, so that its lines stay on the same side if its direction changes. */
export function withSameSide(node: AlignedText, changes: NodeChanges): NodeChanges {
  const { text } = changes
  if (text === undefined) return changes
  // Included even if unchanged: of edits that undo as one, any may have changed the direction.
  return { textAlignHorizontal: alignedSide({ ...node, text }, alignedSide(node)), ...changes }
}

/** The share of a line's free width that lies to its left. */
export function freeWidthShareOnLeft(node: AlignedText): number {
  const side = alignedSide(node)
  if (side === 'CENTER') return 0.5
  if (side === 'JUSTIFIED') return resolveTextDirection(node) === 'RTL' ? 1 : 0
  return side === 'RIGHT' ? 1 : 0
}
