import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { GuidText } from '../../kiwi/guid'
import type { Blobs } from '../../kiwi/node-change'
import type { ChangeMap } from '../import/change-maps'
import { addToCloneIndex } from './clone-index'
import { precomputeComponentRoots } from './component-root'
import { buildResolutionContext, type InstanceResolutionContext } from './context'
import { checkExpansion, nodeLimitFor } from './node-limit'
import { applyComponentProperties } from './passes/component-properties'
import { applyDerivedSymbolData } from './passes/derived-symbol-data'
import { fitGradients } from './passes/fit-gradients'
import {
  applyLayoutFixups,
  findResizedInstances,
  fixStretchedChildren,
} from './passes/layout-fixups'
import { restoreGlyphs } from './passes/restore-glyphs'
import { scaleInstances } from './passes/scale-instances'
import { applySymbolOverrides } from './passes/symbol-overrides'
import {
  applyBoundNumberVariables,
  propagateFills,
  syncChildPlacement,
  syncTextFromComponents,
} from './passes/sync-from-sources'
import { populateEmptyInstances } from './populate'
import { propagateAlongLineage, propagateToClones } from './propagate'

/**
 * Fills imported instances, in the whole graph or under the given roots, and applies how each one
 * differs from its component. Throws when that takes far more nodes or work than a design needs.
 *
 * A node's *source* is the node that its `componentId` names, and the node is a *clone* of it.
 * Following sources gives the *component chain*, which ends at the *component root*.
 */
export function resolveFigInstances(
  graph: SceneGraph,
  changeMap: ChangeMap,
  guidToNodeId: ReadonlyMap<GuidText, NodeId>,
  blobs: Blobs = [],
  rootIds?: readonly NodeId[],
): void {
  const nodeLimit = nodeLimitFor(graph, changeMap.size)
  checkExpansion(graph, rootIds ?? [graph.rootId], nodeLimit)
  const scope = populateEmptyInstances(graph, nodeLimit, rootIds)
  const context = buildResolutionContext(graph, changeMap, guidToNodeId, blobs, scope, nodeLimit)
  precomputeComponentRoots(context)

  const overridden = applySymbolOverrides(context, { withSwaps: true })
  const modified = new Set([...overridden, ...context.kiwiPropertyNodes])
  propagateToClones(context, modified)
  const assigned = applyComponentProperties(context)
  propagateToClones(context, assigned, modified)

  if (rootIds) {
    refreshScope(context, rootIds)
    const reassigned = applyComponentProperties(context)
    propagateToClones(context, new Set([...modified, ...assigned, ...reassigned]), modified)
    refreshScope(context, rootIds)
    syncChildPlacement(graph, context.activeNodeIds)
  }

  applyDerivedSymbolData(context)
  propagateFills(graph, modified, context.activeNodeIds)
  syncTextFromComponents(graph, context.activeNodeIds)
  scaleInstances(context)
  const resized = findResizedInstances(context)

  // Refilling an instance wipes what was applied inside it, so both passes run once more.
  const restoredProps = applyComponentProperties(context)
  const restored = applySymbolOverrides(context, { withSwaps: false })
  propagateAlongLineage(
    context,
    new Set([...restoredProps, ...restored]),
    context.preComputedClones,
  )

  applyLayoutFixups(context, resized)
  applyBoundNumberVariables(graph, context.activeNodeIds)
  fixStretchedChildren(context)
  fitGradients(graph, context.activeNodeIds)
  restoreGlyphs(context)
}

/** Fills the empty instances that swapping and recloning have brought into the scope. */
function refreshScope(context: InstanceResolutionContext, rootIds: readonly NodeId[]): void {
  context.activeNodeIds = populateEmptyInstances(context.graph, context.nodeLimit, rootIds)
  addToCloneIndex(context.graph, context.activeNodeIds ?? [], context.preComputedClones)
}
