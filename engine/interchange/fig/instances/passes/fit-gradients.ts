import type { SceneGraph } from '../../../../document/graph/scene-graph'
import { styleLinksOf } from '../../../../document/graph/update-node'
import { valuesEqual } from '../../../../document/records/plain-data'
import { fitLinearGradient } from '../../values/gradient-transform'
import { updateAsImport } from '../node-updates'
import { nodesInScope, type Scope } from '../scope'

/**
 * Fits each clone's linear gradients to its own size. They were converted for its source's size, or
 * without a size if they came from an override.
 */
export function fitGradients(graph: SceneGraph, scope: Scope): void {
  for (const node of nodesInScope(graph, scope)) {
    if (!node.componentId) continue
    const size = { x: node.width, y: node.height }
    const fills = node.fills.map((fill) =>
      fill.type === 'GRADIENT_LINEAR' && fill.gradientTransform
        ? { ...fill, gradientTransform: fitLinearGradient(fill.gradientTransform, size) }
        : fill,
    )
    if (!valuesEqual(fills, node.fills))
      updateAsImport(graph, node.id, { fills, ...styleLinksOf(node) })
  }
}
