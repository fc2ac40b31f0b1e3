/*
 * Flattens an SVG tree into a list of drawable shapes. `visit` descends from the root, passing
 * down resolved styles and the joined transform list, and adds a shape wherever an element yields
 * path data and is visible. A `use` element leads to its target instead of its children, with the
 * set of open references guarding against cycles. Work is charged to the budget along the way,
 * including repeated visits through references.
 */
import type { Size } from '../../../document/records/point'
import type { WindingRule } from '../../../document/records/vector-network'
import type { ImportBudget } from './import-budget'
import { shapePathData } from './shape-path-data'
import { styleProperties } from './style-properties'
import {
  childElements,
  descendantsNamed,
  leadingNumber,
  referencedId,
  resolveLength,
} from './xml-elements'

/**
 * A null paint means that there is none, while "transparent" is one that exists but can't be seen.
 * Cap and join keep their SVG names.
 */
export interface SvgShape {
  d: string
  fill: string | null
  stroke: string | null
  strokeWidth: number
  strokeCap: string
  strokeJoin: string
  fillRule: WindingRule
  /** The transform lists of the shape and its ancestors, outermost first. */
  transform: string | null
}

/** The inherited properties. The color "currentColor" stands for the caller's default color. */
const ROOT_STYLE = {
  color: 'currentColor',
  visibility: 'visible',
  fill: 'currentColor',
  'fill-opacity': '1',
  stroke: 'none',
  'stroke-opacity': '1',
  'stroke-width': '1',
  'stroke-linecap': 'butt',
  'stroke-linejoin': 'miter',
  'fill-rule': 'nonzero',
}
type Style = typeof ROOT_STYLE

/** The content of these elements appears only where something references it. */
const DEFINITION_ELEMENTS: ReadonlySet<string> = new Set([
  'defs',
  'clipPath',
  'marker',
  'mask',
  'pattern',
  'symbol',
])

/**
 * What an element hands to its children; `depth` counts the levels above them, including those
 * entered through references.
 */
interface Inherited {
  style: Style
  transform: string | null
  depth: number
}

/**
 * The visible shapes in document order, with references expanded. Percentages are relative to
 * `viewport`.
 */
export function collectShapes(root: Element, viewport: Size, budget: ImportBudget): SvgShape[] {
  // If an id occurs more than once, the last element in the list wins.
  const elementsById = new Map(
    descendantsNamed(root, '*').map((element) => [element.getAttribute('id'), element]),
  )
  // The targets being expanded at the moment. While there is one, definition elements are visited
  // as well.
  const openReferences = new Set<Element>()
  const shapes: SvgShape[] = []

  function visit(element: Element, parent: Inherited): void {
    if (openReferences.size === 0 && DEFINITION_ELEMENTS.has(element.localName)) return
    // Charged before the styles and path data are read, so the cost is counted ahead of the work.
    budget.visitElement(parent.depth)
    budget.spend(markupLength(element))
    const property = styleProperties(element)
    // Both conditions drop the whole subtree. Visibility is checked further down instead, because
    // a child of a hidden element can make itself visible again.
    if (property('display') === 'none' || isZero(property('opacity'))) return
    const inherited = {
      style: resolveStyle(property, parent.style),
      transform: joinTransforms(parent.transform, element.getAttribute('transform')),
      depth: parent.depth + 1,
    }
    if (element.localName === 'use') {
      visitReference(element, inherited)
      return
    }
    const d = shapePathData(element, viewport)
    if (d && inherited.style.visibility === 'visible') {
      // Each shape carries the inherited strings along, so deep nesting costs more per shape.
      budget.spend(inheritedLength(parent))
      shapes.push(toShape(d, inherited))
    }
    for (const child of childElements(element)) visit(child, inherited)
  }

  function visitReference(use: Element, inherited: Inherited): void {
    const target = elementsById.get(referencedId(use) ?? '')
    // A target that is already open refers back to itself, directly or through others, and would
    // recurse without end.
    if (!target || openReferences.has(target)) return
    const x = resolveLength(use.getAttribute('x'), viewport.width)
    const y = resolveLength(use.getAttribute('y'), viewport.height)
    // The position acts as a translation inside the element's own transform: x = 10 and y = 0
    // append "translate(10 0)".
    const offset = x !== 0 || y !== 0 ? `translate(${x} ${y})` : null
    openReferences.add(target)
    visit(target, { ...inherited, transform: joinTransforms(inherited.transform, offset) })
    // Closed again, so that a later reference can expand the same target once more.
    openReferences.delete(target)
  }

  visit(root, { style: ROOT_STYLE, transform: null, depth: 0 })
  return shapes
}

/** Roughly what reading the element costs. */
function markupLength({ attributes, childNodes }: Element): number {
  return Array.from(attributes).reduce(
    (sum, { name, value }) => sum + name.length + value.length,
    childNodes.length,
  )
}

function inheritedLength({ style, transform }: Inherited): number {
  return Object.values(style).reduce((sum, value) => sum + value.length, transform?.length ?? 0)
}

function joinTransforms(outer: string | null, inner: string | null): string | null {
  // The outer list stays in front, as in "translate(10 0) scale(2)"; a missing or "none" transform
  // adds nothing.
  if (!inner || inner.trim() === 'none') return outer
  return outer ? `${outer} ${inner}` : inner
}

function resolveStyle(property: (name: string) => string | undefined, inherited: Style): Style {
  // A copy, so that an element's values don't leak to its siblings.
  const style = { ...inherited }
  for (const name of Object.keys(style) as (keyof Style)[]) {
    const value = property(name)?.trim()
    if (value && value !== 'inherit') style[name] = value
  }
  // On the color itself, "currentColor" means the parent's color. Kept as it is, it would lose
  // that color for the fills and strokes that refer to it.
  if (isCurrentColor(style.color)) style.color = inherited.color
  return style
}

function isCurrentColor(value: string): boolean {
  return value.toLowerCase() === 'currentcolor'
}

function isZero(opacity: string | undefined): boolean {
  // "0%" counts as zero too; a missing value gives NaN and doesn't.
  return Number.parseFloat(opacity ?? '') === 0
}

function toShape(d: string, { style, transform }: Inherited): SvgShape {
  return {
    d,
    fill: resolvePaint(style.fill, style['fill-opacity'], style.color),
    stroke: resolvePaint(style.stroke, style['stroke-opacity'], style.color),
    strokeWidth: leadingNumber(style['stroke-width'], 1),
    strokeCap: style['stroke-linecap'],
    strokeJoin: style['stroke-linejoin'],
    fillRule: style['fill-rule'] === 'evenodd' ? 'EVENODD' : 'NONZERO',
    transform,
  }
}

function resolvePaint(paint: string, opacity: string, color: string): string | null {
  if (paint.toLowerCase() === 'none') return null
  // Just an opacity of zero changes the paint; with 0.5 it is returned as it is.
  if (isZero(opacity)) return 'transparent'
  // With the color "red", a fill of "currentColor" becomes "red".
  return isCurrentColor(paint) ? color : paint
}
