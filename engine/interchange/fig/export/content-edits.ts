import { createNodeSource } from '../../../document/records/node-source'
import { keysOf, pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import type { FigExportContext } from './export-context'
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

/** What an override stores for a copy inside an instance: the values that its original lacks. */
export function differingProps(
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
  // The serializers store plugin data on the node that they are given.
  const node = { ...original, source: { ...createNodeSource(), id: original.id } }
  return {
    ...OMITTED_VALUES,
    ...pickKeys(node, ['name', 'visible', 'opacity', 'locked']),
    ...serializeNodeProps(context, node),
    ...serializeLayoutProps(context.graph, node),
  }
}
