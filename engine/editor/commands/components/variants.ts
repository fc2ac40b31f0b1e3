import type { ComponentPropertyDefinition } from '../../../document/records/component-fields'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { getComponentSetPropertyDefs } from './property-definitions'

/** Variants that have the same value for every variant property. */
interface VariantConflict {
  values: Record<string, string>
  componentIds: NodeId[]
}

/** The set's variants in child order; empty unless the id names a component set. */
function variantsOf({ graph }: EditorCommandContext, setId: NodeId): SceneNode[] {
  if (graph.getNode(setId)?.type !== 'COMPONENT_SET') return []
  return graph.getChildren(setId).filter((child) => child.type === 'COMPONENT')
}

function variantDefinitionsOf(
  context: EditorCommandContext,
  setId: NodeId,
): ComponentPropertyDefinition[] {
  return getComponentSetPropertyDefs(context, setId).filter(({ type }) => type === 'VARIANT')
}

export function variantValueOf(
  { componentPropertyValues: values }: SceneNode,
  name: string,
): string | undefined {
  // A user may name a property "constructor".
  return Object.hasOwn(values, name) ? values[name] : undefined
}

function compareVariantPosition(a: SceneNode, b: SceneNode): number {
  return a.y - b.y || a.x - b.x || a.name.localeCompare(b.name)
}

/** The values that the variants have, by property name. */
export function collectVariantOptions(
  context: EditorCommandContext,
  setId: NodeId,
): Map<string, Set<string>> {
  const options = new Map<string, Set<string>>()
  for (const variant of variantsOf(context, setId)) {
    for (const [name, value] of Object.entries(variant.componentPropertyValues))
      options.set(name, (options.get(name) ?? new Set<string>()).add(value))
  }
  return options
}

/** The topmost, then leftmost, variant that has all of the values. */
export function findVariantByValues(
  context: EditorCommandContext,
  setId: NodeId,
  values: Readonly<Record<string, string>>,
): SceneNode | undefined {
  const wanted = Object.entries(values)
  return variantsOf(context, setId)
    .sort(compareVariantPosition)
    .find((variant) => wanted.every(([name, value]) => variantValueOf(variant, name) === value))
}

/** The variant with the default values, else the topmost, then leftmost, one. */
export function getDefaultVariantForComponentSet(
  context: EditorCommandContext,
  setId: NodeId,
): SceneNode | undefined {
  const defaults = variantDefinitionsOf(context, setId)
    .filter(({ defaultValue }) => defaultValue !== '')
    .map(({ name, defaultValue }) => [name, defaultValue])
  return (
    findVariantByValues(context, setId, Object.fromEntries(defaults)) ??
    findVariantByValues(context, setId, {})
  )
}

/** Finds variants with identical values. A missing value counts as an empty string. */
export function getComponentSetVariantConflicts(
  context: EditorCommandContext,
  setId: NodeId,
): VariantConflict[] {
  const names = variantDefinitionsOf(context, setId).map(({ name }) => name)
  const groups = new Map<string, VariantConflict>()
  for (const variant of variantsOf(context, setId)) {
    const entries = names.map((name) => [name, variantValueOf(variant, name) ?? ''] as const)
    const key = JSON.stringify(entries)
    const group: VariantConflict = groups.get(key) ?? {
      values: Object.fromEntries(entries),
      componentIds: [],
    }
    group.componentIds.push(variant.id)
    groups.set(key, group)
  }
  return [...groups.values()].filter(({ componentIds }) => componentIds.length > 1)
}
