import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { GuidText } from '../../kiwi/guid'
import type { Blobs } from '../../kiwi/node-change'
import type { ChangeMap } from '../import/change-maps'
import { addToCloneIndex } from './clone-index'
import { precomputeComponentRoots } from './component-root'
import { buildResolutionContext, type InstanceResolutionContext } from './context'
import { applyComponentProperties } from './passes/component-properties'
import { applyDerivedSymbolData } from './passes/derived-symbol-data'
import {
  applyLayoutFixups,
  findResizedInstances,
  fixStretchedChildren,
} from './passes/layout-fixups'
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
 * differs from its component.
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
  const scope = populateEmptyInstances(graph, rootIds)
  const context = buildResolutionContext(graph, changeMap, guidToNodeId, blobs, scope)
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
  applyComponentProperties(context)
  const restored = applySymbolOverrides(context, { withSwaps: false })
  propagateAlongLineage(context, restored, context.preComputedClones)

  applyLayoutFixups(context, resized)
  applyBoundNumberVariables(graph, context.activeNodeIds)
  fixStretchedChildren(context)
}

/** Swapping and recloning create nodes that the scope does not know, and later passes would skip. */
function refreshScope(context: InstanceResolutionContext, rootIds: readonly NodeId[]): void {
  context.activeNodeIds = populateEmptyInstances(context.graph, rootIds)
  addToCloneIndex(context.graph, context.activeNodeIds ?? [], context.preComputedClones)
}
