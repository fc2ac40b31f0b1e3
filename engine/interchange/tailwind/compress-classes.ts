/*
 * Shortens a list of converted classes by replacing equal sides, corners and gaps with classes
 * that cover several of them. A step finds its longhands by CSS property, splits their class names
 * into a known prefix and a suffix, and compares the suffixes as text. Sides come first, then
 * corners, then gaps, with the list from one step feeding the next. Input lists are left
 * unmodified, and replacements go to the end, so the result no longer follows the order of the
 * declarations.
 */
import { type ConvertedClass, withClassName } from './converted-class'
import type { ResolvedConverterOptions } from './converter-options'
import { CORNER_PROPERTIES, type Four, sideProperties } from './css/positional-shorthands'

type Classes = readonly ConvertedClass[]

/** Four longhands, and the class prefixes for all of them, for one axis and for each side. */
interface SideGroup
  extends Record<'all' | 'x' | 'y' | 'top' | 'right' | 'bottom' | 'left', string> {
  properties: Four<string>
}

/** A class whose name is a known prefix, a hyphen and `suffix`. */
interface SplitClass {
  source: ConvertedClass
  suffix: string
}

/**
 * The three border groups share their class prefixes and differ in their properties. Lookup goes
 * by property, so a width such as border-t-2 is never compared with a style such as
 * border-t-solid.
 */
const SideCompressionGroups: readonly SideGroup[] = [
  sideGroup('margin-*', 'm'),
  sideGroup('padding-*', 'p'),
  { ...sideGroup('*', 'inset', '-'), top: 'top', right: 'right', bottom: 'bottom', left: 'left' },
  sideGroup('border-*-width', 'border', '-'),
  sideGroup('border-*-color', 'border', '-'),
  sideGroup('border-*-style', 'border', '-'),
  sideGroup('scroll-margin-*', 'scroll-m'),
  sideGroup('scroll-padding-*', 'scroll-p'),
]

/**
 * The separator covers both naming styles: "m" with none gives mt and mx, while "border" with a
 * hyphen gives border-t and border-x.
 */
function sideGroup(propertyPattern: string, all: string, separator = ''): SideGroup {
  const prefix = (letter: string) => all + separator + letter
  return {
    properties: sideProperties(propertyPattern),
    all,
    x: prefix('x'),
    y: prefix('y'),
    top: prefix('t'),
    right: prefix('r'),
    bottom: prefix('b'),
    left: prefix('l'),
  }
}

/** Merges equal sides, corners and gaps: `mt-1 mr-2 mb-1 ml-2` becomes `my-1 mx-2`. */
export function compressConvertedClasses(
  classes: Classes,
  { compression }: ResolvedConverterOptions,
): Classes {
  if (compression === 'none') return classes
  let compressed = classes
  for (const group of SideCompressionGroups) {
    const sides = findFourSides(compressed, group.properties)
    // Even when nothing merges, the four sides are taken out and appended again, which moves them
    // to the end of the list.
    if (sides) compressed = replaceClasses(compressed, sides, compressSideClasses(sides, group))
  }
  return mergeGapClasses(compressCornerClasses(compressed))
}

function compressSideClasses(sides: Four<ConvertedClass>, group: SideGroup): Classes {
  const top = splitClass(sides[0], group.top)
  const right = splitClass(sides[1], group.right)
  const bottom = splitClass(sides[2], group.bottom)
  const left = splitClass(sides[3], group.left)
  if (!top || !right || !bottom || !left) return sides
  if (haveSameSuffix(top, right, bottom, left)) return [withPrefix(top, group.all)]
  // The pairs merge independently. For margins of 4, 8, 12 and 8 the vertical pair differs and
  // stays mt-4 mb-12, while the horizontal pair becomes mx-8.
  return [...mergePair(top, bottom, group.y), ...mergePair(right, left, group.x)]
}

function compressCornerClasses(classes: Classes): Classes {
  const corners = findFourSides(classes, CORNER_PROPERTIES)
  const merged = corners && mergeCorners(corners)
  return merged ? replaceClasses(classes, corners, merged) : classes
}

function mergeCorners(corners: Four<ConvertedClass>): Classes | undefined {
  const topLeft = splitClass(corners[0], 'rounded-tl')
  const topRight = splitClass(corners[1], 'rounded-tr')
  const bottomRight = splitClass(corners[2], 'rounded-br')
  const bottomLeft = splitClass(corners[3], 'rounded-bl')
  if (!topLeft || !topRight || !bottomRight || !bottomLeft) return undefined
  if (haveSameSuffix(topLeft, topRight, bottomRight, bottomLeft)) {
    return [withPrefix(topLeft, 'rounded')]
  }
  // Left and right are used only if both pairs match, as in lg, none, none, lg. Otherwise the top
  // and bottom pairs are tried one by one.
  if (haveSameSuffix(topLeft, bottomLeft) && haveSameSuffix(topRight, bottomRight)) {
    return [withPrefix(topLeft, 'rounded-l'), withPrefix(topRight, 'rounded-r')]
  }
  return [
    ...mergePair(topLeft, topRight, 'rounded-t'),
    ...mergePair(bottomRight, bottomLeft, 'rounded-b'),
  ]
}

function mergeGapClasses(classes: Classes): Classes {
  const row = splitClass(findByProperty(classes, 'row-gap'), 'gap-y')
  const column = splitClass(findByProperty(classes, 'column-gap'), 'gap-x')
  // Suffixes are compared, not CSS values, so 8px and 0.5rem merge once both have become 2.
  if (!row || !column || !haveSameSuffix(row, column)) return classes
  return replaceClasses(classes, [row.source, column.source], [withPrefix(row, 'gap')])
}

function findFourSides(
  classes: Classes,
  properties: Four<string>,
): Four<ConvertedClass> | undefined {
  const [first, second, third, fourth] = properties.map((name) => findByProperty(classes, name))
  return first && second && third && fourth && [first, second, third, fourth]
}

function findByProperty(classes: Classes, name: string): ConvertedClass | undefined {
  // The first match wins. With margin 4px followed by margin-top 8px, the first four sides become
  // m-1 and the later mt-2 stays in the list.
  return classes.find(({ property }) => property === name)
}

function splitClass(source: ConvertedClass | undefined, prefix: string): SplitClass | undefined {
  const suffix = source && stripClassPrefix(source.className, prefix)
  // A class without a suffix doesn't split: border-t, for a width of 1px, lacks the hyphen, so
  // four such sides remain separate.
  return suffix ? { source, suffix } : undefined
}

/** Undefined without the prefix, so a class with a variant, "!" or a minus never merges. */
function stripClassPrefix(className: string, prefix: string): string | undefined {
  return className.startsWith(`${prefix}-`) ? className.slice(prefix.length + 1) : undefined
}

function haveSameSuffix(first: SplitClass, ...others: SplitClass[]): boolean {
  return others.every(({ suffix }) => suffix === first.suffix)
}

function withPrefix({ source, suffix }: SplitClass, prefix: string): ConvertedClass {
  // The merged class keeps the declaration of its first source, so m-1 still reports margin-top as
  // its property.
  return withClassName(source, `${prefix}-${suffix}`)
}

function mergePair(first: SplitClass, second: SplitClass, prefix: string): Classes {
  return haveSameSuffix(first, second) ? [withPrefix(first, prefix)] : [first.source, second.source]
}

function replaceClasses(classes: Classes, removed: Classes, appended: Classes): Classes {
  // Removal compares object identity, so another entry with the same class name survives.
  return [...classes.filter((converted) => !removed.includes(converted)), ...appended]
}
