/*
 * Moves the canvas into a node's local space, so later drawing starts at its corner.
 */
import type { Canvas } from 'canvaskit-wasm'
import type { NodePlacement } from '../../document/records/scene-node'

/** Concatenates `nodeLocalMatrix` to the canvas, without allocating the matrix. */
export function applyNodeTransform(
  canvas: Canvas,
  node: NodePlacement,
  rotation = node.rotation,
): void {
  const { x, y, width, height, flipX, flipY } = node
  // Starting at the far edge lets the negative scale mirror the node in place.
  canvas.translate(flipX ? x + width : x, flipY ? y + height : y)
  if (flipX || flipY) canvas.scale(flipX ? -1 : 1, flipY ? -1 : 1)
  if (rotation !== 0) canvas.rotate(rotation, width / 2, height / 2)
}
