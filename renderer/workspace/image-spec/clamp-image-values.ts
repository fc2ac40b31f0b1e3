import { clamp } from '../../ui/clamp'

const MAX_EDGE = 8192

/** Clamps a width or height for a built-in ratio; a non-numeric value gives the fallback. */
export function clampImageEdge(value: unknown, fallback: number): number {
  return clampInteger(value, fallback, 512, MAX_EDGE)
}

/** Like `clampImageEdge`, but a custom size may be as small as 1 pixel. */
export function clampCustomImageEdge(value: unknown, fallback: number): number {
  return clampInteger(value, fallback, 1, MAX_EDGE)
}

export function clampImageCount(
  value: unknown,
  fallback = 1,
  maximum = Number.POSITIVE_INFINITY,
): number {
  return clampInteger(value, fallback, 1, maximum)
}

function clampInteger(value: unknown, fallback: number, min: number, max: number): number {
  const blank = typeof value === 'string' ? value.trim() === '' : typeof value !== 'number'
  const number = Number(value)
  if (blank || !Number.isFinite(number)) return fallback
  return clamp(Math.trunc(number), min, max)
}
