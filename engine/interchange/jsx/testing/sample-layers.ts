/*
 * Builds small scene graphs and field values for tests from plain literals. Nested layers go to
 * `graphOf`, which creates each one under its parent and returns the graph with the ids of the
 * outermost layers only. The other helpers return values or partial layers to put into such a
 * literal.
 */
import { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { EffectType, NodeEffect, NodeStroke } from '../../../document/records/paint'
import type { SceneNode, SceneNodeType } from '../../../document/records/scene-node'

/** A node to create; a FRAME unless it says otherwise. */
export interface Layer extends Partial<SceneNode> {
  type?: SceneNodeType
  children?: Layer[]
}

/** A graph with the layers on its page. They have no name and no fill unless they set one. */
export function graphOf(...layers: Layer[]) {
  const graph = new SceneGraph()
  function add({ type = 'FRAME', children = [], ...fields }: Layer, parentId: NodeId): NodeId {
    // The parent is created first, because its children are added under its id. `fields` comes
    // last, so a layer's own name or fills win over the blank ones.
    const { id } = graph.createNode(type, parentId, { name: '', fills: [], ...fields })
    for (const child of children) add(child, id)
    return id
  }
  return { graph, ids: layers.map((layer) => add(layer, graph.getPages()[0]!.id)) }
}

export function stroke(weight: number, fields: Partial<NodeStroke> = {}): NodeStroke {
  const color = { r: 0, g: 0.2, b: 1, a: 1 }
  return { color, weight, opacity: 1, visible: true, align: 'INSIDE', ...fields }
}

export function effect(
  type: EffectType,
  radius: number,
  fields: Partial<NodeEffect> = {},
): NodeEffect {
  const color = { r: 0, g: 0, b: 0, a: 0.25 }
  return { type, color, offset: { x: -1, y: 2 }, radius, spread: 0, visible: true, ...fields }
}

export function paddings(top: number, right: number, bottom: number, left: number): Layer {
  return { paddingTop: top, paddingRight: right, paddingBottom: bottom, paddingLeft: left }
}

/** Independent corners, clockwise from the top left. */
export function corners(...radii: [number, number, number, number]): Layer {
  const [topLeftRadius, topRightRadius, bottomRightRadius, bottomLeftRadius] = radii
  // The largest corner serves as `cornerRadius`, since `radiusValues` returns nothing unless that
  // is positive: radii of 0, 8, 0 and 4 give 8.
  return {
    independentCorners: true,
    cornerRadius: Math.max(...radii),
    topLeftRadius,
    topRightRadius,
    bottomRightRadius,
    bottomLeftRadius,
  }
}
