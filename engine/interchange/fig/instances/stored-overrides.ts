import { originalIdOf, ownerOf } from '../../../document/graph/instance-links'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { SceneNode } from '../../../document/records/scene-node'
import { type GuidText, guidToString, guidValueToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import { importPropAssignments } from '../import/component-fields'

/** What an instance's change stores for the instance or for one node inside it. */
export interface StoredOverrides {
  /** In file order: a later override wins. */
  overrides?: NodeChange[]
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
    let entry = root
    for (const guid of guidPath?.guids?.map(guidToString) ?? []) {
      entry.below ??= new Map()
      const next = entry.below.get(guid) ?? {}
      entry.below.set(guid, next)
      entry = next
    }
    return entry
  }
  for (const override of change.symbolData?.symbolOverrides ?? []) {
    const entry = entryAt(override)
    entry.overrides ??= []
    entry.overrides.push(override)
    entry.assignments = {
      ...entry.assignments,
      ...importPropAssignments(override, propertyDefaults),
    }
    entry.swapGuid = guidValueToString(override.overriddenSymbolID) ?? entry.swapGuid
  }
  for (const derived of change.derivedSymbolData ?? []) entryAt(derived).derived = derived
  return root
}

/** The overrides for the copy of a component's node. */
export function overridesFor(
  graph: SceneGraph,
  stored: StoredOverrides | undefined,
  original: SceneNode,
): StoredOverrides | undefined {
  if (!stored?.below) return undefined
  const imported = importedOriginalOf(graph, original)
  return (
    stored.below.get(imported?.overrideKey ?? '') ?? stored.below.get(imported?.source.id ?? '')
  )
}

/** The imported node that a node stands for: itself, or the one that it was copied from. */
function importedOriginalOf(graph: SceneGraph, node: SceneNode): SceneNode | undefined {
  if (node.source.id) return node
  const owner = ownerOf(graph, node)
  const original = owner && graph.getNode(originalIdOf(graph, owner, node) ?? '')
  return original && importedOriginalOf(graph, original)
}
