/*
 * Draws a node's outline in its local coordinates, with the primitive that fits its type. One
 * function follows the full geometry; the other draws a simpler outline and falls back on the
 * first where it has none. Cached paths stay with the cache, while a polygon's path is built for a
 * single draw and then deleted.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import type { SceneNode } from '../../document/records/scene-node'
import { deleteAfter } from '../library/deletion'
import { hasCorners, makeRect, makeRRect } from '../paths/corners'
import {
  drawArc,
  drawNodeBox,
  drawPaths,
  hasFreeOutline,
  makePolygonPath,
} from '../paths/node-shape'
import { getFillGeometry, getVectorPaths, getVectorStrokePath } from '../paths/path-cache'
import type { PaintResources } from './paint-context'

/** Fills or strokes the node's shape, depending on the paint's style. */
export function drawNodeShape(
  resources: PaintResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): void {
  const { graphicsLibrary: library, paths } = resources
  switch (node.type) {
    case 'VECTOR':
      drawPaths(canvas, getVectorPaths(paths, node), paint)
      break
    case 'ELLIPSE':
      // Explicit geometry wins over arc data; the plain oval is for ellipses with neither.
      if (node.fillGeometry.length > 0) drawPaths(canvas, getFillGeometry(paths, node), paint)
      else if (node.arcData) drawArc(library, canvas, node, paint)
      else canvas.drawOval(makeRect(node), paint)
      break
    case 'LINE':
      canvas.drawLine(0, 0, node.width, node.height, paint)
      break
    case 'POLYGON':
    case 'STAR':
      deleteAfter(makePolygonPath(library, node), (path) => canvas.drawPath(path, paint))
      break
    default:
      drawNodeBox(library, canvas, node, paint)
  }
}

/** Draws the node's basic shape, for highlights: without arcs and corner smoothing. */
export function strokeNodeShape(
  resources: PaintResources,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): void {
  // False for other types. A vector without a stroke path goes on through the branches below, and
  // a rounded rectangle is reached only by nodes that have corners and no free outline.
  const line = node.type === 'VECTOR' && getVectorStrokePath(resources.paths, node)
  if (line) canvas.drawPath(line, paint)
  else if (node.type === 'ELLIPSE') canvas.drawOval(makeRect(node), paint)
  else if (node.type === 'LINE' || hasFreeOutline(node) || !hasCorners(node))
    drawNodeShape(resources, canvas, node, paint)
  else canvas.drawRRect(makeRRect(node), paint)
}
