import { keysOf, pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { SceneNode } from '../../../document/records/scene-node'
import type { NodeChange } from '../../kiwi/node-change'
import type { FigExportContext } from './export-context'
import { serializeLayoutProps } from './layout-props'
import { serializeNodeProps } from './node-props'

/** Defaults that serializers omit. An override needs them where the original has another value. */
const OMITTED_VALUES: NodeChange = {
  locked: false,
  fillPaints: [],
  strokePaints: [],
  effects: [],
  cornerRadius: 0,
  textDecoration: 'NONE',
  textTruncation: 'DISABLED',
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

function overridableProps(context: FigExportContext, original: SceneNode): NodeChange {
  // The serializers store plugin data on the node that they are given.
  const node = { ...original }
  return {
    ...OMITTED_VALUES,
    ...pickKeys(node, ['name', 'visible', 'opacity', 'locked']),
    ...serializeNodeProps(context, node),
    ...serializeLayoutProps(context.graph, node),
  }
}
