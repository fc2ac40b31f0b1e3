import { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { computeAllLayouts, computeLayout } from '../../../engine/layout/auto-layout/compute-layout'
import { setTextMeasurer } from '../../../engine/layout/text-measurer'

// Characters are squares of 10 × 10, and lines break between any two.
setTextMeasurer(({ text }, maxWidth = Infinity) => {
  const lineLength = Math.min(text.length, Math.max(1, Math.floor(maxWidth / 10 + 1e-3)))
  return { width: 10 * lineLength, height: 10 * Math.ceil(text.length / lineLength) }
})

// Receives all nodes of a document, lays them out twice and sends back both results.
addEventListener('message', ({ data: nodes }: MessageEvent<SceneNode[]>) => {
  const graph = new SceneGraph()
  graph.nodes = new Map(nodes.map((node) => [node.id, node]))
  computeAllLayouts(graph, nodes[0]!.id)
  const settled = structuredClone(nodes)
  for (const { id } of nodes) computeLayout(graph, id)
  postMessage([settled, nodes])
})

// A message that arrives while the layout library is still loading would be lost.
postMessage('ready')
