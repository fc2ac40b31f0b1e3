import { clamp } from '../../../document/records/clamp'
import type { Color } from '../../../document/records/color'
import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'
import { populateInstancesOf } from './populate-page'
import { switchPage } from './switch-page'

function startPageSwitch(context: EditorCommandContext, pageId: NodeId): void {
  // A failure is only logged: the page is already shown by then, and no caller awaits the switch.
  switchPage(context, pageId).catch((error: unknown) => console.warn('Page switch failed:', error))
}

/** Adds a last page and switches to it. */
export function addPage(context: EditorCommandContext, name?: string): NodeId {
  const { graph } = context
  const { id } = graph.addPage(name ?? `Page ${graph.getPages().length + 1}`)
  startPageSwitch(context, id)
  return id
}

/** Never deletes the last remaining page. */
export function deletePage(context: EditorCommandContext, pageId: NodeId): void {
  const pages = context.graph.getPages()
  const index = pages.findIndex((page) => page.id === pageId)
  const neighbor = pages[index + 1] ?? pages[index - 1]
  if (index < 0 || !neighbor) return
  populateInstancesOf(context, [pageId])
  context.graph.deleteNode(pageId)
  if (context.state.currentPageId === pageId) startPageSwitch(context, neighbor.id)
  // This must follow the switch, which saves the viewport of the page that it leaves.
  context.pages.viewports.delete(pageId)
}

export function movePage({ graph }: EditorCommandContext, pageId: NodeId, index: number): void {
  const pages = graph.getPages()
  const displaced = pages[clamp(index, 0, pages.length - 1)]
  if (!displaced || displaced.id === pageId || !pages.some((page) => page.id === pageId)) return
  // The root's children include internal pages, which `index` doesn't count.
  graph.insertChildAt(pageId, graph.rootId, graph.getChildren(graph.rootId).indexOf(displaced))
}

export function renamePage({ graph }: EditorCommandContext, pageId: NodeId, name: string): void {
  if (graph.getNode(pageId)?.type === 'CANVAS') graph.updateNode(pageId, { name })
}

export function setPageColor(context: EditorCommandContext, color: Color): void {
  context.state.pageColor = color
  context.requestRender()
}
