/*
 * Binds node fields and paint colors to variables through the `boundVariables` map of each node,
 * which goes from a field key to a variable id. Binding validates the key and the variable's type
 * before it writes, so a failed call leaves the node as it was. Binding, unbinding and the removal
 * of a variable's bindings all end in one setter, which replaces the map, records the edit and
 * emits an update.
 */
import type { NodeId } from '../records/node-id'
import { omitKeys } from '../records/plain-data'
import type { SceneNode } from '../records/scene-node'
import type { Variable, VariableType } from '../records/variable'
import type { GraphCore } from './graph-core'
import { recordFieldEdits } from './own-edits'
import { enclosingInstances } from './traversal'

const SCALAR_BINDING_FIELDS = [
  'opacity',
  'width',
  'height',
  'cornerRadius',
  'fontSize',
  'letterSpacing',
  'lineHeight',
  'itemSpacing',
  'strokeWeight',
  'paddingLeft',
  'paddingRight',
  'paddingTop',
  'paddingBottom',
  'counterAxisSpacing',
  'topLeftRadius',
  'topRightRadius',
  'bottomLeftRadius',
  'bottomRightRadius',
  'rotation',
  'x',
  'y',
  'minWidth',
  'maxWidth',
  'minHeight',
  'maxHeight',
  'borderTopWeight',
  'borderBottomWeight',
  'borderLeftWeight',
  'borderRightWeight',
  'gridRowGap',
  'gridColumnGap',
]
const STRING_BINDING_FIELDS = ['fontFamily']
const BOOLEAN_BINDING_FIELDS = ['visible']

const FIELD_KINDS = [
  { fields: SCALAR_BINDING_FIELDS, kind: 'scalar', type: 'FLOAT' },
  { fields: STRING_BINDING_FIELDS, kind: 'string', type: 'STRING' },
  { fields: BOOLEAN_BINDING_FIELDS, kind: 'boolean', type: 'BOOLEAN' },
] as const

const PAINT_COLOR_KEY = /^(fills|strokes)\/(\d+)\/color$/

/**
 * Splits "fills/2/color" into the list "fills" and index 2. Keys without an index and a color
 * part, such as plain "fills", give null.
 */
function parsePaintKey(key: string): { list: 'fills' | 'strokes'; index: number } | null {
  const match = PAINT_COLOR_KEY.exec(key)
  return match && { list: match[1] === 'fills' ? 'fills' : 'strokes', index: Number(match[2]) }
}

function validateBinding(node: SceneNode, key: string, variable: Variable): void {
  const requireType = (type: VariableType, kind: string) => {
    if (variable.type !== type)
      throw new Error(`Cannot bind ${variable.type} variable to ${kind} field "${key}"`)
  }
  const paint = parsePaintKey(key)
  if (paint) {
    requireType('COLOR', 'color')
    const { length } = node[paint.list]
    // The paint must already exist: with one fill, index 0 is accepted and index 1 throws.
    if (paint.index >= length)
      throw new Error(`Index ${paint.index} out of range for ${paint.list} (length ${length})`)
    return
  }
  // Paint keys have returned by now. A bare "fills" is in none of these lists, so it is refused as
  // unknown.
  const field = FIELD_KINDS.find(({ fields }) => fields.includes(key))
  if (!field) throw new Error(`Unknown binding field "${key}"`)
  requireType(field.type, field.kind)
}

// This bypasses `updateNode`: a binding must not mark a field as edited or detach a shared style.
function setBindings(graph: GraphCore, node: SceneNode, bindings: Record<string, string>): void {
  node.boundVariables = bindings
  recordFieldEdits(graph, node, new Set(['boundVariables']))
  // The event gets its own copy, so a listener that changes it cannot alter the node's map.
  graph.emitter.emit('node:updated', node.id, { boundVariables: { ...bindings } })
}

export function bindVariable(
  graph: GraphCore,
  nodeId: NodeId,
  key: string,
  variableId: string,
): void {
  // An unknown node is ignored, but an unknown variable throws.
  const node = graph.getNode(nodeId)
  if (!node) return
  const variable = graph.variables.get(variableId)
  if (!variable) throw new Error(`Variable "${variableId}" not found`)
  validateBinding(node, key, variable)
  // A file may bind a paint list as a whole; binding one entry replaces that.
  const list = parsePaintKey(key)?.list
  // Binding "fills/0/color" to "c" on `{ fills: 'a', x: 'b' }` gives `{ x: 'b', 'fills/0/color':
  // 'c' }`. Bindings of other entries in the list remain.
  setBindings(graph, node, {
    ...omitKeys(node.boundVariables, list ? [list] : []),
    [key]: variableId,
  })
}

export function unbindVariable(graph: GraphCore, nodeId: NodeId, key: string): void {
  const node = graph.getNode(nodeId)
  // Without this check, unbinding a key that isn't bound would still record an edit and emit an
  // event.
  if (node && Object.hasOwn(node.boundVariables, key))
    setBindings(graph, node, omitKeys(node.boundVariables, [key]))
}

export function removeBindingsTo(graph: GraphCore, variableId: string): void {
  const isBound = ({ boundVariables }: SceneNode) =>
    Object.values(boundVariables).includes(variableId)
  // Components come first, or their instances would seem to differ from them.
  const depthOf = (node: SceneNode) => enclosingInstances(graph, node.id).length
  const nodes = [...graph.nodes.values()].filter(isBound)
  for (const node of nodes.sort((a, b) => depthOf(a) - depthOf(b))) {
    const { boundVariables } = node
    // One variable may be bound to several fields of a node. Collecting the keys first removes
    // them in one write, with one event per node.
    const keys = Object.keys(boundVariables).filter((key) => boundVariables[key] === variableId)
    setBindings(graph, node, omitKeys(boundVariables, keys))
  }
}
