/*
 * Decides which color a fill or stroke is drawn with. A color variable bound to the paint wins,
 * then the OKLCH color kept for it, then the paint's plain color. The info functions return a full
 * resolution with color space details, while the plain color functions skip that work when neither
 * a binding nor OKLCH data exists. Paints are identified by their index in the node's list, so the
 * index passed in must match that list.
 */
import { findFillOkhcl, findStrokeOkhcl } from '../../document/color/okhcl-data'
import {
  type ColorResolution,
  fillColorResolution,
  strokeColorResolution,
} from '../../document/color/resolve-color'
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { Color } from '../../document/records/color'
import type { FillPaint, NodeStroke } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'

/** The binding index of a paint that is not in the node's own list: no binding applies to it. */
export const UNBOUND = -1

type PaintList = 'fills' | 'strokes'

/**
 * Stops at the first key, so no key array is allocated however many bindings there are.
 */
export function hasBoundVariables(node: SceneNode): boolean {
  for (const _key in node.boundVariables) return true
  return false
}

function boundVariableId(node: SceneNode, list: PaintList, index: number): string | undefined {
  // The check avoids building a key for every paint of every node, which slows frames measurably.
  return hasBoundVariables(node) ? node.boundVariables[`${list}/${index}/color`] : undefined
}

/**
 * Null when the paint has no binding or the graph can't resolve the variable to a color; callers
 * then fall back to the paint itself.
 */
function boundColor(
  list: PaintList,
  index: number,
  node: SceneNode,
  graph: SceneGraph,
): ColorResolution | null {
  const variableId = boundVariableId(node, list, index)
  const color = variableId && graph.resolveColorVariableForNode(node.id, variableId)
  if (!color) return null
  return {
    color,
    cssColor: '',
    sourceSpace: 'srgb',
    targetSpace: graph.documentColorSpace,
    clipped: false,
  }
}

/** The fill's bound variable, else its OKLCH color, else its own color. */
export function resolveFillColorInfo(
  fill: FillPaint,
  index: number,
  node: SceneNode,
  graph: SceneGraph,
): ColorResolution {
  const options = { documentColorSpace: graph.documentColorSpace }
  return boundColor('fills', index, node, graph) ?? fillColorResolution(fill, index, node, options)
}

export function resolveStrokeColorInfo(
  stroke: NodeStroke,
  index: number,
  node: SceneNode,
  graph: SceneGraph,
): ColorResolution {
  const options = { documentColorSpace: graph.documentColorSpace }
  return (
    boundColor('strokes', index, node, graph) ?? strokeColorResolution(stroke, index, node, options)
  )
}

/**
 * Returns the fill's own color object on the short path, so callers must not modify it. A binding
 * that fails to resolve still takes the long path and ends at the OKLCH or plain color there.
 */
export function resolveFillColor(
  fill: FillPaint,
  index: number,
  node: SceneNode,
  graph: SceneGraph,
): Color {
  if (!boundVariableId(node, 'fills', index) && !findFillOkhcl(node, index)) return fill.color
  return resolveFillColorInfo(fill, index, node, graph).color
}

export function resolveStrokeColor(
  stroke: NodeStroke,
  index: number,
  node: SceneNode,
  graph: SceneGraph,
): Color {
  if (!boundVariableId(node, 'strokes', index) && !findStrokeOkhcl(node, index)) return stroke.color
  return resolveStrokeColorInfo(stroke, index, node, graph).color
}
