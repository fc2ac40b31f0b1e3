const LARGEST_EDGE = 8192

/** An edge of a built-in ratio in pixels; a number or numeric text, else the default. */
export function clampImageEdge(value: unknown, fallback: number): number {
  return clampWholeNumber(value, fallback, 512, LARGEST_EDGE)
}

/** An edge that the user typed; it may be smaller than those of the built-in ratios. */
export function clampCustomImageEdge(value: unknown, fallback: number): number {
  return clampWholeNumber(value, fallback, 1, LARGEST_EDGE)
}

export function clampImageCount(
  value: unknown,
  fallback = 1,
  maximum = Number.POSITIVE_INFINITY,
): number {
  return clampWholeNumber(value, fallback, 1, maximum)
}

function clampWholeNumber(
  value: unknown,
  fallback: number,
  least: number,
  largest: number,
): number {
  const blank = typeof value === 'string' ? value.trim() === '' : typeof value !== 'number'
  const number = Number(value)
  if (blank || !Number.isFinite(number)) return fallback
  return Math.max(least, Math.min(largest, Math.trunc(number)))
}
