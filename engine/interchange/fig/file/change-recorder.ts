/*
 * Records which nodes a run of graph mutations touches and condenses the result into a delta that
 * can be posted. While recording, four methods of the graph are replaced by wrappers that save old
 * values and then call the original. After `stop`, `buildPopulationDelta` compares the saved
 * values with the graph's current ones, so the graph must not change in between.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { subtreeNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { listInstanceIndex } from './graph-snapshot'

export interface ChangeRecorder {
  /** The original value of each touched field, for the nodes that existed before the run. */
  before: Map<NodeId, NodeChanges>
  /**
   * Nodes made during the run and not deleted again. One that is both made and deleted appears in
   * neither set.
   */
  created: Set<NodeId>
  deleted: Set<NodeId>
  stop(): void
}

export interface PopulationDelta {
  created: [NodeId, SceneNode][]
  /**
   * The current values of just the fields that differ from before the run.
   */
  updated: [NodeId, NodeChanges][]
  deleted: NodeId[]
  /**
   * The whole index as it is after the run, not a difference.
   */
  instanceIndex: [NodeId, NodeId[]][]
  populatedRootIds: NodeId[]
}

/** Wraps the graph's mutating methods: its events fire too late to read the old values. */
export function startChangeRecorder(graph: SceneGraph): ChangeRecorder {
  const before = new Map<NodeId, NodeChanges>()
  const created = new Set<NodeId>()
  const deleted = new Set<NodeId>()
  // The methods are held unbound, hence the `apply` and `call` with the graph below.
  const original = pickKeys(graph, ['createNode', 'createNodeWithId', 'updateNode', 'deleteNode'])

  // Does nothing for a missing node or for one created during the run, which the delta sends
  // whole.
  function remember(id: NodeId | null | undefined, fields: readonly (keyof SceneNode)[]): void {
    const node = graph.getNode(id ?? '')
    if (!node || created.has(node.id)) return
    const known = before.get(node.id) ?? {}
    // The first value seen is kept: if opacity goes from 1 to 0.5 and then to 0.2, `before` still
    // holds 1.
    const newFields = fields.filter((field) => !(field in known))
    // Cloned because arrays such as `childIds` may later be changed in place.
    before.set(node.id, Object.assign(known, structuredClone(pickKeys(node, newFields))))
  }
  function recordCreation(parentId: NodeId | null, create: () => SceneNode): SceneNode {
    // Filling an instance also records its swaps.
    remember(parentId, ['childIds', 'overrides'])
    // Runs after the parent is remembered, since creating the child changes the parent's
    // `childIds`.
    const node = create()
    created.add(node.id)
    return node
  }

  graph.createNode = (...args) =>
    recordCreation(args[1], () => original.createNode.apply(graph, args))
  // The parent is the third argument here, but the second in `createNode`.
  graph.createNodeWithId = (...args) =>
    recordCreation(args[2], () => original.createNodeWithId.apply(graph, args))
  graph.updateNode = (id, changes) => {
    const node = graph.getNode(id)
    if (node && !created.has(id)) remember(id, fieldsTouchedBy(changes, node))
    original.updateNode.call(graph, id, changes)
  }
  graph.deleteNode = (id) => {
    const node = graph.getNode(id)
    remember(node?.parentId, ['childIds'])
    // The subtree must be walked before the original method removes it.
    for (const removed of subtreeNodes(graph, [id])) {
      if (!created.delete(removed.id)) deleted.add(removed.id)
    }
    original.deleteNode.call(graph, id)
  }
  // Stopping puts the original methods back on the graph; the recorded sets stay readable.
  return { before, created, deleted, stop: () => Object.assign(graph, original) }
}

/** What `updateNode` may change besides the fields that it is given. */
const SIDE_EFFECT_FIELDS = [
  'source',
  'boundVariables',
  'fillStyleId',
  'strokeStyleId',
  'effectStyleId',
  'gridStyleId',
  'textStyleId',
  'textPicture',
  'figmaDerivedTextGlyphs',
] as const

/**
 * Fields given with an equal value are left out, but the possible side effects are always
 * included. `buildPopulationDelta` later drops those that did not change.
 */
function fieldsTouchedBy(changes: NodeChanges, node: SceneNode): (keyof SceneNode)[] {
  const differing = keysOf(changes).filter((field) => !valuesEqual(changes[field], node[field]))
  return [...differing, ...SIDE_EFFECT_FIELDS]
}

export function buildPopulationDelta(
  graph: SceneGraph,
  { before, created, deleted }: ChangeRecorder,
  populatedRootIds: ReadonlySet<NodeId>,
): PopulationDelta {
  const updated: PopulationDelta['updated'] = []
  for (const [id, old] of before) {
    const node = graph.getNode(id)
    if (!node || deleted.has(id)) continue
    // A field that was changed and then restored, such as opacity 1 to 0.5 to 1, is not sent.
    const fields = keysOf(old).filter((field) => !valuesEqual(old[field], node[field]))
    if (fields.length > 0) updated.push([id, structuredClone(pickKeys(node, fields))])
  }
  return {
    created: [...created].flatMap((id) => {
      const node = graph.getNode(id)
      return node ? [[id, structuredClone(node)]] : []
    }),
    updated,
    deleted: [...deleted],
    instanceIndex: listInstanceIndex(graph),
    populatedRootIds: [...populatedRootIds],
  }
}
