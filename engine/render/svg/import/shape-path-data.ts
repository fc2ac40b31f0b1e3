/*
 * Rewrites basic shape elements as path data, so that later steps handle a single form. The
 * element's name selects the case, its lengths are resolved against the viewport, and a helper
 * writes the outline. Shapes without a usable size or enough points end as null instead of an
 * empty path.
 */
import { clamp } from '../../../document/records/clamp'
import type { Size } from '../../../document/records/point'
import { normalizedDiagonal, numberListAttribute, resolveLength } from './xml-elements'

/**
 * The outline of a shape element; null for other elements and for shapes that draw nothing.
 * Percentages are relative to `viewport`.
 */
export function shapePathData(element: Element, viewport: Size): string | null {
  const x = (name: string) => resolveLength(element.getAttribute(name), viewport.width)
  const y = (name: string) => resolveLength(element.getAttribute(name), viewport.height)
  switch (element.localName) {
    case 'path':
      // An empty "d" counts as absent.
      return element.getAttribute('d') || null
    case 'circle': {
      const r = resolveLength(element.getAttribute('r'), normalizedDiagonal(viewport))
      return ellipsePathData(x('cx'), y('cy'), r, r)
    }
    case 'ellipse':
      return ellipsePathData(x('cx'), y('cy'), x('rx'), y('ry'))
    case 'rect':
      return rectPathData(x('x'), y('y'), x('width'), y('height'), x('rx'), y('ry'))
    case 'line':
      // A line of zero length still gives data, unlike the shapes with an area.
      return `M${x('x1')},${y('y1')}L${x('x2')},${y('y2')}`
    case 'polygon':
      return pointsPathData(element, 'Z')
    case 'polyline':
      return pointsPathData(element, '')
    default:
      return null
  }
}

function ellipsePathData(cx: number, cy: number, rx: number, ry: number): string | null {
  if (rx <= 0 || ry <= 0) return null
  const halfTo = (x: number) => `A${rx},${ry},0,1,0,${x},${cy}`
  // An arc that ends where it starts draws nothing, so the outline takes two halves. For cx 10 and
  // rx 5 it runs from 5 to 15 and back.
  return `M${cx - rx},${cy}${halfTo(cx + rx)}${halfTo(cx - rx)}Z`
}

function rectPathData(
  x: number,
  y: number,
  width: number,
  height: number,
  statedRx: number,
  statedRy: number,
): string | null {
  if (width <= 0 || height <= 0) return null
  const [right, bottom] = [x + width, y + height]
  const clampedRx = clamp(statedRx, 0, width / 2)
  const ry = clamp(statedRy || clampedRx, 0, height / 2)
  // A radius left out takes the other's value within its own limit: in a 10 by 20 rectangle, ry 8
  // alone gives rx 5.
  const rx = clampedRx || Math.min(ry, width / 2)
  // The width is positive, so rx is zero only when ry is too.
  if (rx === 0) return `M${x},${y}H${right}V${bottom}H${x}Z`

  const cornerTo = (toX: number, toY: number) => `A${rx},${ry},0,0,1,${toX},${toY}`
  return [
    `M${x + rx},${y}`,
    `H${right - rx}${cornerTo(right, y + ry)}`,
    `V${bottom - ry}${cornerTo(right - rx, bottom)}`,
    `H${x + rx}${cornerTo(x, bottom - ry)}`,
    `V${y + ry}${cornerTo(x + rx, y)}Z`,
  ].join('')
}

function pointsPathData(element: Element, ending: string): string | null {
  const coordinates = numberListAttribute(element, 'points') ?? []
  // "1 2 3" gives null: two whole points are the minimum.
  if (coordinates.length < 4 || coordinates.length % 2 !== 0) return null
  // Further pairs after a move are lines.
  return `M${coordinates.join(',')}${ending}`
}
