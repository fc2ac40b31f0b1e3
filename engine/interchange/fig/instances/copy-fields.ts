/*
 * Computes the fields that a component's node gets when it is copied into an instance. The values
 * are layered: the plain copy, constraints for the new parent size, the caller's changes, the
 * stored overrides and finally the stored layout. Each layer is assigned over the previous one, so
 * the order decides which wins. Afterwards, geometry, gradients and glyphs are adapted to the
 * final size and content. The source node is read as the reference throughout, and the graph isn't
 * updated here.
 */
import { resizeGeometry } from '../../../document/geometry/resize-geometry'
import { GLYPH_AFFECTING_KEYS } from '../../../document/graph/field-sets'
import { takesSpace } from '../../../document/graph/flow-children'
import { constrainedGeometry } from '../../../document/graph/inherited-fields'
import { instanceCopyFields } from '../../../document/graph/instances'
import { descendantsOf, enclosingInstances } from '../../../document/graph/traversal'
import { withInvalidatedFields } from '../../../document/graph/update-node'
import type { FillPaint } from '../../../document/records/paint'
import {
  definedEntries,
  isEmpty,
  isRecord,
  omitKeys,
  valuesEqual,
} from '../../../document/records/plain-data'
import { readLiveRawField } from '../../../document/records/raw-fields'
import type {
  NodeChanges,
  NodeFields,
  NodeLookup,
  SceneNode,
} from '../../../document/records/scene-node'
import { applySharedStyles } from '../import/shared-styles'
import { fitLinearGradient } from '../values/gradient-transform'
import type { InstanceResolutionContext } from './context'
import { derivedSymbolUpdates } from './derived-symbol-data'
import { importedOriginalOf } from './locate-overrides'
import { radiiFromVariables } from './radius-variables'
import type { StoredOverrides } from './stored-overrides'
import { symbolOverrideProps } from './symbol-override-props'

/** The fields of a node's copy below `parent`. What the file stores wins over `changes`. */
export function copyFields(
  context: InstanceResolutionContext,
  node: SceneNode,
  parent: SceneNode,
  changes: NodeChanges,
  stored: StoredOverrides | undefined,
): { fields: NodeFields; overridden: NodeChanges; isScaledWithContent: boolean } {
  const { graph, blobs, changeMap, assetKeyMap } = context
  const overridden: NodeChanges = {}
  const fields = instanceCopyFields(node, 'fig-import')
  const { inherited = [], overrides = [], assignments = {}, derived } = stored ?? {}
  // The file stores every box that differs from the component's.
  const isInFlow = parent.layoutMode !== 'NONE' && takesSpace(node)
  // Constraints fill in for a box that the file doesn't store. A child in the flow of an auto
  // layout is placed by that layout, so they don't apply to it.
  const isConstrained = !derived?.size && !derived?.transform && !isInFlow
  const constrained = isConstrained ? constrainedGeometry(graph, node, parent) : {}
  const scaled = isEmpty(constrained) ? undefined : scaledWithContent(graph, node, parent)
  // `scaled` comes second because it replaces the ordinary constraint result. It may be undefined,
  // which `Object.assign` ignores.
  Object.assign(fields, constrained, scaled)
  if (!isEmpty(changes)) Object.assign(fields, overrideChanges(fields, changes))
  Object.assign(fields.componentPropertyAssignments, assignments)
  // Inherited overrides go first, so that the instance's own ones win. Each step sees the fields
  // as the previous one left them.
  for (const [index, override] of [...inherited, ...overrides].entries()) {
    // `applySharedStyles` writes to its argument, so it gets a copy and the stored override stays
    // as it is.
    const styled = { ...override }
    applySharedStyles(changeMap, styled, assetKeyMap)
    const props = {
      ...radiiFromVariables(context, override),
      ...symbolOverrideProps(styled, fields),
    }
    // With two inherited overrides and one own, just index 2 is reported as `overridden`. The
    // inherited ones still affect the fields.
    if (index >= inherited.length) Object.assign(overridden, props)
    Object.assign(fields, overrideChanges(fields, props))
  }

  // Worked out after the overrides, because it depends on the fields they produced.
  const layout = derived ? derivedSymbolUpdates(derived, fields, blobs) : {}
  Object.assign(fields, layout)
  const isResized = fields.width !== node.width || fields.height !== node.height
  if (isResized) {
    // Combines the current fields with the original size, so that `resizeGeometry` has a true
    // starting point: for a node grown from 100 to 150 wide, 100 here and 150 in `fields`.
    const before = { ...fields, width: node.width, height: node.height }
    // `layout` is assigned a second time so that the values stored in the file win over the
    // recomputed geometry.
    Object.assign(fields, resizeGeometry(node.type, before, fields), layout)
  }
  if (isResized || fields.fills !== node.fills) fields.fills = fitGradients(fields)
  // Glyph outlines belong to one exact text and style. If any field that affects them differs and
  // the file stores no new ones, the copied outlines are outdated and must go.
  if (!layout.figmaDerivedTextGlyphs && !hasSameGlyphs(fields, node)) {
    fields.figmaDerivedTextGlyphs = null
  }
  return { fields, overridden, isScaledWithContent: scaled !== undefined }
}

/**
 * In a resized instance with a locked aspect ratio, a frame scales if layers in it do, whatever its
 * own constraints.
 */
function scaledWithContent(
  graph: NodeLookup,
  frame: SceneNode,
  parent: SceneNode,
): NodeChanges | undefined {
  // A frame without children has no content that could scale.
  if (frame.childIds.length === 0 || !isAspectRatioLocked(graph, parent)) return undefined
  const content = descendantsOf(graph, frame.id)
  // The shallow copy lets the constraints be changed for this calculation without touching the
  // frame in the graph.
  const scaled = { ...frame }
  // The axes are judged apart: a single descendant that scales horizontally switches the
  // horizontal constraint and leaves the vertical one alone.
  for (const field of ['horizontalConstraint', 'verticalConstraint'] as const)
    if (content.some((layer) => layer[field] === 'SCALE')) scaled[field] = 'SCALE'
  return constrainedGeometry(graph, scaled, parent)
}

function isAspectRatioLocked(graph: NodeLookup, parent: SceneNode): boolean {
  // One matching instance at any level around the parent is enough. Instances with auto layout
  // don't count.
  return enclosingInstances(graph, parent.id).some((instance) => {
    const original = instance.layoutMode === 'NONE' && importedOriginalOf(graph, instance)
    const ratio = original && readLiveRawField(original, 'targetAspectRatio')
    // The raw field has no checked shape, hence the tests at each level. A missing `x` becomes
    // NaN, which isn't greater than 0.
    return isRecord(ratio) && isRecord(ratio.value) && Number(ratio.value.x) > 0
  })
}

function hasSameGlyphs(a: Partial<SceneNode>, b: Partial<SceneNode>): boolean {
  return [...GLYPH_AFFECTING_KEYS].every((field) => valuesEqual(a[field], b[field]))
}

function fitGradients({ fills, width, height }: NodeFields): FillPaint[] {
  // Builds new objects for the fitted gradients, so paints shared with the source node aren't
  // modified. Other fills are passed on as they are.
  return fills.map((fill) =>
    fill.type === 'GRADIENT_LINEAR' && fill.gradientTransform
      ? {
          ...fill,
          gradientTransform: fitLinearGradient(fill.gradientTransform, { x: width, y: height }),
        }
      : fill,
  )
}

/** Extends the changes to remove what belongs to the old values, such as variable bindings. */
export function overrideChanges(node: NodeFields, props: NodeChanges): NodeChanges {
  const changes = definedEntries(props)
  // The part of the key before the slash names the field. An override of `fills` thus drops
  // bindings such as `fills/0` and `fills/1`, whose variables belonged to the old paints, while
  // `strokes/0` stays.
  const staleBindings = Object.keys(node.boundVariables).filter(
    (key) => key.split('/')[0]! in changes,
  )
  const kept = omitKeys(node.boundVariables, staleBindings)
  // `boundVariables` comes last and replaces what the spread holds. New bindings from the props go
  // over the kept ones, so a field can be changed and bound again in one override.
  return {
    ...withInvalidatedFields(node, changes),
    boundVariables: { ...kept, ...props.boundVariables },
  }
}
