/*
 * Links the binding keys of a scene node to the kiwi `VariableField` codes, in both directions.
 * VARIABLE_FIELD_MAP extends the numeric table, and BINDING_KEYS is its inverse, built once when
 * the module loads. Imports go from a kiwi entry through the inverse map to a field and variable
 * id, and variableValuePatch then turns a number into a change to the node.
 */
import { clamp } from '../../../document/records/clamp'
import type { NodeChanges } from '../../../document/records/scene-node'
import { type GuidText, guidRefToString } from '../../kiwi/guid'
import type { VariableDataMapEntry } from '../../kiwi/values'

/**
 * Membership here also decides what variableValuePatch may copy unchanged onto a node, so a key
 * belongs here only if its number needs no conversion.
 */
const NUMERIC_BINDABLE_FIELDS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    cornerRadius: 'CORNER_RADIUS',
    topLeftRadius: 'RECTANGLE_TOP_LEFT_CORNER_RADIUS',
    topRightRadius: 'RECTANGLE_TOP_RIGHT_CORNER_RADIUS',
    bottomLeftRadius: 'RECTANGLE_BOTTOM_LEFT_CORNER_RADIUS',
    bottomRightRadius: 'RECTANGLE_BOTTOM_RIGHT_CORNER_RADIUS',
    strokeWeight: 'STROKE_WEIGHT',
    borderTopWeight: 'BORDER_TOP_WEIGHT',
    borderBottomWeight: 'BORDER_BOTTOM_WEIGHT',
    borderLeftWeight: 'BORDER_LEFT_WEIGHT',
    borderRightWeight: 'BORDER_RIGHT_WEIGHT',
    itemSpacing: 'STACK_SPACING',
    paddingLeft: 'STACK_PADDING_LEFT',
    paddingTop: 'STACK_PADDING_TOP',
    paddingRight: 'STACK_PADDING_RIGHT',
    paddingBottom: 'STACK_PADDING_BOTTOM',
    counterAxisSpacing: 'STACK_COUNTER_SPACING',
    gridRowGap: 'GRID_ROW_GAP',
    gridColumnGap: 'GRID_COLUMN_GAP',
    width: 'WIDTH',
    height: 'HEIGHT',
    minWidth: 'MIN_WIDTH',
    maxWidth: 'MAX_WIDTH',
    minHeight: 'MIN_HEIGHT',
    maxHeight: 'MAX_HEIGHT',
    x: 'X_POSITION',
    y: 'Y_POSITION',
    rotation: 'ROTATION',
    fontSize: 'FONT_SIZE',
    letterSpacing: 'LETTER_SPACING',
    lineHeight: 'LINE_HEIGHT',
  }),
)

/** The kiwi `VariableField` by binding key. */
export const VARIABLE_FIELD_MAP: ReadonlyMap<string, string> = new Map([
  ...NUMERIC_BINDABLE_FIELDS,
  ['visible', 'VISIBLE'],
  ['opacity', 'OPACITY'],
  ['fontFamily', 'FONT_FAMILY'],
])

/**
 * The codes in VARIABLE_FIELD_MAP are distinct, so no key is lost; with a repeated code the later
 * key would win. The key type admits undefined so that an entry without a variableField can be
 * looked up and simply finds nothing.
 */
const BINDING_KEYS = new Map<string | undefined, string>(
  Array.from(VARIABLE_FIELD_MAP, ([key, variableField]) => [variableField, key]),
)

export function bindingKeyOf({ variableField }: VariableDataMapEntry): string | undefined {
  return BINDING_KEYS.get(variableField)
}

/**
 * Index 0 of the fills gives "fills/0/color".
 */
export function paintBindingKey(list: 'fills' | 'strokes', index: number): string {
  return `${list}/${index}/color`
}

export function importVariableConsumption(
  entry: VariableDataMapEntry,
): { field: string; variableId: GuidText } | undefined {
  const field = bindingKeyOf(entry)
  const variableId = guidRefToString(entry.variableData?.value?.alias)
  // Half a binding is of no use: an unknown field or a missing alias gives undefined for the whole
  // entry.
  return field && variableId ? { field, variableId } : undefined
}

/** What a number variable sets on the node that binds it. Opacity variables hold percent. */
export function variableValuePatch(field: string, value: number): NodeChanges | undefined {
  // 45 becomes 0.45, and 150 ends at 1. Opacity is handled before the numeric lookup because it is
  // not in that table.
  if (field === 'opacity') return { opacity: clamp(value / 100, 0, 1) }
  return NUMERIC_BINDABLE_FIELDS.has(field) ? { [field]: value } : undefined
}
