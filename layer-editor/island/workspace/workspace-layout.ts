import type { Size } from '../../../engine/document/records/point'
import type { Island } from '../island'

/** Lengths of the comparison workspace, in CSS pixels. */
export const WORKSPACE_LAYOUT = {
  columnGap: 20,
  /** The margin at the top and the sides. */
  margin: 28,
  bottomMargin: 54,
  /** The row above the panels, for the image's toolbar. */
  toolbarRow: 34,
  rowGap: 10,
  caption: 38,
  /** The options of a painting tool, which open beside the toolbar. */
  toolOptions: 56,
  /** A panel's two opposite borders together. */
  border: 2,
} as const

/** The workspace keeps one column when both panels are hidden. */
export function columnCount(island: Island): 1 | 2 {
  const { sourcePanelVisible, resultPanelVisible } = island.store.getState()
  return sourcePanelVisible && resultPanelVisible ? 2 : 1
}

/** What the workspace needs besides its images. */
export function workspaceChrome(columns: number): Size {
  const { columnGap, margin, bottomMargin, toolbarRow, rowGap, caption, border } = WORKSPACE_LAYOUT
  return {
    width: columns * border + (columns - 1) * columnGap + 2 * margin,
    height: border + caption + toolbarRow + rowGap + margin + bottomMargin,
  }
}

export function workspaceSize(island: Island): Size & { columnWidth: number; panelHeight: number } {
  const { currentDocument, workspaceZoom } = island.store.getState()
  const imageWidth = currentDocument.canvas.width * workspaceZoom
  const imageHeight = currentDocument.canvas.height * workspaceZoom
  const columns = columnCount(island)
  const chrome = workspaceChrome(columns)
  return {
    width: imageWidth * columns + chrome.width,
    height: imageHeight + chrome.height,
    columnWidth: imageWidth + WORKSPACE_LAYOUT.border,
    panelHeight: imageHeight + WORKSPACE_LAYOUT.border + WORKSPACE_LAYOUT.caption,
  }
}
