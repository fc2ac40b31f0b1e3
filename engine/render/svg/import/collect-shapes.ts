import type { WindingRule } from '../../../document/records/vector-network'
import type { ImportBudget } from './import-budget'
import { shapePathData } from './shape-path-data'
import { childElements, descendantsNamed, leadingNumber, numberAttribute } from './xml-elements'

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

const ROOT_STYLE = {
  fill: 'currentColor',
  stroke: 'none',
  'stroke-width': '1',
  'stroke-linecap': 'butt',
  'stroke-linejoin': 'miter',
  'fill-rule': 'nonzero',
}
type Style = typeof ROOT_STYLE

/** The content of these elements appears only where a "use" references it. */
const DEFINITION_ELEMENTS: ReadonlySet<string> = new Set(['defs', 'clipPath', 'mask', 'symbol'])

interface Inherited {
  style: Style
  transform: string | null
  depth: number
}

/** The drawable shapes in document order, with references expanded. */
export function collectShapes(root: Element, budget: ImportBudget): SvgShape[] {
  const elementsById = new Map<string | null, Element>(
    descendantsNamed(root, '*').map((element) => [element.getAttribute('id'), element]),
  )
  const openReferences = new Set<Element>()
  const shapes: SvgShape[] = []

  function visit(element: Element, parent: Inherited): void {
    if (openReferences.size === 0 && DEFINITION_ELEMENTS.has(element.localName)) return
    budget.visitElement(parent.depth)
    budget.spend(markupLength(element))
    const inherited = {
      style: resolveStyle(element, parent.style),
      transform: joinTransforms(parent.transform, element.getAttribute('transform')),
      depth: parent.depth + 1,
    }
    if (element.localName === 'use') {
      visitReference(element, inherited)
      return
    }
    const d = shapePathData(element)
    if (d) {
      budget.spend(inheritedLength(parent))
      shapes.push(toShape(d, inherited))
    }
    for (const child of childElements(element)) visit(child, inherited)
  }

  function visitReference(use: Element, inherited: Inherited): void {
    const href = use.getAttribute('href') ?? use.getAttribute('xlink:href')
    const target = href && elementsById.get(href.replace(/^#/, ''))
    if (!target || openReferences.has(target)) return
    const [x, y] = [numberAttribute(use, 'x'), numberAttribute(use, 'y')]
    const offset = x !== 0 || y !== 0 ? `translate(${x} ${y})` : null
    openReferences.add(target)
    visit(target, { ...inherited, transform: joinTransforms(inherited.transform, offset) })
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
  if (!inner || inner.trim() === 'none') return outer
  return outer ? `${outer} ${inner}` : inner
}

function resolveStyle(element: Element, inherited: Style): Style {
  const declared = parseDeclarations(element.getAttribute('style') ?? '')
  const style = { ...inherited }
  for (const name of Object.keys(style) as (keyof Style)[]) {
    style[name] = declared.get(name) ?? element.getAttribute(name) ?? inherited[name]
  }
  return style
}

function parseDeclarations(css: string): Map<string, string> {
  const declarations = new Map<string, string>()
  for (const declaration of css.split(';')) {
    const colon = declaration.indexOf(':')
    const value = declaration.slice(colon + 1).trim()
    if (colon > 0 && value) declarations.set(declaration.slice(0, colon).trim(), value)
  }
  return declarations
}

function toShape(d: string, { style, transform }: Inherited): SvgShape {
  return {
    d,
    fill: paintOrNull(style.fill),
    stroke: paintOrNull(style.stroke),
    strokeWidth: leadingNumber(style['stroke-width'], 1),
    strokeCap: style['stroke-linecap'],
    strokeJoin: style['stroke-linejoin'],
    fillRule: style['fill-rule'] === 'evenodd' ? 'EVENODD' : 'NONZERO',
    transform,
  }
}

function paintOrNull(value: string): string | null {
  const paint = value.trim()
  return paint.toLowerCase() === 'none' ? null : paint
}
