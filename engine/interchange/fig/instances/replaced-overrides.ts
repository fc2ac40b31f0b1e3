/*
 * Collects what surrounding components store for the content of a nested instance, in a form that
 * still applies once that content is swapped. `overridesInside` reads an imported instance's own
 * change; for a copy, `overridesInsideCopy` combines the overrides of its original with those of
 * its owner. The two call each other until they reach stored instances, and the context caches the
 * results.
 */
import { mainComponentOf, originalOf, ownerOf } from '../../../document/graph/instance-links'
import { enclosingInstances } from '../../../document/graph/traversal'
import type { SceneNode } from '../../../document/records/scene-node'
import type { GuidText } from '../../kiwi/guid'
import type { InstanceResolutionContext } from './context'
import { importedOriginalOf, locateOverrides } from './locate-overrides'
import { readInstanceOverrides, storedInstanceOf } from './stored-instance'
import { mergeOverrides, type StoredOverrides } from './stored-overrides'

/** What the components around a nested instance store for its content, for after it is swapped. */
export function replacedOverrides(
  context: InstanceResolutionContext,
  instance: SceneNode,
): StoredOverrides {
  return { below: toInherited(overridesInside(context, instance).below) }
}

/** The stored geometry is that of the replaced content. */
function toInherited(
  entries: ReadonlyMap<GuidText, StoredOverrides> = new Map(),
): Map<GuidText, StoredOverrides> {
  // Stored overrides become inherited ones at each level, while assignments and swaps stay.
  // Whatever else an entry holds, such as geometry, is left out.
  return new Map(
    Array.from(entries, ([key, { overrides, assignments, swapGuid, below }]) => [
      key,
      { inherited: overrides, assignments, swapGuid, below: toInherited(below) },
    ]),
  )
}

function overridesInside(context: InstanceResolutionContext, instance: SceneNode): StoredOverrides {
  const known = context.overridesInside.get(instance)
  if (known) return known
  const change = storedInstanceOf(context, instance)
  const stored = change
    ? readInstanceOverrides(context, instance, change)
    : overridesInsideCopy(context, instance)
  // Returning the same object each time also matters to `context.located`, which is keyed by it.
  context.overridesInside.set(instance, stored)
  return stored
}

function overridesInsideCopy(context: InstanceResolutionContext, copy: SceneNode): StoredOverrides {
  const { graph } = context
  const owner = ownerOf(graph, copy)
  const original = owner && originalOf(graph, owner, copy)
  if (!original) return {}
  let outer = overridesInside(context, owner)
  let component = mainComponentOf(graph, owner)
  const instances = enclosingInstances(graph, copy.id)
  // Goes from the instance next to the owner inwards. Each step narrows `outer` to the entry for
  // that layer, or to nothing if the owner stores none, and moves on to that layer's component.
  for (const nested of instances.slice(0, instances.indexOf(owner)).reverse()) {
    // Without a component the path cannot be followed further, so just the original's overrides
    // count.
    if (!component) return overridesInside(context, original)
    const layer = importedOriginalOf(graph, nested)
    const located = context.located.get(outer) ?? locateOverrides(context, component, outer)
    context.located.set(outer, located)
    outer = (layer && located.get(layer)) ?? {}
    component = mainComponentOf(graph, nested)
  }
  return mergeOverrides([overridesInside(context, original), outer])
}
