import { isEmpty } from '../records/plain-data'
import type { SceneNode } from '../records/scene-node'
import type { SceneGraph } from './scene-graph'

/**
 * The node with its bound paints in the colors of their variables, as it is drawn. For formats that
 * know no variables.
 */
export function withVariableColors(graph: SceneGraph, node: SceneNode): SceneNode {
  const { id, boundVariables, fills, strokes } = node
  if (isEmpty(boundVariables)) return node
  const colorOf = (key: string) => {
    const variableId = boundVariables[`${key}/color`]
    return variableId ? graph.resolveColorVariableForNode(id, variableId) : undefined
  }
  // A paint's opacity is its own, also when it is drawn.
  return {
    ...node,
    fills: fills.map((fill, index) => {
      const color = colorOf(`fills/${index}`)
      return color ? { ...fill, color: { ...color, a: fill.color.a } } : fill
    }),
    strokes: strokes.map((stroke, index) => {
      const color = colorOf(`strokes/${index}`)
      return color ? { ...stroke, color: { ...color, a: stroke.color.a } } : stroke
    }),
  }
}
