export const PX_PER_REM = 16

const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i

/** A finite decimal number. Stricter than `Number()`, which also reads "" and "0x10". */
export function parseNumber(text: string): number | undefined {
  const number = Number(text)
  return DECIMAL.test(text.trim()) && Number.isFinite(number) ? number : undefined
}

/** The number in front of the given unit. */
export function parseDimension(text: string, unit: string): number | undefined {
  return text.endsWith(unit) ? parseNumber(text.slice(0, -unit.length)) : undefined
}

export function parseRem(text: string): number | undefined {
  return parseDimension(text, 'rem')
}

export function parsePxAsRem(text: string): number | undefined {
  const pixels = parseDimension(text, 'px')
  return pixels === undefined ? undefined : pixels / PX_PER_REM
}

/** A time in "s" or "ms" as milliseconds, when that is a whole number. */
export function durationMs(text: string): number | undefined {
  const time = text.trim().toLowerCase()
  const seconds = parseDimension(time, 's')
  const milliseconds = seconds === undefined ? parseDimension(time, 'ms') : seconds * 1000
  return Number.isInteger(milliseconds) ? milliseconds : undefined
}

export function isDigits(text: string): boolean {
  return /^\d+$/.test(text)
}

export function isIntegerText(text: string): boolean {
  return /^-?\d+$/.test(text)
}
