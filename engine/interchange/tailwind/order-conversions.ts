/*
 * Puts converted classes into a fixed property order, or leaves them alone for the "input" sort,
 * which returns the same array. The sorted result is a new array.
 */
import type { ConvertedClass } from './converted-class'
import type { ResolvedConverterOptions } from './converter-options'

const GroupedPropertyOrder = `display position top right bottom left z-index visibility
  overflow overflow-x overflow-y
  margin margin-top margin-right margin-bottom margin-left
  padding padding-top padding-right padding-bottom padding-left
  flex-direction flex-wrap justify-content align-items align-content align-self
  gap row-gap column-gap width height min-width min-height max-width max-height
  font-size font-weight line-height text-align color background-color
  border-width border-color border-radius
  opacity box-shadow filter transform transition animation`.split(/\s+/)

/**
 * A property's rank is its place in the list: "display" is 0 and "position" is 1.
 */
const ranks = new Map(GroupedPropertyOrder.map((property, rank) => [property, rank]))

/** Sorts stably by property group; unlisted properties come last. */
export function orderConversions(
  classes: readonly ConvertedClass[],
  { sort }: ResolvedConverterOptions,
): readonly ConvertedClass[] {
  if (sort === 'input') return classes
  // The size is one above the highest listed rank. Unlisted properties share it, so they keep
  // their input order among themselves.
  const rankOf = ({ property }: ConvertedClass) => ranks.get(property) ?? ranks.size
  return classes.toSorted((a, b) => rankOf(a) - rankOf(b))
}
