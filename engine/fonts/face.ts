import { normalizeFamilyName } from '../document/text/font-style-name'

/** The bytes of one font file, possibly a view into a larger buffer. Faces compare by identity. */
export type FaceData = Uint8Array

/** A family and a style name such as "SemiBold" or "Bold Italic". */
export type FontKey = [family: string, style: string]

export const REGULAR_STYLE = 'Regular'

const MACHINE_FAMILY_PREFIX = 'local-font:'

export function faceKey(family: string, style: string): string {
  return `${family}|${style}`
}

/** Whether the family names an installed font, whose faces arrive only through `markLoaded`. */
export function isMachineFamily(family: string): boolean {
  return family.startsWith(MACHINE_FAMILY_PREFIX)
}

/** The names under which a font source may list the family, the exact one first. */
export function familyNameVariants(family: string): string[] {
  return [...new Set([family, normalizeFamilyName(family)])]
}

/**
 * The file as a buffer of its own, copied only if the data is a view into a larger one. The font
 * parser takes nothing else, and the graphics library copies a typed array one more time.
 */
export function toArrayBuffer(data: FaceData): ArrayBuffer {
  const { buffer } = data
  const isWhole = buffer instanceof ArrayBuffer && buffer.byteLength === data.length
  return isWhole ? buffer : new Uint8Array(data).buffer
}
