import type { Paint } from 'canvaskit-wasm'
import type { Rgb } from '../../document/records/color'
import type { GraphicsLibrary } from '../library/graphics-library'

/**
 * The paints that all drawing shares. Between uses they carry no shader, filter or dash and blend
 * source over; color and stroke settings are set by each use.
 */
export type ScenePaints = Readonly<
  Record<
    'fillPaint' | 'strokePaint' | 'auxFill' | 'auxStroke' | 'opacityPaint' | 'effectLayerPaint',
    Paint
  >
>

export function createScenePaints(library: GraphicsLibrary): ScenePaints {
  return {
    fillPaint: createPaint(library, 'Fill'),
    strokePaint: createPaint(library, 'Stroke'),
    auxFill: createPaint(library, 'Fill'),
    auxStroke: createPaint(library, 'Stroke'),
    opacityPaint: new library.Paint(),
    effectLayerPaint: new library.Paint(),
  }
}

/** An anti-aliased paint that the caller deletes. */
export function createPaint(library: GraphicsLibrary, style: 'Fill' | 'Stroke'): Paint {
  const paint = new library.Paint()
  paint.setStyle(library.PaintStyle[style])
  paint.setAntiAlias(true)
  return paint
}

/** Allocates nothing, unlike `setColor`. */
export function setPaintColor(paint: Paint, color: Readonly<Rgb>, alpha: number): void {
  paint.setColorComponents(color.r, color.g, color.b, alpha)
}
