/** OKLab colors, three numbers each. */
export type LabColors = Float64Array
/** Channels from 0 to 255. */
export type Rgb8 = readonly [number, number, number]

/** Linear light for each 8-bit sRGB value. */
export const linear = Float64Array.from({ length: 256 }, (_, value) => {
  // sRGB has a straight segment near black and a power curve above it. Value 10 encodes to about
  // 0.0392 and is divided by 12.92, giving about 0.0030; value 11 encodes to about 0.0431 and
  // takes the curve.
  const encoded = value / 255
  return encoded <= 0.04045 ? encoded / 12.92 : ((encoded + 0.055) / 1.055) ** 2.4
})

/**
 * The inverse of the curve in `linear`. It takes and returns values from 0 to 1, not 0 to 255, so
 * light 1 gives 1.055 - 0.055 = 1.
 */
export function encodeSrgb(light: number): number {
  return light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055
}

/** Converts an 8-bit sRGB color into color `index` of `target`. */
export function writeLab(
  target: LabColors,
  index: number,
  red: number,
  green: number,
  blue: number,
): void {
  // Channels are table indexes, so they must be whole numbers from 0 to 255. Anything else reads
  // undefined and turns the color into NaN.
  const r = linear[red]!
  const g = linear[green]!
  const b = linear[blue]!
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  // For white, `l`, `m` and `s` are all about 1, so this row sums to about 1 and the next two to
  // about 0. Grays likewise end up with almost no color component.
  target[index * 3] = 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s
  target[index * 3 + 1] = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s
  target[index * 3 + 2] = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s
}

export function lab(color: Rgb8): LabColors {
  const result = new Float64Array(3)
  writeLab(result, 0, ...color)
  return result
}

export function squaredDistance(
  a: LabColors,
  aIndex: number,
  b: LabColors,
  bIndex: number,
): number {
  // Indexes count colors, not array elements: color 2 starts at element 6.
  const dl = a[aIndex * 3]! - b[bIndex * 3]!
  const da = a[aIndex * 3 + 1]! - b[bIndex * 3 + 1]!
  const db = a[aIndex * 3 + 2]! - b[bIndex * 3 + 2]!
  return dl * dl + da * da + db * db
}

export function distance(a: LabColors, aIndex: number, b: LabColors, bIndex: number): number {
  return Math.sqrt(squaredDistance(a, aIndex, b, bIndex))
}

/** Returns the index in `choices` whose color is nearest to the target. The first wins ties. */
export function nearest(
  colors: LabColors,
  choices: Iterable<number>,
  target: LabColors,
  targetIndex: number,
): number {
  let best = -1
  let bestDistance = Number.POSITIVE_INFINITY
  for (const choice of choices) {
    const choiceDistance = squaredDistance(colors, choice, target, targetIndex)
    // Skipping equal distances is what lets the first choice win. With no choices, the result
    // stays -1.
    if (choiceDistance >= bestDistance) continue
    best = choice
    bestDistance = choiceDistance
  }
  return best
}

export function hex(color: Rgb8): string {
  const pairs = color.map((channel) => channel.toString(16).padStart(2, '0'))
  return `#${pairs.join('').toUpperCase()}`
}

/** Null for anything but "#RRGGBB". */
export function parseHex(text: string): Rgb8 | null {
  if (!/^#[0-9a-f]{6}$/i.test(text)) return null
  // "#F4E6C6" becomes 0xF4E6C6, which the shifts and masks split into 244, 230 and 198.
  const value = Number.parseInt(text.slice(1), 16)
  return [value >> 16, (value >> 8) & 0xff, value & 0xff]
}
