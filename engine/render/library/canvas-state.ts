import type { Canvas, InputRect, Paint } from 'canvaskit-wasm'

/**
 * Runs `draw` and then restores the canvas's transform and clip and closes every layer that `draw`
 * opened, also when it throws.
 */
export function withSavedCanvas<R>(canvas: Canvas, draw: () => R): R {
  const saveCount = canvas.save()
  try {
    return draw()
  } finally {
    canvas.restoreToCount(saveCount)
  }
}

/** Runs `draw` in a layer that is composited with `paint`. Without bounds it covers the clip. */
export function withLayer<R>(
  canvas: Canvas,
  paint: Paint | undefined,
  bounds: InputRect | null,
  draw: () => R,
): R {
  const saveCount = canvas.saveLayer(paint, bounds)
  try {
    return draw()
  } finally {
    canvas.restoreToCount(saveCount)
  }
}
