import {
  mainComponentOf,
  originalIdOf,
  ownerOf,
  ownerOfContent,
} from '../../../document/graph/instance-links'
import { removedOriginals } from '../../../document/graph/own-edits'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { descendantsOf, enclosingInstances } from '../../../document/graph/traversal'
import { definedEntries, isEmpty, omitKeys } from '../../../document/records/plain-data'
import { invalidatedRawFields } from '../../../document/records/raw-fields'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { type GUID, guidPathToString, parseStrictGuid } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { ComponentPropAssignment } from '../../kiwi/values'
import { assignedProperties } from '../instances/component-properties'
import { swapUpdates } from '../instances/swap-instance'
import { resolveMainComponent } from '../values/main-component'
import { nonEmpty } from '../values/non-empty'
import { differingProps } from './content-edits'
import { type ContentCopy, serializeDerivedData } from './derived-data'
import { assignExportGuid, type FigExportContext } from './export-context'
import { encodeRawList } from './raw-fields'
import { showVariableColors } from './variables'

const TEXT_OVERRIDE_SUFFIX = ':text'
const STYLE_FIELDS = [
  'styleIdForFill',
  'styleIdForStrokeFill',
  'styleIdForText',
  'styleIdForEffect',
] as const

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
  const copies = findContentCopies(context, node)
  return definedEntries({
    symbolData: buildSymbolData(context, node, node.componentId, copies),
    componentPropAssignments: nonEmpty(assignments),
    derivedSymbolData: nonEmpty(serializeDerivedData(context, node, copies)),
    derivedSymbolDataLayoutVersion: fig.derivedSymbolDataLayoutVersion ?? undefined,
  })
}

function findContentCopies(context: FigExportContext, instance: SceneNode): ContentCopy[] {
  return descendantsOf(context.graph, instance.id).flatMap((copy) => {
    const original = readOriginalOf(context.graph, instance, copy)
    const guids = original && overridePathOf(context, instance, copy)
    return guids ? [{ copy, original, guids }] : []
  })
}

/**
 * The node that a reader copies. A nested instance and its content are copies of those in the outer
 * component, but written alone it is filled from its own component.
 */
function readOriginalOf(
  graph: SceneGraph,
  instance: SceneNode,
  copy: SceneNode,
): SceneNode | undefined {
  const original = sourceOf(graph, copy)
  const owner = ownerOf(graph, copy)
  const isOwn = !owner || owner.id === instance.id || graph.isDescendant(owner.id, instance.id)
  const outer = isOwn ? undefined : sourceOf(graph, instance)
  return outer && original ? readOriginalOf(graph, outer, original) : original
}

function buildSymbolData(
  context: FigExportContext,
  instance: SceneNode,
  componentId: string,
  copies: readonly ContentCopy[],
): NodeChange['symbolData'] {
  const symbolID = assignExportGuid(context, resolveMainComponent(context.graph, componentId))
  if (!symbolID) return undefined
  const { uniformScaleFactor } = instance.source.fig
  const overrides = liveSymbolOverrides(context, instance)
  // A paste doesn't find shared styles, so it needs the values that they gave.
  const styledPaths = new Set(overrides.filter(hasSharedStyle).map(pathOf))
  const changedCopies = copies.filter(
    ({ copy, guids }) =>
      !instance.source.format ||
      isEditedSinceImport(context.graph, copy) ||
      styledPaths.has(guidPathToString(guids)),
  )
  mergeSymbolOverrides(overrides, contentEdits(context, instance, changedCopies))
  mergeSymbolOverrides(overrides, textOverridesToSymbolOverrides(context, instance))
  const copiesByPath = new Map(copies.map(({ guids, copy }) => [guidPathToString(guids), copy]))
  for (const override of overrides) {
    const copy = copiesByPath.get(pathOf(override))
    if (copy) showVariableColors(context.graph, copy, override)
  }
  return definedEntries({
    symbolID,
    symbolOverrides: nonEmpty(overrides),
    uniformScaleFactor: uniformScaleFactor ?? undefined,
  })
}

/** An override of the instance itself must not bring back a value that an edit removed. */
function liveSymbolOverrides(context: FigExportContext, instance: SceneNode): NodeChange[] {
  const { fig, editedFields } = instance.source
  const component = mainComponentOf(context.graph, instance)
  const componentKeys = [component?.overrideKey, component?.source.id]
  const stale = [...invalidatedRawFields(editedFields)] as (keyof NodeChange)[]
  return encodeRawList<NodeChange>(fig.symbolOverrides, context).map((override) =>
    componentKeys.includes(pathOf(override)) ? omitKeys(override, stale) : override,
  )
}

function hasSharedStyle(override: NodeChange): boolean {
  return STYLE_FIELDS.some((field) => override[field])
}

/** How the copies differ from their originals, and what was deleted from the instance. */
function contentEdits(
  context: FigExportContext,
  instance: SceneNode,
  copies: readonly ContentCopy[],
): NodeChange[] {
  const { graph } = context
  const edits: NodeChange[] = []
  for (const { copy, original, guids } of copies) {
    const component = mainComponentOf(graph, copy)
    const swappedTo = component === mainComponentOf(graph, original) ? undefined : component
    const inherited = swappedTo
      ? { ...original, ...swapUpdates(graph, original, swappedTo) }
      : original
    const props = differingProps(context, copy, inherited)
    const assigned = assignedChanges(graph, copy, original)
    if (!isEmpty(assigned))
      Object.assign(props, differingProps(context, copy, { ...inherited, ...assigned }))
    if (swappedTo) props.overriddenSymbolID = assignExportGuid(context, swappedTo.id)
    if (!isEmpty(props)) edits.push({ guidPath: { guids }, ...props })
  }
  // The format can only hide a layer that was deleted from an instance.
  for (const guids of removedPaths(context, instance))
    edits.push({ guidPath: { guids }, visible: false })
  return edits
}

/** The paths of deleted layers. A nested instance lacks those deleted from its original, too. */
function removedPaths(context: FigExportContext, instance: SceneNode): GUID[][] {
  const { graph } = context
  const owner = ownerOfContent(graph, instance)
  if (!owner) return []
  const source = owner.id === instance.id ? undefined : sourceOf(graph, instance)
  const paths = removedOriginals(graph, owner).flatMap((original) => {
    if (source && !graph.isDescendant(original.id, source.id)) return []
    const guids = overridePathOf(context, source ?? instance, original)
    return guids ? [guids] : []
  })
  return source ? [...paths, ...removedPaths(context, source)] : paths
}

/** What a swapped instance took over from its previous content is new to the file, too. */
function isEditedSinceImport(graph: SceneGraph, copy: SceneNode): boolean {
  const isSwapped = ownerOf(graph, copy)?.source.editedFields.includes('componentId')
  return isSwapped || copy.source.editedFields.length > 0
}

/** What the original takes from the property values of the instance around the copy. */
function assignedChanges(graph: SceneGraph, copy: SceneNode, original: SceneNode): NodeChanges {
  const [instance] = enclosingInstances(graph, copy.parentId ?? '')
  const component = instance && mainComponentOf(graph, instance)
  if (!component) return {}
  return assignedProperties(graph, original, component, instance.componentPropertyAssignments)
    .changes
}

export function textOverridesToSymbolOverrides(
  context: FigExportContext,
  instance: SceneNode,
): NodeChange[] {
  const { graph } = context
  return Object.entries(instance.overrides).flatMap(([key, characters]) => {
    if (!key.endsWith(TEXT_OVERRIDE_SUFFIX) || typeof characters !== 'string') return []
    const id = key.slice(0, -TEXT_OVERRIDE_SUFFIX.length)
    const text = graph.getNode(id)
    // A text that shows its override is among the edits above.
    if (!text || text.text === characters || !graph.isDescendant(id, instance.id)) return []
    const guids = overridePathOf(context, instance, text)
    return guids ? [{ guidPath: { guids }, textData: { characters } }] : []
  })
}

/** One GUID for each nested instance on the way from the instance to the node, then the node's. */
function overridePathOf(
  context: FigExportContext,
  instance: SceneNode,
  node: SceneNode,
): GUID[] | undefined {
  const { graph } = context
  const guids: GUID[] = []
  for (const step of [node, ...enclosingInstances(graph, node.parentId ?? '')]) {
    if (step.id === instance.id) break
    const original = originalOf(graph, step)
    const guid =
      original && (parseStrictGuid(original.overrideKey) ?? assignExportGuid(context, original.id))
    if (!guid) return undefined
    guids.unshift(guid)
  }
  return guids
}

/**
 * The component's node that `copy` was cloned from, directly or through other clones. Undefined if
 * it stands for a layer that was added to an instance.
 */
export function originalOf(graph: SceneGraph, copy: SceneNode): SceneNode | undefined {
  const visited = new Set<SceneNode>()
  let node: SceneNode | undefined = copy
  while (node && enclosingInstances(graph, node.parentId ?? '').length > 0) {
    if (visited.has(node)) return undefined
    visited.add(node)
    node = sourceOf(graph, node)
  }
  return node
}

/** The node that this one was copied from, also after a swap. */
function sourceOf(graph: SceneGraph, node: SceneNode): SceneNode | undefined {
  const owner = ownerOf(graph, node)
  return owner && graph.getNode(originalIdOf(graph, owner, node) ?? '')
}

function pathOf({ guidPath }: NodeChange): string {
  return guidPathToString(guidPath?.guids ?? [])
}

/** An addition is merged into the last override with its path, or else appended. */
export function mergeSymbolOverrides(
  overrides: NodeChange[],
  additions: readonly NodeChange[],
): void {
  const indices = new Map(overrides.map((override, index) => [pathOf(override), index]))
  for (const addition of additions) {
    const path = pathOf(addition)
    const index = path ? indices.get(path) : undefined
    if (index === undefined) overrides.push(addition)
    else overrides[index] = { ...overrides[index], ...addition }
  }
}
