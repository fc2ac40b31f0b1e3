import { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { computeAllLayouts } from '../../../engine/layout/auto-layout/compute-layout'

// Receives all nodes of a document, lays them out and sends them back.
addEventListener('message', ({ data: nodes }: MessageEvent<SceneNode[]>) => {
  const graph = new SceneGraph()
  graph.nodes = new Map(nodes.map((node) => [node.id, node]))
  computeAllLayouts(graph, nodes[0]!.id)
  postMessage(nodes)
})

// A message that arrives while the layout library is still loading would be lost.
postMessage('ready')
