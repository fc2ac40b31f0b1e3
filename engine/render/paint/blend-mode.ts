/*
 * Translates the document's blend modes into those of the graphics library and tells which ones
 * amount to plain drawing, so that callers can leave the paint's blend mode alone.
 */
import type { BlendModeEnumValues, BlendMode as LibraryBlendMode } from 'canvaskit-wasm'
import type { BlendMode } from '../../document/records/paint'
import type { GraphicsLibrary } from '../library/graphics-library'

const LIBRARY_NAMES: Partial<Record<BlendMode, Exclude<keyof BlendModeEnumValues, 'values'>>> = {
  DARKEN: 'Darken',
  MULTIPLY: 'Multiply',
  COLOR_BURN: 'ColorBurn',
  LIGHTEN: 'Lighten',
  SCREEN: 'Screen',
  COLOR_DODGE: 'ColorDodge',
  OVERLAY: 'Overlay',
  SOFT_LIGHT: 'SoftLight',
  HARD_LIGHT: 'HardLight',
  DIFFERENCE: 'Difference',
  EXCLUSION: 'Exclusion',
  HUE: 'Hue',
  SATURATION: 'Saturation',
  COLOR: 'Color',
  LUMINOSITY: 'Luminosity',
}

export function toLibraryBlendMode(
  library: GraphicsLibrary,
  mode: BlendMode | undefined,
): LibraryBlendMode {
  // A missing mode and one without an entry, such as NORMAL or PASS_THROUGH, both give SrcOver.
  return library.BlendMode[(mode && LIBRARY_NAMES[mode]) ?? 'SrcOver']
}

export function isNormalBlendMode(mode: BlendMode | undefined): boolean {
  return mode === undefined || mode === 'NORMAL' || mode === 'PASS_THROUGH'
}
