import { definedEntries } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import { guidPathToString, parseStrictGuid } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { ComponentPropAssignment } from '../../kiwi/values'
import { resolveMainComponent } from '../values/main-component'
import { nonEmpty } from '../values/non-empty'
import { assignExportGuid, type FigExportContext } from './export-context'
import { encodeRawList } from './raw-fields'

const TEXT_OVERRIDE_SUFFIX = ':text'

export function serializeInstanceSymbolData(
  context: FigExportContext,
  node: SceneNode,
): NodeChange {
  if (node.type !== 'INSTANCE' || !node.componentId) return {}
  const { fig, editedFields } = node.source
  // Edited assignments have been written from the node's own field.
  const assignments = editedFields.includes('componentPropertyAssignments')
    ? []
    : encodeRawList<ComponentPropAssignment>(fig.componentPropAssignments, context)
  return definedEntries({
    symbolData: buildSymbolData(context, node, node.componentId),
    componentPropAssignments: nonEmpty(assignments),
    derivedSymbolData: nonEmpty(encodeRawList<NodeChange>(fig.derivedSymbolData, context)),
    derivedSymbolDataLayoutVersion: fig.derivedSymbolDataLayoutVersion ?? undefined,
  })
}

function buildSymbolData(
  context: FigExportContext,
  instance: SceneNode,
  componentId: string,
): NodeChange['symbolData'] {
  const symbolID = assignExportGuid(context, resolveMainComponent(context.graph, componentId))
  if (!symbolID) return undefined
  const { symbolOverrides, uniformScaleFactor } = instance.source.fig
  const overrides = encodeRawList<NodeChange>(symbolOverrides, context)
  mergeSymbolOverrides(overrides, textOverridesToSymbolOverrides(context, instance))
  return definedEntries({
    symbolID,
    symbolOverrides: nonEmpty(overrides),
    uniformScaleFactor: uniformScaleFactor ?? undefined,
  })
}

export function textOverridesToSymbolOverrides(
  context: FigExportContext,
  instance: SceneNode,
): NodeChange[] {
  const { graph } = context
  return Object.entries(instance.overrides).flatMap(([key, characters]) => {
    if (!key.endsWith(TEXT_OVERRIDE_SUFFIX) || typeof characters !== 'string') return []
    const id = key.slice(0, -TEXT_OVERRIDE_SUFFIX.length)
    const original = graph.getMainComponent(id)
    if (!original || !graph.isDescendant(id, instance.id)) return []
    const guid = parseStrictGuid(original.overrideKey) ?? assignExportGuid(context, original.id)
    return guid ? [{ guidPath: { guids: [guid] }, textData: { characters } }] : []
  })
}

/** An addition replaces the text of the last override with its path, or else is appended. */
export function mergeSymbolOverrides(
  overrides: NodeChange[],
  additions: readonly NodeChange[],
): void {
  const pathOf = ({ guidPath }: NodeChange) => guidPathToString(guidPath?.guids ?? [])
  for (const addition of additions) {
    const path = pathOf(addition)
    const index = path ? overrides.findLastIndex((override) => pathOf(override) === path) : -1
    if (index < 0) overrides.push(addition)
    else overrides[index] = { ...overrides[index], textData: addition.textData }
  }
}
