/*
 * Builds the symbol part of an instance's message: the component it points at, the overrides that
 * set its content apart, and the derived data. The content copies are looked up once and serve
 * both the overrides and the derived data. Overrides start as the kept raw ones, then take in
 * content edits, then text overrides, and last the shown variable colors. They are matched by the
 * string form of their GUID path, and a later step replaces the fields of an earlier one.
 */
import { mainComponentOf } from '../../../document/graph/instance-links'
import { definedEntries, omitKeys, valuesEqual } from '../../../document/records/plain-data'
import { invalidatedRawFields } from '../../../document/records/raw-fields'
import type { SceneNode } from '../../../document/records/scene-node'
import { guidPathToString } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { ComponentPropAssignment } from '../../kiwi/values'
import { pathKeyOf } from '../instances/stored-overrides'
import { resolveMainComponent } from '../values/main-component'
import { nonEmpty } from '../values/non-empty'
import { type ContentCopy, findContentCopies, overridePathOf } from './content-copies'
import { contentEdits, isEditedSinceImport } from './content-edits'
import { serializeDerivedData } from './derived-data'
import { assignExportGuid, type FigExportContext } from './export-context'
import { encodeRawList } from './raw-fields'
import { showVariableColors } from './variables'

const TEXT_OVERRIDE_SUFFIX = ':text'
const LINK_FIELDS = [
  'styleIdForFill',
  'styleIdForStrokeFill',
  'styleIdForText',
  'styleIdForEffect',
  'variableConsumptionMap',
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

function buildSymbolData(
  context: FigExportContext,
  instance: SceneNode,
  componentId: string,
  copies: readonly ContentCopy[],
): NodeChange['symbolData'] {
  // Overrides mean nothing without a component to apply them to, so a missing GUID drops the whole
  // symbol data.
  const symbolID = assignExportGuid(context, resolveMainComponent(context.graph, componentId))
  if (!symbolID) return undefined
  const { uniformScaleFactor } = instance.source.fig
  const copiesByPath = new Map(copies.map(({ guids, copy }) => [guidPathToString(guids), copy]))
  // The unfiltered list stays at hand because its length shows below whether any path was dropped.
  const stored = liveSymbolOverrides(context, instance)
  // A path may name a layer of a component that the instance had before, which isn't written.
  const overrides = stored.filter(
    (override) => copiesByPath.has(pathOf(override)) || isForInstance(context, instance, override),
  )
  // A paste doesn't find shared styles and variables, so it needs the values that they gave.
  const linkedPaths = new Set(overrides.filter(hasLinkedValues).map(pathOf))
  // Without a source format, or once a stored override was dropped, every copy qualifies: with 5
  // stored and 4 kept, 4 < 5 holds for each of them. Otherwise a copy needs a reason of its own:
  // an edit since the import, linked values at its path, or other variable colors.
  const changedCopies = copies.filter(
    ({ copy, original, guids }) =>
      !instance.source.format ||
      overrides.length < stored.length ||
      isEditedSinceImport(context.graph, copy) ||
      linkedPaths.has(guidPathToString(guids)) ||
      hasOtherVariableColors(context, copy, original),
  )
  // Content edits go in before text overrides. Each call indexes the list anew, so a text override
  // can merge into an entry that a content edit has just appended.
  mergeSymbolOverrides(overrides, contentEdits(context, instance, changedCopies))
  mergeSymbolOverrides(overrides, textOverridesToSymbolOverrides(context, instance))
  // This comes after both merges so that paints they brought in are recolored too. It writes into
  // the override objects, which `encodeRawList` has built anew, so the kept raw values don't
  // change.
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

/** Whether the two take other colors from the same variables, because their modes differ. */
function hasOtherVariableColors(
  { graph }: FigExportContext,
  copy: SceneNode,
  original: SceneNode,
): boolean {
  return Object.entries(copy.boundVariables).some(([field, variableId]) => {
    // A layer bound to another variable than its original differs by its binding, not by its mode,
    // so it doesn't count here.
    if (original.boundVariables[field] !== variableId) return false
    const [shown, inherited] = [copy, original].map(({ id }) =>
      graph.resolveColorVariableForNode(id, variableId),
    )
    return !valuesEqual(shown, inherited)
  })
}

/** An override of the instance itself must not bring back a value that an edit removed. */
function liveSymbolOverrides(context: FigExportContext, instance: SceneNode): NodeChange[] {
  const { fig, editedFields } = instance.source
  // The instance's edits concern its own fields only, so overrides of layers inside it keep all of
  // theirs.
  const stale = [...invalidatedRawFields(editedFields)] as (keyof NodeChange)[]
  return encodeRawList<NodeChange>(fig.symbolOverrides, context).map((override) =>
    isForInstance(context, instance, override) ? omitKeys(override, stale) : override,
  )
}

/** Whether the path ends at the instance's own component. */
function isForInstance(
  { graph }: FigExportContext,
  instance: SceneNode,
  override: NodeChange,
): boolean {
  return pathOf(override) === pathKeyOf(mainComponentOf(graph, instance))
}

function hasLinkedValues(override: NodeChange): boolean {
  return LINK_FIELDS.some((field) => override[field])
}

export function textOverridesToSymbolOverrides(
  context: FigExportContext,
  instance: SceneNode,
): NodeChange[] {
  const { graph } = context
  return Object.entries(instance.overrides).flatMap(([key, characters]) => {
    if (!key.endsWith(TEXT_OVERRIDE_SUFFIX) || typeof characters !== 'string') return []
    // A key is a node id plus the suffix: "12:7:text" gives the id "12:7".
    const id = key.slice(0, -TEXT_OVERRIDE_SUFFIX.length)
    const text = graph.getNode(id)
    // A text that shows its override is among the edits above.
    if (!text || text.text === characters || !graph.isDescendant(id, instance.id)) return []
    const guids = overridePathOf(context, instance, text)
    return guids ? [{ guidPath: { guids }, textData: { characters } }] : []
  })
}

function pathOf({ guidPath }: NodeChange): string {
  return guidPathToString(guidPath?.guids ?? [])
}

/** An addition is merged into the last override with its path, or else appended. */
export function mergeSymbolOverrides(
  overrides: NodeChange[],
  additions: readonly NodeChange[],
): void {
  // When a path occurs more than once, the map keeps its last index: paths p, q, p give p the
  // index 2. Merging replaces whole fields, so a new `textData` drops everything that the old one
  // held.
  const indices = new Map(overrides.map((override, index) => [pathOf(override), index]))
  for (const addition of additions) {
    const path = pathOf(addition)
    // An addition whose path string is empty can't be matched and is appended.
    const index = path ? indices.get(path) : undefined
    if (index === undefined) overrides.push(addition)
    else overrides[index] = { ...overrides[index], ...addition }
  }
}
