import type { Color } from './color'
import type { Point } from './point'

export type BlendMode =
  | 'PASS_THROUGH'
  | 'NORMAL'
  | 'DARKEN'
  | 'MULTIPLY'
  | 'COLOR_BURN'
  | 'LIGHTEN'
  | 'SCREEN'
  | 'COLOR_DODGE'
  | 'OVERLAY'
  | 'SOFT_LIGHT'
  | 'HARD_LIGHT'
  | 'DIFFERENCE'
  | 'EXCLUSION'
  | 'HUE'
  | 'SATURATION'
  | 'COLOR'
  | 'LUMINOSITY'

/** The top two rows of an affine matrix: x' = m00·x + m01·y + m02, y' = m10·x + m11·y + m12. */
export interface Transform2x3 {
  m00: number
  m01: number
  m02: number
  m10: number
  m11: number
  m12: number
}

export type FillType =
  | 'SOLID'
  | 'GRADIENT_LINEAR'
  | 'GRADIENT_RADIAL'
  | 'GRADIENT_ANGULAR'
  | 'GRADIENT_DIAMOND'
  | 'IMAGE'
  | 'PATTERN'
  | 'NOISE'
  | 'CUSTOM'

export type ImageScaleMode = 'FILL' | 'FIT' | 'CROP' | 'TILE'

export interface GradientStop {
  color: Color
  /** The stop's position, from 0 to 1. */
  position: number
}

export interface FillPaint {
  type: FillType
  color: Color
  opacity: number
  visible: boolean
  blendMode?: BlendMode
  gradientStops?: GradientStop[]
  gradientTransform?: Transform2x3
  /** A key of the graph's image store. */
  imageHash?: string
  /** "FILL" when absent. */
  imageScaleMode?: ImageScaleMode
  imageTransform?: Transform2x3
  // PATTERN, NOISE and CUSTOM paints come only from imported files.
  sourceNodeId?: string
  scale?: number
  spacing?: number
  patternSpacing?: Point
  patternTileType?: string
  verticalAlignment?: string
  horizontalAlignment?: string
  noiseType?: string
  density?: number
  noiseSize?: Point
  customEffectId?: string
}

export type StrokeAlign = 'INSIDE' | 'CENTER' | 'OUTSIDE'
/** Imported files bring further caps, such as arrowheads. */
export type StrokeCap = 'NONE' | 'ROUND' | 'SQUARE' | (string & {})
export type StrokeJoin = 'MITER' | 'BEVEL' | 'ROUND'

export const DEFAULT_MITER_LIMIT = 4

export interface NodeStroke {
  color: Color
  weight: number
  opacity: number
  visible: boolean
  align: StrokeAlign
  cap?: StrokeCap
  join?: StrokeJoin
  dashPattern?: number[]
}

export type EffectType =
  | 'DROP_SHADOW'
  | 'INNER_SHADOW'
  | 'LAYER_BLUR'
  | 'BACKGROUND_BLUR'
  | 'FOREGROUND_BLUR'
  // These come only from imported files, and are not drawn.
  | 'GLASS'
  | 'NOISE'
  | 'GRAIN'

export interface NodeEffect {
  type: EffectType
  color: Color
  offset: Point
  radius: number
  spread: number
  visible: boolean
  blendMode?: BlendMode
  showShadowBehindNode?: boolean
}

/** A layout grid of an imported file, kept as it came. */
export interface LayoutGrid {
  color?: Color
  [field: string]: unknown
}

/** A visible, fully opaque paint with its own copy of the color. */
export function solidFill(color: Readonly<Color>): FillPaint {
  return { type: 'SOLID', color: { ...color }, opacity: 1, visible: true }
}

function copyPaint(paint: FillPaint): FillPaint {
  const copy = { ...paint, color: { ...paint.color } }
  if (paint.gradientStops) {
    copy.gradientStops = paint.gradientStops.map(({ color, position }) => ({
      color: { ...color },
      position,
    }))
  }
  if (paint.gradientTransform) copy.gradientTransform = { ...paint.gradientTransform }
  if (paint.imageTransform) copy.imageTransform = { ...paint.imageTransform }
  if (paint.patternSpacing) copy.patternSpacing = { ...paint.patternSpacing }
  if (paint.noiseSize) copy.noiseSize = { ...paint.noiseSize }
  return copy
}

export function copyPaints(paints: readonly FillPaint[]): FillPaint[] {
  return paints.map(copyPaint)
}

export function copyStrokes(strokes: readonly NodeStroke[]): NodeStroke[] {
  return strokes.map((stroke) => {
    const copy = { ...stroke, color: { ...stroke.color } }
    if (stroke.dashPattern) copy.dashPattern = [...stroke.dashPattern]
    return copy
  })
}

export function copyEffects(effects: readonly NodeEffect[]): NodeEffect[] {
  return effects.map((effect) => ({
    ...effect,
    color: { ...effect.color },
    offset: { ...effect.offset },
  }))
}

export function copyLayoutGrids(grids: readonly LayoutGrid[]): LayoutGrid[] {
  return grids.map((grid) => (grid.color ? { ...grid, color: { ...grid.color } } : { ...grid }))
}

export function hasVisible(paints: readonly { visible: boolean }[]): boolean {
  return paints.some(({ visible }) => visible)
}
