/*
 * Positions the engine's hidden text area under the caret of the text being edited, through two
 * CSS variables. Editor events are gathered into a frame request, while a new child of the body
 * triggers placement at once. Without an edited text, a text area or a caret estimate, nothing
 * moves.
 */
import { localToPage } from '../../../engine/document/geometry/node-transform'
import { createFrameRequest } from '../../../engine/editor/input/frame-request'
import { clamp } from '../../../renderer/ui/clamp'
import { estimateCaretRect } from '../../island/canvas/estimate-caret-rect'
import type { Island } from '../../island/island'
import { findHiddenTextArea } from './canvas-text-focus'

const GAP_BELOW_CARET = 2

/** Keeps the input method's candidate window at the caret. Returns the cleanup. */
export function trackImeCaret(island: Island, canvas: HTMLCanvasElement): () => void {
  const place = () => placeImeCaret(island, canvas)
  const nextFrame = createFrameRequest(place)
  const subscriptions = (
    ['render:requested', 'repaint:requested', 'viewport:changed'] as const
  ).map((name) => island.editor.onEditorEvent(name, nextFrame.request))
  // The engine adds its text area to the body when an edit starts.
  const bodyObserver = new MutationObserver(place)
  bodyObserver.observe(document.body, { childList: true })
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
    bodyObserver.disconnect()
    nextFrame.cancel()
  }
}

function placeImeCaret(island: Island, canvas: HTMLCanvasElement): void {
  const { graph, state } = island.editor
  const node = state.editingTextId ? graph.getNode(state.editingTextId) : undefined
  if (node?.type !== 'TEXT') return
  const textArea = findHiddenTextArea()
  const caret = estimateCaretRect(island, node)
  if (!textArea || !caret) return

  // Starts from the caret's `y1` edge, in page coordinates.
  const point = localToPage(node, graph, { x: caret.x, y: caret.y1 })
  // The canvas is scaled by CSS during a zoom preview.
  const bounds = canvas.getBoundingClientRect()
  // A 800 px wide canvas shown at 1200 px gives 1.5, so an offset of 100 becomes 150 on screen.
  // The minimum of 1 avoids dividing by zero before layout.
  const scaleX = bounds.width / Math.max(1, canvas.clientWidth)
  const scaleY = bounds.height / Math.max(1, canvas.clientHeight)
  const x = bounds.left + (state.panX + point.x * state.zoom) * scaleX
  const y = bounds.top + (state.panY + point.y * state.zoom) * scaleY + GAP_BELOW_CARET
  // Kept inside the window even when the caret is scrolled out of view.
  textArea.style.setProperty('--layer-ime-left', `${clamp(x, 0, innerWidth - 1)}px`)
  textArea.style.setProperty('--layer-ime-top', `${clamp(y, 0, innerHeight - 1)}px`)
}
