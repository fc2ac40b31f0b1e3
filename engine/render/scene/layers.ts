import type { BlendMode, Canvas, ColorFilter, ImageFilter, InputRect } from 'canvaskit-wasm'
import type { PaintResources } from '../paint/paint-context'

interface LayerEffect {
  blendMode?: BlendMode
  imageFilter?: ImageFilter | null
  colorFilter?: ColorFilter | null
}

/** Opens a layer; call it inside `withSavedCanvas`, which closes it. */
export function openEffectLayer(
  { graphicsLibrary: library, paints: { effectLayerPaint: paint } }: PaintResources,
  canvas: Canvas,
  bounds: InputRect | null,
  effect: LayerEffect = {},
): void {
  const configure = ({
    blendMode = library.BlendMode.SrcOver,
    imageFilter = null,
    colorFilter = null,
  }: LayerEffect) => {
    paint.setBlendMode(blendMode)
    paint.setImageFilter(imageFilter)
    paint.setColorFilter(colorFilter)
  }
  configure(effect)
  // saveLayer copies the paint, so it is free again for the layers inside.
  canvas.saveLayer(paint, bounds)
  configure({})
}
