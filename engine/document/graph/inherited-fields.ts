import { applyConstraints, scaleChildRect } from '../geometry/constraints'
import { parentOf } from '../geometry/node-transform'
import { resizeGeometry } from '../geometry/resize-geometry'
import { createSceneNode } from '../records/create-scene-node'
import { isEmpty, keysOf, pickKeys, valuesEqual } from '../records/plain-data'
import type { NodeChanges, NodeFields, NodeLookup, SceneNode } from '../records/scene-node'
import { TEXT_MEASURE_KEYS } from './field-sets'
import { takesSpace } from './flow-children'
import { followsComponent, isInOriginalParent } from './instance-links'
import { INSTANCE_SYNCED_FIELDS } from './synced-fields'

/** Extends the changes of an auto-sizing text by the box that fits it. */
export type TextFitter = (text: SceneNode, changes: NodeChanges) => NodeChanges

const BOX_FIELDS = ['x', 'y', 'width', 'height'] as const
const OUTLINE_FIELDS = ['vectorNetwork', 'fillGeometry', 'strokeGeometry'] as const

/** The fields of a copy that depend on its parent's size and on its own text. */
export const GEOMETRY_FIELDS = [...BOX_FIELDS, ...OUTLINE_FIELDS] as const

const NOT_COPIED: ReadonlySet<string> = new Set([
  ...['id', 'parentId', 'childIds', 'componentId', 'overrides', 'source'],
  ...['expanded', 'textPicture', 'figmaDerivedTextGlyphs'],
  ...GEOMETRY_FIELDS,
])

/** The fields, but for the geometry, that the content of an instance takes from its originals. */
const CONTENT_FIELDS = [
  ...keysOf(createSceneNode(() => '', 'FRAME')),
  'booleanOperation' as const,
].filter((field): field is keyof NodeFields => !NOT_COPIED.has(field))

const NOT_PLACEMENT: ReadonlySet<string> = new Set([
  ...INSTANCE_SYNCED_FIELDS,
  // It may be named after its component.
  'name',
  // A swapped instance stays one when the component detaches its original.
  'type',
])
const PLACEMENT_FIELDS = CONTENT_FIELDS.filter((field) => !NOT_PLACEMENT.has(field))

const FITTED_TEXT_FIELDS = CONTENT_FIELDS.filter((field) => TEXT_MEASURE_KEYS.has(field))

/** An instance with a component of its own takes only what places it from its original. */
export function contentFieldsOf(graph: NodeLookup, copy: SceneNode): readonly (keyof NodeFields)[] {
  return followsComponent(graph, copy) ? PLACEMENT_FIELDS : CONTENT_FIELDS
}

/** The value that a field of a copy takes from its original. */
export function inheritedValue<Field extends keyof NodeFields>(
  original: SceneNode,
  field: Field,
): NodeFields[Field] {
  const isComponent = original.type === 'COMPONENT' || original.type === 'COMPONENT_SET'
  // Only the original is a main component.
  if (field === 'type' && isComponent) return 'FRAME' as NodeFields[Field]
  return original[field]
}

/**
 * The geometry that a copy takes from its original. Where its parent has another size than the
 * original's, it follows the constraints; a text of its own is refitted.
 */
export function inheritedGeometry(
  graph: NodeLookup,
  owner: SceneNode,
  original: SceneNode,
  copy: SceneNode,
  { fitText, hasOwnWidth = false }: { fitText?: TextFitter; hasOwnWidth?: boolean },
): NodeChanges {
  const parent = parentOf(copy, graph)
  const isInFlow = parent !== undefined && parent.layoutMode !== 'NONE' && takesSpace(copy)
  const isPlacedByOriginal = !isInFlow && isInOriginalParent(graph, owner, original, copy)
  const resized = {
    ...(isPlacedByOriginal && constrainedGeometry(graph, original, parent)),
    ...(hasOwnWidth && copy.type === 'TEXT' && { width: copy.width }),
  }
  const { x, y, ...size } = {
    ...pickKeys(original, GEOMETRY_FIELDS),
    ...fittedGeometry(original, copy, resized, fitText),
  }
  return {
    ...(isPlacedByOriginal && { x, y }),
    ...(!followsComponent(graph, copy) && size),
  }
}

/** The geometry in a parent that has another size than the original's. */
export function constrainedGeometry(
  graph: NodeLookup,
  original: SceneNode,
  parent: SceneNode | undefined,
): NodeChanges {
  const originalParent = parentOf(original, graph)
  if (!parent || !originalParent) return {}
  const { width, height, type } = originalParent
  if (width <= 0 || height <= 0 || (width === parent.width && height === parent.height)) return {}
  const { horizontalConstraint, verticalConstraint } = original
  const box =
    type === 'GROUP' || type === 'BOOLEAN_OPERATION'
      ? scaleChildRect(original, originalParent, parent)
      : applyConstraints(original, originalParent, parent, horizontalConstraint, verticalConstraint)
  return resizeGeometry(original.type, original, box)
}

function fittedGeometry(
  original: SceneNode,
  copy: SceneNode,
  resized: NodeChanges,
  fitText: TextFitter | undefined,
): NodeChanges {
  if (copy.type !== 'TEXT' || copy.textAutoResize === 'NONE') return resized
  const ownFields = FITTED_TEXT_FIELDS.filter((field) => !valuesEqual(original[field], copy[field]))
  if (ownFields.length === 0 && isEmpty(resized)) return resized
  if (!fitText) {
    // In a box of a fixed width only the height follows the text.
    const width = copy.textAutoResize === 'WIDTH_AND_HEIGHT' && { width: copy.width }
    return { ...resized, ...width, height: copy.height }
  }
  const inherited = { ...copy, ...pickKeys(original, [...ownFields, ...BOX_FIELDS]) }
  const fitted = fitText(inherited, { ...pickKeys(copy, ownFields), ...resized })
  return pickKeys(
    fitted,
    GEOMETRY_FIELDS.filter((field) => field in fitted),
  )
}
