import type { NodeStroke } from '../records/paint'
import { keysOf } from '../records/plain-data'
import type { NodeChanges, NodeFields, SceneNode, SceneNodeType } from '../records/scene-node'

type FieldSet = ReadonlySet<keyof SceneNode>

const SHAPE_FIELDS: FieldSet = new Set([
  'width',
  'height',
  'cornerRadius',
  'independentCorners',
  'topLeftRadius',
  'topRightRadius',
  'bottomRightRadius',
  'bottomLeftRadius',
  'cornerSmoothing',
  'arcData',
  'pointCount',
  'starInnerRadius',
])
const STROKE_FIELDS: FieldSet = new Set([
  'strokeCap',
  'strokeJoin',
  'strokeMiterLimit',
  'dashPattern',
  'independentStrokeWeights',
  'borderTopWeight',
  'borderRightWeight',
  'borderBottomWeight',
  'borderLeftWeight',
])

/** Whether the node's shape follows from its fields, so that its stored outlines are redundant. */
export function isShapedByFields(type: SceneNodeType): boolean {
  return type !== 'VECTOR' && type !== 'TEXT' && type !== 'BOOLEAN_OPERATION'
}

/** Extends the changes to clear the outlines of an imported node that no longer fit them. */
export function dropStaleOutlines(node: NodeFields, changes: NodeChanges): NodeChanges {
  if (node.fillGeometry.length === 0 && node.strokeGeometry.length === 0) return changes
  const isChanged = (fields: FieldSet) =>
    keysOf(changes).some((field) => fields.has(field) && changes[field] !== node[field])
  const isReshaped = isShapedByFields(node.type) && isChanged(SHAPE_FIELDS)
  const isRestroked =
    isChanged(STROKE_FIELDS) ||
    (changes.strokes !== undefined && outlineKey(changes.strokes) !== outlineKey(node.strokes))
  return {
    ...(isReshaped && { fillGeometry: [] }),
    ...((isReshaped || isRestroked) && { strokeGeometry: [] }),
    ...changes,
  }
}

/** Differs between strokes with different outlines. */
function outlineKey(strokes: readonly NodeStroke[]): string {
  return JSON.stringify(
    strokes.map(({ weight, align, cap, join, dashPattern }) => [
      weight,
      align,
      cap,
      join,
      dashPattern,
    ]),
  )
}
