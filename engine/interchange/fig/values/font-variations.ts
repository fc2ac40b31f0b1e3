/*
 * Converts font variation axes between the file's packed 32-bit tags and four-character strings,
 * keeping the name when no tag applies.
 */
import type { FontVariation } from '../../../document/records/text-style'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiFontVariation } from '../../kiwi/values'

const TAG_BYTE_SHIFTS = [24, 16, 8, 0]

export function axisTagToString(tag: number): string {
  return String.fromCharCode(...TAG_BYTE_SHIFTS.map((shift) => (tag >>> shift) & 0xff))
}

export function axisStringToTag(axis: string): number | undefined {
  if (axis.length !== TAG_BYTE_SHIFTS.length) return undefined
  // The first character takes the highest byte, so "wght" becomes 0x77676874. The final `>>> 0`
  // turns the signed result of the bitwise operators into an unsigned number.
  return TAG_BYTE_SHIFTS.reduce((tag, shift, at) => tag | (axis.charCodeAt(at) << shift), 0) >>> 0
}

export function importFontVariations({ fontVariations = [] }: NodeChange): FontVariation[] {
  return fontVariations.flatMap(({ axisTag, axisName, value }) => {
    const axis = axisTag === undefined ? axisName : axisTagToString(axisTag)
    // A value of 0 is kept, while a variation without an axis or value is dropped.
    return axis && value !== undefined ? [{ axis, value }] : []
  })
}

export function variationToKiwi({ axis, value }: FontVariation): KiwiFontVariation {
  const axisTag = axisStringToTag(axis)
  return axisTag === undefined ? { axisName: axis, value } : { axisTag, axisName: axis, value }
}
