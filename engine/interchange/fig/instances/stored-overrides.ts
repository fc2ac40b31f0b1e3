import type { SceneNode } from '../../../document/records/scene-node'
import { type GuidText, guidToString, guidValueToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { checkNestingDepth } from '../../nesting-limit'
import { importPropAssignments } from '../import/component-fields'

/** What an instance's change stores for the instance or for one node inside it. */
export interface StoredOverrides {
  /** In file order: a later override wins. */
  overrides?: NodeChange[]
  /** Overrides that a component around the instance stores for the content before a swap. */
  inherited?: NodeChange[]
  /** Values of the instance's properties, by property id. */
  assignments?: Readonly<Record<GuidText, string>>
  /** The component that replaces the instance's own. */
  swapGuid?: GuidText
  /** The geometry as it was laid out. */
  derived?: NodeChange
  /** The nodes inside, by override key, or by GUID for those without one. */
  below?: Map<GuidText, StoredOverrides>
}

export function readStoredOverrides(
  change: NodeChange,
  propertyDefaults: ReadonlyMap<GuidText, string>,
): StoredOverrides {
  const root: StoredOverrides = { assignments: importPropAssignments(change) }
  function entryAt({ guidPath }: NodeChange): StoredOverrides {
    const guids = guidPath?.guids ?? []
    checkNestingDepth(guids.length)
    let entry = root
    for (const guid of guids.map(guidToString)) {
      entry.below ??= new Map()
      const next = entry.below.get(guid) ?? {}
      entry.below.set(guid, next)
      entry = next
    }
    return entry
  }
  for (const override of change.symbolData?.symbolOverrides ?? [])
    addOverride(entryAt(override), override, propertyDefaults)
  for (const derived of change.derivedSymbolData ?? []) entryAt(derived).derived = derived
  return root
}

function addOverride(
  entry: StoredOverrides,
  override: NodeChange,
  propertyDefaults: ReadonlyMap<GuidText, string>,
): void {
  entry.overrides ??= []
  entry.overrides.push(override)
  entry.assignments = {
    ...entry.assignments,
    ...importPropAssignments(override, propertyDefaults),
  }
  entry.swapGuid = guidValueToString(override.overriddenSymbolID) ?? entry.swapGuid
}

/** Drops what components store for the content before a swap, also for the nodes inside. */
export function withoutInherited(
  { overrides = [], derived, below }: StoredOverrides,
  propertyDefaults: ReadonlyMap<GuidText, string>,
): StoredOverrides {
  const inside = new Map<GuidText, StoredOverrides>()
  for (const [key, entry] of below ?? []) inside.set(key, withoutInherited(entry, propertyDefaults))
  const own: StoredOverrides = { derived, below: inside }
  for (const override of overrides) addOverride(own, override, propertyDefaults)
  return own
}

/** Combines what several paths store for the same layer. Later entries win. */
export function mergeOverrides(entries: readonly StoredOverrides[]): StoredOverrides {
  const [first, ...others] = entries
  if (!first || others.length === 0) return first ?? {}
  const below = new Map<GuidText, StoredOverrides[]>()
  for (const entry of entries) {
    for (const [key, inner] of entry.below ?? []) addEntry(below, key, inner)
  }
  const assignments: Record<GuidText, string> = {}
  for (const entry of entries) Object.assign(assignments, entry.assignments)
  return {
    overrides: entries.flatMap(({ overrides = [] }) => overrides),
    inherited: entries.flatMap(({ inherited = [] }) => inherited),
    assignments,
    swapGuid: entries.findLast(({ swapGuid }) => swapGuid)?.swapGuid,
    derived: entries.findLast(({ derived }) => derived)?.derived,
    below: new Map(Array.from(below, ([key, inner]) => [key, mergeOverrides(inner)])),
  }
}

/** Adds an entry to the list of a key. */
export function addEntry<Key>(
  lists: Map<Key, StoredOverrides[]>,
  key: Key,
  entry: StoredOverrides,
): void {
  const list = lists.get(key)
  if (list) list.push(entry)
  else lists.set(key, [entry])
}

/**
 * The GUID by which a path names an instance's component. Where that has an override key, its own GUID
 * may be the key of a layer in it.
 */
export function pathKeyOf(component: SceneNode | undefined): GuidText | null | undefined {
  return component?.overrideKey ?? component?.source.id
}

/** Adds what a path that ends at the instance's own component stores for the instance. */
export function withSelfOverrides(
  stored: StoredOverrides,
  component: SceneNode | undefined,
): StoredOverrides {
  const key = pathKeyOf(component)
  if (!key || !stored.below?.has(key)) return stored
  const below = new Map(stored.below)
  below.delete(key)
  return mergeOverrides([{ ...stored, below }, stored.below.get(key) ?? {}])
}
