import { mainComponentOf, ownerOf } from '../../../document/graph/instance-links'
import { type OuterEdits, outerEditsOf } from '../../../document/graph/outer-edits'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { enclosingInstances } from '../../../document/graph/traversal'
import { withVariableColors } from '../../../document/graph/variable-colors'
import { createNodeSource } from '../../../document/records/node-source'
import { isEmpty, keysOf, pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import { assignedProperties } from '../instances/component-properties'
import { swapUpdates } from '../instances/swap-instance'
import { type ContentCopy, removedPaths } from './content-copies'
import { assignExportGuid, type FigExportContext } from './export-context'
import { serializeLayoutProps } from './layout-props'
import { serializeNodeProps } from './node-props'

/** Defaults that serializers omit. An override needs them where the original has another value. */
const OMITTED_VALUES: NodeChange = {
  locked: false,
  blendMode: 'PASS_THROUGH',
  fillPaints: [],
  strokePaints: [],
  strokeCap: 'NONE',
  strokeJoin: 'MITER',
  dashPattern: [],
  borderStrokeWeightsIndependent: false,
  effects: [],
  cornerRadius: 0,
  cornerSmoothing: 0,
  rectangleCornerRadiiIndependent: false,
  rectangleTopLeftCornerRadius: 0,
  rectangleTopRightCornerRadius: 0,
  rectangleBottomLeftCornerRadius: 0,
  rectangleBottomRightCornerRadius: 0,
  arcData: { startingAngle: 0, endingAngle: 2 * Math.PI, innerRadius: 0 },
  lineHeight: { value: 100, units: 'PERCENT' },
  leadingTrim: 'NONE',
  textCase: 'ORIGINAL',
  textDecoration: 'NONE',
  textTruncation: 'DISABLED',
  stackMode: 'NONE',
  stackWrap: 'NO_WRAP',
  stackPositioning: 'AUTO',
  stackChildPrimaryGrow: 0,
  stackChildAlignSelf: 'AUTO',
}

/** How the copies differ from their originals, and what was deleted from the instance. */
export function contentEdits(
  context: FigExportContext,
  instance: SceneNode,
  copies: readonly ContentCopy[],
): NodeChange[] {
  const { graph } = context
  const edits: NodeChange[] = []
  const outerEdits = new Map<SceneNode | undefined, OuterEdits>()
  for (const { copy, original, guids } of copies) {
    const owner = ownerOf(graph, copy)
    if (owner && !outerEdits.has(owner)) outerEdits.set(owner, outerEditsOf(graph, owner))
    const component = mainComponentOf(graph, copy)
    const swappedTo = component === mainComponentOf(graph, original) ? undefined : component
    const inherited = swappedTo
      ? { ...original, ...swapUpdates(graph, original, swappedTo) }
      : original
    // A reader may or may not apply what the properties and outer components change in the original.
    const changes = [
      assignedChanges(graph, copy, original),
      outerEdits.get(owner)?.get(original.id) ?? {},
    ]
    const props = differingProps(context, copy, inherited)
    for (const changed of changes.filter((it) => !isEmpty(it)))
      Object.assign(props, differingProps(context, copy, { ...inherited, ...changed }))
    if (swappedTo) props.overriddenSymbolID = assignExportGuid(context, swappedTo.id)
    if (!isEmpty(props)) edits.push({ guidPath: { guids }, ...props })
  }
  // The format can only hide a layer that was deleted from an instance.
  for (const guids of removedPaths(context, instance))
    edits.push({ guidPath: { guids }, visible: false })
  return edits
}

/** What a swapped instance took over from its previous content is new to the file, too. */
export function isEditedSinceImport(graph: SceneGraph, copy: SceneNode): boolean {
  const isSwapped = ownerOf(graph, copy)?.source.editedFields.includes('componentId')
  return isSwapped || copy.source.editedFields.length > 0
}

/** What the original takes from the property values of the instance around the copy. */
function assignedChanges(graph: SceneGraph, copy: SceneNode, original: SceneNode): NodeChanges {
  const [instance] = enclosingInstances(graph, copy.parentId ?? '')
  return assignedProperties(original, instance?.componentPropertyAssignments).changes
}

/** What an override stores for a copy inside an instance: the values that its original lacks. */
function differingProps(
  context: FigExportContext,
  copy: SceneNode,
  original: SceneNode,
): NodeChange {
  const own = overridableProps(context, copy)
  const inherited = overridableProps(context, original)
  return pickKeys(
    own,
    keysOf(own).filter((name) => !valuesEqual(own[name], inherited[name])),
  )
}

/**
 * Serializes the node's own fields. What is kept from an import would differ in any case: a copy
 * has none of it. The id makes the serializers write `textAutoResize` as it is.
 */
function overridableProps(context: FigExportContext, original: SceneNode): NodeChange {
  const node = {
    // A bound paint may have another color in each variable mode.
    ...withVariableColors(context.graph, original),
    source: { ...createNodeSource(), id: original.id },
  }
  return {
    ...OMITTED_VALUES,
    ...pickKeys(node, ['name', 'visible', 'opacity', 'locked']),
    ...serializeNodeProps(context, node),
    ...serializeLayoutProps(context.graph, node),
  }
}
