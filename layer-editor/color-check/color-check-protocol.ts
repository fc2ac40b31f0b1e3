import type { BoundsRect } from '../../engine/document/records/point'

export interface ColorCheckInput {
  /** The text's bounds, in pixels of the source image. */
  box: BoundsRect
  /** "#RRGGBB". */
  currentColor: string
}

export interface ColorCheckResult {
  status: 'passed' | 'corrected' | 'uncertain'
  /** The confidence ranges from 0 to 1. */
  confidence: number
  reason: string
  /** The text's color in the source image; only with "corrected". */
  color?: string
}

export type ColorCheckCommand =
  { type: 'initialize'; source: ImageBitmap } | { type: 'check'; input: ColorCheckInput }

export type ColorCheckRequest = ColorCheckCommand & { id: number }

export interface ColorCheckReply {
  id: number
  result: ColorCheckResult
}

export function uncertainColorCheck(reason: string): ColorCheckResult {
  return { status: 'uncertain', confidence: 0, reason }
}
