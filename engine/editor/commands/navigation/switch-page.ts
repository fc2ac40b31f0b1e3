/*
 * Changes the visible page in two stages. The page id, selection and viewport switch first,
 * without waiting; then the page is populated, its fonts load and its layout runs, in that order.
 * The shared `switchToken` ties the second stage to the newest request, so a slow switch stops
 * after either wait once another has begun.
 */
import { defaultPageColor } from '../../../document/records/color'
import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { loadFontsWhileHidden } from '../text/load-fonts'
import { populatePage, releasePopulationClient, setLoading } from './populate-page'
import { clearSelection } from './selection'
import { currentViewport } from './viewport'

const INITIAL_PAGE_VIEWPORT = { panX: 0, panY: 0, zoom: 1, pageColor: defaultPageColor }

function savePageViewport(context: EditorCommandContext): void {
  const { currentPageId, pageColor } = context.state
  context.pages.viewports.set(currentPageId, {
    ...currentViewport(context),
    pageColor: { ...pageColor },
  })
}

function restorePageViewport({ state, pages }: EditorCommandContext): void {
  const saved = pages.viewports.get(state.currentPageId) ?? INITIAL_PAGE_VIEWPORT
  Object.assign(state, saved, { pageColor: { ...saved.pageColor } })
}

/**
 * Saving comes before the id changes and restoring after it, because both use `currentPageId` as
 * their key. In another order, one page would take over the other's pan and zoom.
 */
function showPage(context: EditorCommandContext, pageId: NodeId): void {
  finishEdits(context)
  const { state } = context
  const oldPageId = state.currentPageId
  savePageViewport(context)
  state.currentPageId = pageId
  state.enteredContainerId = null
  clearSelection(context)
  if (pageId !== oldPageId) context.emitEditorEvent('page:changed', pageId, oldPageId)
  restorePageViewport(context)
  context.requestRepaint()
}

/** The page, its viewport and the selection change at once; resolves when the page is ready. */
export async function switchPage(context: EditorCommandContext, pageId: NodeId): Promise<void> {
  const page = context.graph.getNode(pageId)
  if (page?.type !== 'CANVAS') return
  const token = ++context.pages.switchToken
  showPage(context, pageId)
  const isPopulated = await populatePage(context, pageId)
  if (token !== context.pages.switchToken) return
  await loadFontsWhileHidden(context, [...page.childIds])
  if (token !== context.pages.switchToken) return
  if (isPopulated || context.getRenderer()) context.runLayoutForNode(pageId)
  context.requestRender()
}

/** Forgets every page's viewport and cancels a running page switch. */
export function clearPageViewports(context: EditorCommandContext): void {
  const { pages } = context
  // A switch that is still waiting compares its own token with this one, finds them different and
  // returns before layout.
  pages.switchToken++
  pages.resetEpoch++
  pages.viewports.clear()
  releasePopulationClient(context)
  setLoading(context, false)
}
