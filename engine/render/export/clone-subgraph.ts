/*
 * Gathers what to copy first and repairs the links between the copies afterwards. The shared
 * styles in use join the listed nodes, and all are copied under their old ids in order of depth.
 * Child lists and parents are corrected only once every copy is in place, because those checks ask
 * which nodes the new graph holds. The same pass follows the copies' fills and bound variables to
 * the images and variables of the source. Descendants, ancestors and main components are not
 * looked up here, so the caller must list them.
 */
import { SceneGraph } from '../../document/graph/scene-graph'
import { ancestorsOf, existingNodes } from '../../document/graph/traversal'
import { copyNode } from '../../document/records/copy-node'
import type { NodeId } from '../../document/records/node-id'
import { allFills, type SceneNode } from '../../document/records/scene-node'
import { isVariableAlias } from '../../document/records/variable'

/** A new graph with copies of the nodes and of the styles, images and variables that they use. */
export function cloneSubgraph(source: SceneGraph, nodeIds: ReadonlySet<NodeId>): SceneGraph {
  const graph = new SceneGraph()
  graph.nodes = new Map()
  graph.rootId = source.rootId
  graph.activeMode = new Map(source.activeMode)
  graph.figKiwiVersion = source.figKiwiVersion
  graph.figSchemaDeflated = source.figSchemaDeflated
  graph.documentColorSpace = source.documentColorSpace

  const listed = existingNodes(source, nodeIds)
  const nodes = new Set([...listed, ...sharedStylesOf(source, listed)])
  for (const node of sortedByDepth(source, nodes)) graph.nodes.set(node.id, copyNode(node))
  for (const copy of graph.nodes.values()) {
    copy.childIds = copy.childIds.filter((id) => graph.nodes.has(id))
    if (copy.id === graph.rootId) copy.parentId = null
    else if (!copy.parentId || !graph.nodes.has(copy.parentId)) copy.parentId = graph.rootId
    shareImages(source, graph, copy)
    for (const variableId of Object.values(copy.boundVariables))
      copyVariable(source, graph, variableId)
  }
  graph.clearAbsPosCache()
  return graph
}

function sharedStylesOf(source: SceneGraph, nodes: readonly SceneNode[]): SceneNode[] {
  const styleIds = new Set(
    nodes.flatMap((node) => [
      node.fillStyleId,
      node.strokeStyleId,
      node.textStyleId,
      node.effectStyleId,
      node.gridStyleId,
    ]),
  )
  // Nodes refer to a style by its `source.id`, not by its node id, so the whole source is
  // searched.
  return [...source.nodes.values()].filter(
    (node) => node.sharedStyleType && node.source.id && styleIds.has(node.source.id),
  )
}

function sortedByDepth(source: SceneGraph, nodes: Iterable<SceneNode>): SceneNode[] {
  // Depth -1 puts the root ahead of a node that has no ancestors.
  return [...nodes]
    .map((node) => ({
      node,
      depth: node.id === source.rootId ? -1 : ancestorsOf(source, node.id).length,
    }))
    .sort((a, b) => a.depth - b.depth)
    .map(({ node }) => node)
}

function shareImages(source: SceneGraph, target: SceneGraph, node: SceneNode): void {
  for (const { type, imageHash } of allFills(node)) {
    const bytes = type === 'IMAGE' && imageHash && source.images.get(imageHash)
    if (bytes) target.images.set(imageHash, bytes)
  }
}

/** Copies the variable with its collection and the variables that it aliases. */
function copyVariable(source: SceneGraph, target: SceneGraph, id: string): void {
  const variable = source.variables.get(id)
  // The second check also ends alias cycles: if A aliases B and B aliases A, the second visit to A
  // finds the copy that was stored before its aliases were followed.
  if (!variable || target.variables.has(id)) return
  target.variables.set(id, structuredClone(variable))
  const collection = source.variableCollections.get(variable.collectionId)
  if (collection && !target.variableCollections.has(collection.id)) {
    // The id list starts empty and gains only variables that are copied, an alias before the
    // variable it points to.
    target.variableCollections.set(
      collection.id,
      structuredClone({ ...collection, variableIds: [] }),
    )
  }
  target.variableCollections.get(variable.collectionId)?.variableIds.push(id)
  for (const value of Object.values(variable.valuesByMode)) {
    if (isVariableAlias(value)) copyVariable(source, target, value.aliasId)
  }
}
