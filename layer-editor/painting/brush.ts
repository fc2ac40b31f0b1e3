/*
 * Defines the brush settings, which setting holds each tool's size, and the size limits that
 * follow from the image. Heal and clone share one size, so changing it for one changes it for the
 * other.
 */
import { clamp } from '../../engine/document/records/clamp'
import type { Size } from '../../engine/document/records/point'

export type RepairTool = 'heal' | 'pencil' | 'eraser' | 'clone'

/** Sizes are diameters in raster pixels. */
export interface BrushSettings {
  pencilSize: number
  eraserSize: number
  /** Shared by the heal brush and the clone stamp. */
  patchSize: number
  pencilColor: string
}

const MIN_DEFAULT_PATCH_SIZE = 16

export const INITIAL_BRUSH: BrushSettings = {
  pencilSize: 8,
  eraserSize: 24,
  patchSize: MIN_DEFAULT_PATCH_SIZE,
  pencilColor: '#211922',
}

export const SIZE_SETTING = {
  pencil: 'pencilSize',
  eraser: 'eraserSize',
  heal: 'patchSize',
  clone: 'patchSize',
} as const satisfies Record<RepairTool, keyof BrushSettings>

/**
 * A third of the shorter side, within 24 to 320: a side of 30 gives 10, raised to 24.
 */
export function maxBrushSize({ width, height }: Size): number {
  return clamp(Math.round(Math.min(width, height) / 3), 24, 320)
}

/**
 * The upper limit is at least 24, so it can't fall below the minimum of 16.
 */
export function defaultPatchSize(size: Size): number {
  const proportional = Math.round(Math.min(size.width, size.height) * 0.045)
  return clamp(proportional, MIN_DEFAULT_PATCH_SIZE, maxBrushSize(size))
}
