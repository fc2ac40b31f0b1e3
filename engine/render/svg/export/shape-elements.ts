/*
 * Draws a node's own geometry as SVG elements, picking the simplest element that fits its type.
 * The usual path resolves fills and stroke into attribute sets, and `layerPaints` then calls
 * `basicElements` once per fill to stack copies of the shape. Vectors whose regions have their own
 * fills go through `regionElements` instead, and strokes that differ per side become separate
 * lines. Attributes are merged by spreading, so the later set wins wherever a key occurs twice.
 */
import { polygonPoints } from '../../../document/geometry/polygon-points'
import type { Size } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import type { WindingRule } from '../../../document/records/vector-network'
import { cornerRadii } from '../../paths/corners'
import { hasSideStrokes, sideStrokeLines } from '../../paths/side-strokes'
import {
  commandsBlobToPathData,
  ellipseArcPathData,
  roundedRectPathData,
  roundTo,
  vectorNetworkToPathData,
} from '../../paths/write-path-data'
import type { ExportContext } from './export-context'
import { fillAttributeList, NO_FILL } from './fill-attributes'
import { strokeAttributes } from './stroke-attributes'
import { type Attributes, element, hasAttributes, type SvgElement } from './svg-element'

/** The node's own shape, without its children. The node must not be a text. */
export function shapeElements(context: ExportContext, node: SceneNode): SvgElement[] {
  const stroke = strokeAttributes(context, node)
  // One region with fills of its own is enough to take this path; the others then fall back on the
  // node's fills.
  if (node.type === 'VECTOR' && node.fillGeometry.some(({ fills }) => fills?.length)) {
    return [...regionElements(context, node, stroke), ...strokeGeometryElements(node, stroke)]
  }
  // A group with fewer than two visible fills gets no shape, and therefore no stroke either.
  if (node.type === 'GROUP' && node.fills.filter(({ visible }) => visible).length < 2) return []
  const hasSides = hasSideStrokes(node)
  const shapes = layerPaints(
    fillAttributeList(context, node, node.fills),
    hasSides ? {} : stroke,
    (paint) => basicElements(node, paint),
  )
  return hasSides ? [...shapes, ...sideStrokeElements(node, stroke)] : shapes
}

function sideStrokeElements(node: SceneNode, attributes: Attributes): SvgElement[] {
  // The same choice as in `strokeAttributes`, so the alignment used here belongs to the stroke
  // that supplies the colors.
  const stroke = node.strokes.find(({ visible }) => visible)
  if (!stroke) return []
  return sideStrokeLines(node, stroke.align).map(({ weight, ...ends }) =>
    element('line', { ...ends, ...attributes, 'stroke-width': roundTo(weight) }),
  )
}

function rectElement({ width, height }: Size, attributes: Attributes): SvgElement {
  return element('rect', { width: roundTo(width), height: roundTo(height), ...attributes })
}

/** An SVG element has one fill, so the shape is repeated per fill; the topmost carries the stroke. */
function layerPaints(
  fills: readonly Attributes[],
  stroke: Attributes,
  draw: (paint: Attributes) => SvgElement[],
): SvgElement[] {
  // Without a fill attribute SVG paints black, so a shape that has just a stroke needs an explicit
  // "none". With neither fill nor stroke, nothing is drawn.
  if (fills.length === 0) return hasAttributes(stroke) ? draw({ ...NO_FILL, ...stroke }) : []
  // Of two fills, the first copy is drawn plain and the second with the stroke, so no later fill
  // covers the stroke and a translucent one isn't painted twice.
  return fills.flatMap((fill, index) =>
    draw(index === fills.length - 1 ? { ...fill, ...stroke } : fill),
  )
}

function basicElements(node: SceneNode, paint: Attributes): SvgElement[] {
  switch (node.type) {
    case 'ELLIPSE':
      return [ellipseElement(node, paint)]
    case 'LINE': {
      const ends = { x1: 0, y1: 0, x2: roundTo(node.width), y2: roundTo(node.height) }
      // A line has no interior, so `NO_FILL` replaces the fill from `paint`, and the undefined
      // opacity drops out when the element is written.
      return [element('line', { ...ends, ...paint, ...NO_FILL, 'fill-opacity': undefined })]
    }
    case 'STAR':
    case 'POLYGON': {
      const points = polygonPoints(node).map(({ x, y }) => `${roundTo(x)},${roundTo(y)}`)
      return [element('polygon', { points: points.join(' '), ...paint })]
    }
    case 'VECTOR': {
      // Stroke outlines are added just for the paint that carries the stroke, which is the
      // topmost.
      const paths = [...outlineElements(node, paint), ...strokeGeometryElements(node, paint)]
      // A vector without any usable path is shown as its box.
      return paths.length > 0 ? paths : [rectElement(node, paint)]
    }
    default:
      return [boxElement(node, paint)]
  }
}

function ellipseElement(node: SceneNode, paint: Attributes): SvgElement {
  if (node.arcData) return element('path', { d: ellipseArcPathData(node), ...paint })
  // The ellipse touches the box at 0,0, so its center equals its radii: 80 by 40 gives 40 and 20
  // for both.
  const [rx, ry] = [roundTo(node.width / 2), roundTo(node.height / 2)]
  return element('ellipse', { cx: rx, cy: ry, rx, ry, ...paint })
}

/** The node's box with its rounded corners. */
export function boxElement(node: SceneNode, paint: Attributes = {}): SvgElement {
  if (!cornerRadii(node).some((radius) => radius > 0)) return rectElement(node, paint)
  // A `rect` has one pair of radii for all corners, so differing corners need a path.
  if (node.independentCorners) return element('path', { d: roundedRectPathData(node), ...paint })
  // SVG clamps rx and ry separately, which would make the ends of a pill elliptical.
  const radius = roundTo(Math.min(node.cornerRadius, node.width / 2, node.height / 2))
  // A box of 100 by 20 with a corner radius of 50 gets 10 for both.
  return rectElement(node, { rx: radius, ry: radius, ...paint })
}

function pathElements(d: string, rule: WindingRule | undefined, paint: Attributes): SvgElement[] {
  // Nonzero is SVG's default and isn't written.
  const fillRule = rule === 'EVENODD' ? 'evenodd' : undefined
  return d ? [element('path', { d, 'fill-rule': fillRule, ...paint })] : []
}

function outlineElements(node: SceneNode, paint: Attributes): SvgElement[] {
  const { fillGeometry, vectorNetwork } = node
  // Stored fill geometry takes precedence; the network is converted only when there is none.
  if (fillGeometry.length > 0 || !vectorNetwork) {
    return fillGeometry.flatMap(({ commandsBlob, windingRule }) =>
      pathElements(commandsBlobToPathData(commandsBlob), windingRule, paint),
    )
  }
  const { regions } = vectorNetwork
  // Paths and regions are matched by index: with two regions, the first two paths are filled and
  // later ones are not. A network without regions has all its paths filled.
  return vectorNetworkToPathData(vectorNetwork).flatMap((d, index) => {
    const region = regions[index]
    if (region || regions.length === 0) return pathElements(d, region?.windingRule, paint)
    // Branches beside a region are only stroked.
    return paint.stroke ? pathElements(d, undefined, { ...paint, ...NO_FILL }) : []
  })
}

/** Each region with its own fills, or with the node's when it has none. */
function regionElements(context: ExportContext, node: SceneNode, stroke: Attributes): SvgElement[] {
  return node.fillGeometry.flatMap(({ commandsBlob, windingRule, fills }) => {
    const d = commandsBlobToPathData(commandsBlob)
    const regionFills = fillAttributeList(context, node, fills?.length ? fills : node.fills)
    // Fills are layered per region, so each region carries the stroke on its own topmost copy.
    return layerPaints(regionFills, stroke, (paint) => pathElements(d, windingRule, paint))
  })
}

/** Stored stroke outlines, filled with the stroke's color. */
function strokeGeometryElements(node: SceneNode, paint: Attributes): SvgElement[] {
  if (!paint.stroke) return []
  // The outline already includes the stroke's thickness, so stroking it as well would make it
  // thicker.
  const fill = { fill: paint.stroke, 'fill-opacity': paint['stroke-opacity'], stroke: 'none' }
  return node.strokeGeometry.flatMap(({ commandsBlob, windingRule }) =>
    pathElements(commandsBlobToPathData(commandsBlob), windingRule, fill),
  )
}
