/*
 * Builds image paints and finds them again on a node.
 */
import { transparentBlack } from '../../engine/document/records/color'
import type { FillPaint, ImageScaleMode } from '../../engine/document/records/paint'
import type { SceneNode } from '../../engine/document/records/scene-node'

export function imageFill(imageHash: string, imageScaleMode: ImageScaleMode): FillPaint {
  return {
    type: 'IMAGE',
    imageHash,
    imageScaleMode,
    color: { ...transparentBlack },
    opacity: 1,
    visible: true,
  }
}

/**
 * A paint with an empty hash is skipped, while a hidden one still counts as the node's image.
 */
export function findImageFill(node: SceneNode): FillPaint | undefined {
  return node.fills.find((fill) => fill.type === 'IMAGE' && fill.imageHash)
}
