import { clamp } from '../../../document/records/clamp'
import { numberAttribute, numberListAttribute } from './xml-elements'

/** The outline of a shape element; null for other elements and for shapes that draw nothing. */
export function shapePathData(element: Element): string | null {
  const length = (name: string) => numberAttribute(element, name)
  switch (element.localName) {
    case 'path':
      return element.getAttribute('d') || null
    case 'circle':
      return ellipsePathData(length('cx'), length('cy'), length('r'), length('r'))
    case 'ellipse':
      return ellipsePathData(length('cx'), length('cy'), length('rx'), length('ry'))
    case 'rect':
      return rectPathData(element)
    case 'line':
      return `M${length('x1')},${length('y1')}L${length('x2')},${length('y2')}`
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
  return `M${cx - rx},${cy}${halfTo(cx + rx)}${halfTo(cx - rx)}Z`
}

function rectPathData(element: Element): string | null {
  const length = (name: string) => numberAttribute(element, name)
  const [x, y, width, height] = [length('x'), length('y'), length('width'), length('height')]
  if (width <= 0 || height <= 0) return null
  const [right, bottom] = [x + width, y + height]
  const statedRx = clamp(length('rx'), 0, width / 2)
  const ry = clamp(length('ry') || statedRx, 0, height / 2)
  const rx = statedRx || Math.min(ry, width / 2)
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
  if (coordinates.length < 4 || coordinates.length % 2 !== 0) return null
  // Further pairs after a move are lines.
  return `M${coordinates.join(',')}${ending}`
}
