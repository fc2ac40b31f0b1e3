import { resizeGeometry } from '../../../document/geometry/resize-geometry'
import { GLYPH_AFFECTING_KEYS } from '../../../document/graph/field-sets'
import { takesSpace } from '../../../document/graph/flow-children'
import { constrainedGeometry } from '../../../document/graph/inherited-fields'
import { instanceCopyFields } from '../../../document/graph/instances'
import { withInvalidatedFields } from '../../../document/graph/update-node'
import type { FillPaint } from '../../../document/records/paint'
import {
  definedEntries,
  isEmpty,
  omitKeys,
  valuesEqual,
} from '../../../document/records/plain-data'
import type { NodeChanges, NodeFields, SceneNode } from '../../../document/records/scene-node'
import { applySharedStyles } from '../import/shared-styles'
import { fitLinearGradient } from '../values/gradient-transform'
import type { InstanceResolutionContext } from './context'
import { derivedSymbolUpdates } from './derived-symbol-data'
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
): { fields: NodeFields; overridden: NodeChanges } {
  const { graph, blobs, changeMap, assetKeyMap } = context
  const overridden: NodeChanges = {}
  const fields = instanceCopyFields(node, 'fig-import')
  const { inherited = [], overrides = [], assignments = {}, derived } = stored ?? {}
  // The file stores every box that differs from the component's.
  const isInFlow = parent.layoutMode !== 'NONE' && takesSpace(node)
  if (!derived?.size && !derived?.transform && !isInFlow) {
    Object.assign(fields, constrainedGeometry(graph, node, parent))
  }
  if (!isEmpty(changes)) Object.assign(fields, overrideChanges(fields, changes))
  Object.assign(fields.componentPropertyAssignments, assignments)
  for (const override of [...inherited, ...overrides]) {
    const styled = { ...override }
    applySharedStyles(changeMap, styled, assetKeyMap)
    const props = {
      ...radiiFromVariables(context, override),
      ...symbolOverrideProps(styled, fields),
    }
    if (!inherited.includes(override)) Object.assign(overridden, props)
    Object.assign(fields, overrideChanges(fields, props))
  }

  const layout = derived ? derivedSymbolUpdates(derived, fields, blobs) : {}
  Object.assign(fields, layout)
  const isResized = fields.width !== node.width || fields.height !== node.height
  if (isResized) {
    const before = { ...fields, width: node.width, height: node.height }
    Object.assign(fields, resizeGeometry(node.type, before, fields), layout)
  }
  if (isResized || fields.fills !== node.fills) fields.fills = fitGradients(fields)
  if (!layout.figmaDerivedTextGlyphs && !hasSameGlyphs(fields, node)) {
    fields.figmaDerivedTextGlyphs = null
  }
  return { fields, overridden }
}

function hasSameGlyphs(a: Partial<SceneNode>, b: Partial<SceneNode>): boolean {
  return [...GLYPH_AFFECTING_KEYS].every((field) => valuesEqual(a[field], b[field]))
}

function fitGradients({ fills, width, height }: NodeFields): FillPaint[] {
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
  const staleBindings = Object.keys(node.boundVariables).filter(
    (key) => key.split('/')[0]! in changes,
  )
  const kept = omitKeys(node.boundVariables, staleBindings)
  return {
    ...withInvalidatedFields(node, changes),
    boundVariables: { ...kept, ...props.boundVariables },
  }
}
