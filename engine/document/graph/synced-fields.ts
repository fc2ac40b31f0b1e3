import { copyEffects, copyPaints, copyStrokes } from '../records/paint'
import type { NodeChanges, NodeFields, SceneNode } from '../records/scene-node'
import { copyStyleRuns } from '../records/text-style'

/** The fields that flow from a component into its instances unless they are overridden. */
export const INSTANCE_SYNCED_FIELDS = [
  'width',
  'height',
  'minWidth',
  'maxWidth',
  'minHeight',
  'maxHeight',
  'fills',
  'strokes',
  'effects',
  'opacity',
  'cornerRadius',
  'topLeftRadius',
  'topRightRadius',
  'bottomRightRadius',
  'bottomLeftRadius',
  'independentCorners',
  'layoutMode',
  'layoutDirection',
  'layoutWrap',
  'primaryAxisAlign',
  'counterAxisAlign',
  'primaryAxisSizing',
  'counterAxisSizing',
  'itemSpacing',
  'counterAxisSpacing',
  'paddingTop',
  'paddingRight',
  'paddingBottom',
  'paddingLeft',
  'gridTemplateColumns',
  'gridTemplateRows',
  'gridColumnGap',
  'gridRowGap',
  'gridPosition',
  'clipsContent',
  'independentStrokeWeights',
  'borderTopWeight',
  'borderRightWeight',
  'borderBottomWeight',
  'borderLeftWeight',
  'boundVariables',
  'variableModes',
] as const

/** Further synced fields, which apply only to the nodes inside an instance. */
export const INSTANCE_CHILD_TEXT_FIELDS = [
  'name',
  'text',
  'fontSize',
  'fontWeight',
  'fontFamily',
  'textDirection',
] as const

// These fields have their own copy functions: nearly every node has them, and structuredClone is
// far slower.
const COPY_BY_FIELD: {
  [Field in keyof NodeFields]?: (value: NodeFields[Field]) => NodeFields[Field]
} = {
  fills: copyPaints,
  strokes: copyStrokes,
  effects: copyEffects,
  styleRuns: copyStyleRuns,
  boundVariables: (bindings) => ({ ...bindings }),
  variableModes: (modes) => ({ ...modes }),
}

/** Writes an independent copy of one field of `source` into `target`. */
export function copyFieldValue<Field extends keyof NodeFields>(
  target: NodeChanges,
  source: NodeFields,
  field: Field,
): void {
  const value = source[field]
  const copy = COPY_BY_FIELD[field]
  if (copy) target[field] = copy(value)
  else target[field] = typeof value === 'object' && value !== null ? structuredClone(value) : value
}

export function copyFieldValues(
  source: SceneNode,
  fields: Iterable<keyof NodeFields>,
): NodeChanges {
  const copies: NodeChanges = {}
  for (const field of fields) copyFieldValue(copies, source, field)
  return copies
}

export function copyInstanceSyncedFields(node: SceneNode): NodeChanges {
  return copyFieldValues(node, INSTANCE_SYNCED_FIELDS)
}
