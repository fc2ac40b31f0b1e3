import { expect } from 'vitest'
import { SceneGraph } from '../graph/scene-graph'
import type { GeometryPath } from '../records/geometry-path'
import { PathOpcode } from '../records/geometry-path'
import type { NodeId } from '../records/node-id'
import { solidFill } from '../records/paint'
import type { SceneNode, SceneNodeType } from '../records/scene-node'

export const RED = { r: 1, g: 0, b: 0, a: 1 }
export const redFills = (count = 1) => Array.from({ length: count }, () => solidFill(RED))

export function graphFixture(graph = new SceneGraph()) {
  const page = graph.getPages()[0]!
  return {
    graph,
    page,
    /** Creates a node, by default on the page. */
    add: (type: SceneNodeType, fields: Partial<SceneNode> = {}, parent: { id: NodeId } = page) =>
      graph.createNode(type, parent.id, fields),
    /** Collects the node events from now on, each as its kind followed by its arguments. */
    recordEvents() {
      const events: unknown[][] = []
      const record =
        (kind: string) =>
        (...args: unknown[]) =>
          void events.push([kind, ...args])
      graph.onNodeEvents({
        created: (node) => record('created')(node.id),
        updated: record('updated'),
        previewUpdated: record('previewUpdated'),
        deleted: (id) => record('deleted')(id),
        reparented: record('reparented'),
        reordered: (id, parentId, index) => record('reordered')(id, parentId, index),
      })
      return events
    },
  }
}

/** A path from commands such as ['moveTo', 0, 0]. */
export function geometryPath(...commands: [keyof typeof PathOpcode, ...number[]][]): GeometryPath {
  const bytes = commands.flatMap(([name, ...coordinates]) => [
    PathOpcode[name],
    ...new Uint8Array(new Float32Array(coordinates).buffer),
  ])
  return { windingRule: 'NONZERO', commandsBlob: new Uint8Array(bytes) }
}

/** Matches a record whose numbers equal these but for rounding errors. */
export function closeTo(numbers: object, digits = 6): object {
  return Object.fromEntries(
    Object.entries(numbers).map(([key, value]) => [key, expect.closeTo(value, digits)]),
  )
}

/** Every node is reachable from the root, through exactly one child list: that of its parent. */
export function expectConsistentTree(graph: SceneGraph): void {
  const nodes = [...graph.getAllNodes()]
  const listed = nodes.flatMap((node) => node.childIds.map((id) => `${id} in ${node.id}`))
  const claimed = nodes
    .filter(({ id }) => id !== graph.rootId)
    .map((node) => `${node.id} in ${node.parentId}`)
  expect(listed.sort()).toEqual(claimed.sort())
  expect(graph.countDescendants(graph.rootId)).toBe(nodes.length - 1)
}
