import type { Font, Paint } from 'canvaskit-wasm'
import type { Rgb } from '../../document/records/color'
import { isComponentType, type SceneNode } from '../../document/records/scene-node'
import type { SelectionTheme } from '../../document/records/state/overlay-hints'
import { componentColor, selectionColor } from '../../document/records/state/overlay-style'
import type { PaintResources } from '../paint/paint-context'
import { setPaintColor } from '../paint/paints'
import type { Camera } from '../scene/camera'
import type { ScenePass } from '../scene/scene-pass'

export const WHITE: Readonly<Rgb> = { r: 1, g: 1, b: 1 }

/** One frame's overlays. They draw in screen coordinates and never change the document. */
export interface OverlayPass extends ScenePass {
  readonly viewport: Camera
  /** Null until the UI font has loaded. */
  readonly labelFont: Font | null
  readonly sizeFont: Font | null
  readonly selectionTheme?: SelectionTheme
}

export function chromeColorOf(node: SceneNode): Readonly<Rgb> {
  return isComponentType(node.type) ? componentColor : selectionColor
}

/** The shared stroke paint, valid until the next call. */
export function overlayStroke(
  { paints }: Pick<PaintResources, 'paints'>,
  color: Rgb,
  alpha = 1,
  width = 1,
): Paint {
  setPaintColor(paints.auxStroke, color, alpha)
  paints.auxStroke.setStrokeWidth(width)
  return paints.auxStroke
}

/** The shared fill paint, valid until the next call. */
export function overlayFill(
  { paints }: Pick<PaintResources, 'paints'>,
  color: Rgb,
  alpha = 1,
): Paint {
  setPaintColor(paints.auxFill, color, alpha)
  return paints.auxFill
}

/** Runs `draw` with a dashed, one pixel wide stroke in the selection color. */
export function withDashedStroke(
  pass: OverlayPass,
  alpha: number,
  draw: (paint: Paint) => void,
): void {
  const paint = overlayStroke(pass, pass.selectionTheme?.outer ?? selectionColor, alpha)
  paint.setPathEffect(pass.outlineDash)
  try {
    draw(paint)
  } finally {
    paint.setPathEffect(null)
  }
}
