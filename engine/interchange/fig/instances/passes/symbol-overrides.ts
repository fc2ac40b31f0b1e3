/*
 * Applies the overrides that imported instances store to the nodes that their paths lead to. For
 * each one, `applySymbolOverrides` resolves the path, has `overrideFromSymbolOverride` build the
 * swap and the props, and writes them with `applyOverride` before it goes on. That order matters,
 * since a swap can create the nodes that a later path names. Corner radii bound to variables are
 * looked up separately and laid over the converted props.
 */
import type { NodeId } from '../../../../document/records/node-id'
import { isEmpty, omitKeys } from '../../../../document/records/plain-data'
import type { NodeChanges } from '../../../../document/records/scene-node'
import { type GuidText, guidValueToString } from '../../../kiwi/guid'
import type { NodeChange } from '../../../kiwi/node-change'
import { applySharedStyles } from '../../import/shared-styles'
import { resolveVariableRef } from '../../values/asset-keys'
import { oneOf } from '../../values/enums'
import { bindingKeyOf } from '../../values/variable-fields'
import { applyOverride, type InstanceOverride } from '../apply-override'
import { type InstanceResolutionContext, importedInstances } from '../context'
import { resolveOverridePath } from '../override-path'
import { symbolOverrideProps } from './symbol-override-props'

const MAX_ALIAS_DEPTH = 10
const CORNER_FIELDS = [
  'topLeftRadius',
  'topRightRadius',
  'bottomLeftRadius',
  'bottomRightRadius',
] as const

/** Applies each override before it resolves the next one's path. Returns the targets. */
export function applySymbolOverrides(
  context: InstanceResolutionContext,
  { withSwaps }: { withSwaps: boolean },
): Set<NodeId> {
  // Starts without entries from an earlier pass, as swaps may have changed what they say.
  context.componentIdRoot.clear()
  const targetIds = new Set<NodeId>()
  for (const [instanceId, change] of importedInstances(context)) {
    for (const symbolOverride of change.symbolData?.symbolOverrides ?? []) {
      const guids = symbolOverride.guidPath?.guids
      const targetId = guids?.length ? resolveOverridePath(context, instanceId, guids) : undefined
      // The instance's own change takes precedence over an override that targets the instance.
      const isSelf = targetId === instanceId
      if (!targetId || (isSelf && context.kiwiPropertyNodes.has(instanceId))) continue
      const override = overrideFromSymbolOverride(context, targetId, symbolOverride)
      if (!override) continue
      // If the instance's own change stores a size, an override on the instance itself may still
      // set its opacity, for example, but not its width or height.
      if (isSelf && change.size) override.props &&= omitKeys(override.props, ['width', 'height'])
      // Without swaps, an override that holds nothing else is skipped below and its target is not
      // returned.
      if (!withSwaps) override.swapComponentId = undefined
      if (!override.swapComponentId && !override.props) continue
      targetIds.add(targetId)
      applyOverride(context, override)
    }
  }
  return targetIds
}

export function overrideFromSymbolOverride(
  context: InstanceResolutionContext,
  targetId: NodeId,
  symbolOverride: NodeChange,
): InstanceOverride | undefined {
  const swapGuid = guidValueToString(symbolOverride.overriddenSymbolID)
  const swapComponentId = context.guidToNodeId.get(swapGuid ?? '')
  // `applySharedStyles` writes into the object that it gets, so it works on a copy and leaves the
  // imported change as it was.
  const styled = { ...symbolOverride }
  applySharedStyles(context.changeMap, styled)
  const props = symbolOverrideProps(styled)
  // Has to follow the conversion, so that a variable's radius replaces the number stored for that
  // corner.
  applyCornerRadiusVariables(context, styled, props)
  if (!isEmpty(props)) return { targetId, swapComponentId, props }
  return swapComponentId ? { targetId, swapComponentId } : undefined
}

export function applyCornerRadiusVariables(
  context: InstanceResolutionContext,
  override: NodeChange,
  props: NodeChanges,
): void {
  for (const entry of override.variableConsumptionMap?.entries ?? []) {
    const field = oneOf(bindingKeyOf(entry), CORNER_FIELDS)
    const guid = resolveVariableRef(entry.variableData?.value?.alias, context.assetRefToGuid)
    const radius = field && guid ? resolveFloatVariable(context, guid) : undefined
    // A radius of 0 is a value and is set; an unresolved variable leaves the stored number in
    // place.
    if (field && radius !== undefined) props[field] = radius
  }
}

/** The variable's value in its first mode. */
export function resolveFloatVariable(
  context: InstanceResolutionContext,
  guid: GuidText,
  depth = 0,
): number | undefined {
  // Ends alias cycles. Depths 0 to 10 are read, so a chain may span eleven variables.
  if (depth > MAX_ALIAS_DEPTH) return undefined
  const value = context.changeMap.get(guid)?.variableDataValues?.entries?.[0]?.variableData?.value
  if (value?.floatValue !== undefined) return value.floatValue
  const aliased = resolveVariableRef(value?.alias, context.assetRefToGuid)
  return aliased ? resolveFloatVariable(context, aliased, depth + 1) : undefined
}
