/*
 * Finds the numbers behind the corner radii that an override binds to variables.
 * `radiiFromVariables` picks the entries that concern a corner, and `numberInFirstMode` follows
 * each variable through its aliases. The result is a new object, and corners without a number are
 * absent from it.
 */
import type { NodeChanges } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { resolveVariableRef } from '../values/asset-keys'
import { oneOf } from '../values/enums'
import { bindingKeyOf } from '../values/variable-fields'
import type { InstanceResolutionContext } from './context'

const MAX_ALIAS_DEPTH = 10
const RADIUS_FIELDS = [
  'topLeftRadius',
  'topRightRadius',
  'bottomRightRadius',
  'bottomLeftRadius',
] as const

type VariableSource = Pick<InstanceResolutionContext, 'changeMap' | 'assetKeyMap'>

/**
 * The corner radii that an override takes from variables. It may store no numbers, and a document
 * that it is pasted into may lack the variables.
 */
export function radiiFromVariables(
  source: VariableSource,
  { variableConsumptionMap }: NodeChange,
): NodeChanges {
  const radii: NodeChanges = {}
  for (const entry of variableConsumptionMap?.entries ?? []) {
    const field = oneOf(bindingKeyOf(entry), RADIUS_FIELDS)
    const guid = resolveVariableRef(entry.variableData?.value?.alias, source.assetKeyMap)
    const radius = field && numberInFirstMode(source, guid)
    // Zero is a valid radius, hence the test for undefined. If two entries name the same corner,
    // the later number wins.
    if (field && radius !== undefined) radii[field] = radius
  }
  return radii
}

function numberInFirstMode(
  source: VariableSource,
  guid: GuidText | undefined,
  depth = 0,
): number | undefined {
  // Stops aliases that form a cycle, after eleven variables at depths 0 to 10.
  if (depth > MAX_ALIAS_DEPTH) return undefined
  const [entry] = source.changeMap.get(guid ?? '')?.variableDataValues?.entries ?? []
  const { floatValue, alias } = entry?.variableData?.value ?? {}
  // A stored number takes precedence over an alias beside it.
  if (floatValue !== undefined || !alias) return floatValue
  return numberInFirstMode(source, resolveVariableRef(alias, source.assetKeyMap), depth + 1)
}
