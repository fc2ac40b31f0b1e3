import { SceneGraph } from '../../../document/graph/scene-graph'
import { descendantsOf, existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { encodeClipboardHtml } from '../../../interchange/clipboard/clipboard-html'
import type { EditorCommandContext } from '../../command-context'

/** Writes the selection as it is at the time of the call; a cut need not wait before it deletes. */
export async function writeCopyData(
  { graph, state }: EditorCommandContext,
  clipboard: Pick<DataTransfer, 'setData'>,
): Promise<void> {
  const nodes = outermostNodes(graph, existingNodes(graph, state.selectedIds))
  if (nodes.length === 0) return
  // This must precede the first await: a copy event's DataTransfer ignores writes after the event.
  clipboard.setData('text/html', encodeClipboardHtml(nodes, graph))
  clipboard.setData('text/plain', nodes.map(({ name }) => name).join('\n'))

  const snapshot = snapshotAround(graph, nodes)
  const [{ initFigCodec }, { writeFigmaClipboardHtml }] = await Promise.all([
    import('../../../interchange/kiwi/fig-codec'),
    import('../../../interchange/fig/clipboard/write-clipboard'),
  ])
  await initFigCodec()
  const copies = nodes.map(({ id }) => snapshot.getNode(id)!)
  clipboard.setData('text/html', await writeFigmaClipboardHtml(copies, snapshot))
}

/** Each node's name on a line of its own; the id stands in for a missing node. */
export function copySelectionAsText(
  { graph }: EditorCommandContext,
  ids: readonly NodeId[],
): string {
  return ids.map((id) => graph.getNode(id)?.name ?? id).join('\n')
}

/**
 * A read-only graph in which the nodes' subtrees and parents are copies that later edits don't
 * change. It shares the rest of the document, so that copying a small selection stays cheap.
 */
function snapshotAround(graph: SceneGraph, nodes: readonly SceneNode[]): SceneGraph {
  const snapshot = Object.assign(new SceneGraph(), graph, {
    nodes: new Map(graph.nodes),
    absPosCache: new Map(),
  })
  const parents = existingNodes(graph, new Set(nodes.flatMap(({ parentId }) => parentId ?? [])))
  const descendants = nodes.flatMap(({ id }) => descendantsOf(graph, id))
  for (const node of [...parents, ...nodes, ...descendants]) {
    const { childIds, overrides } = node
    snapshot.nodes.set(node.id, {
      ...node,
      childIds: [...childIds],
      overrides: { ...overrides },
    })
  }
  return snapshot
}
