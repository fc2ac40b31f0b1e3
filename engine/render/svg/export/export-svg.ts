/*
 * Builds one SVG string from a set of nodes. The painted bounds fix the crop, each node is brought
 * into page coordinates and shifted so that the crop's corner becomes 0,0, and the node is then
 * converted with its subtree. All conversions share one context whose definitions list they append
 * to, so the `defs` element can be put together only after the last node is done.
 */
import { boundsToRect } from '../../../document/geometry/bounds'
import { Matrix3 } from '../../../document/geometry/matrix3'
import { absoluteTransform, parentOf } from '../../../document/geometry/node-transform'
import { toDegrees } from '../../../document/geometry/rotation'
import { paintedBoundsOfNodes } from '../../../document/geometry/visual-bounds'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { existingNodes } from '../../../document/graph/traversal'
import type { DocumentColorSpace } from '../../../document/records/color'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { roundTo } from '../../paths/write-path-data'
import type { ExportContext } from './export-context'
import { nodeElement } from './node-element'
import { element, serialize } from './svg-element'

const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8"?>\n'

export interface SvgExportOptions {
  colorSpace?: DocumentColorSpace
  xmlDeclaration?: boolean
}

/** The nodes as a standalone SVG document, cropped to what they paint; null when none is visible. */
export function exportSvg(
  graph: SceneGraph,
  nodeIds: readonly NodeId[],
  { colorSpace = 'srgb', xmlDeclaration = true }: SvgExportOptions = {},
): string | null {
  const bounds = paintedBoundsOfNodes(graph, nodeIds)
  // Without painted bounds there is no crop to place anything in, so no document is written.
  if (!bounds) return null
  const box = boundsToRect(bounds)
  const context: ExportContext = { graph, colorSpace, definitions: [] }
  const elements = existingNodes(graph, nodeIds).flatMap((node) => {
    const onPage = placedOnPage(graph, node)
    // The shift applies to the requested nodes alone; their descendants stay relative to the
    // parent's group.
    return nodeElement(context, { ...onPage, x: onPage.x - box.x, y: onPage.y - box.y }) ?? []
  })
  if (elements.length === 0) return null

  // Rounded once, so that the size and the `viewBox` agree and one user unit stays one pixel.
  const [width, height] = [roundTo(box.width), roundTo(box.height)]
  const attributes = {
    xmlns: 'http://www.w3.org/2000/svg',
    'xmlns:xlink': 'http://www.w3.org/1999/xlink',
    width,
    height,
    viewBox: `0 0 ${width} ${height}`,
  }
  const defs = context.definitions.length > 0 ? [element('defs', {}, context.definitions)] : []
  const svg = serialize(element('svg', attributes, [...defs, ...elements]))
  return xmlDeclaration ? XML_DECLARATION + svg : svg
}

/** The node with its ancestors' transforms baked into its position, rotation and flips. */
function placedOnPage(graph: SceneGraph, node: SceneNode): SceneNode {
  if (parentOf(node, graph)?.type === 'CANVAS') return node
  const matrix = absoluteTransform(node, graph)
  const [a, b, , c, d] = matrix
  // A negative determinant means an odd number of flips. It is expressed as `flipX` alone: a
  // vertical flip without rotation gives c = 0 and d = -1, hence a rotation of 180 degrees plus
  // `flipX`, which is the same mapping.
  const flipX = a * d - b * c < 0
  const half = { x: node.width / 2, y: node.height / 2 }
  // Rotation and flips leave the center in place, so the unrotated position follows from the
  // mapped center minus half the size.
  const center = Matrix3.mapPoint(matrix, half)
  // A horizontal flip after the rotation negates the first matrix row only, so the angle is read
  // from the second.
  const rotation = toDegrees(Math.atan2(c, d))
  return { ...node, x: center.x - half.x, y: center.y - half.y, rotation, flipX, flipY: false }
}
