/** Shrinking frees the pixels at once instead of at the next garbage collection. */
export function discardCanvas(canvas: HTMLCanvasElement): void {
  canvas.remove()
  canvas.width = 1
  canvas.height = 1
}
