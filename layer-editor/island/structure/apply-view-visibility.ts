/*
 * Switches the graph to a view by swapping the background's fills and showing only that view's
 * groups, outside edit tracking, then requests a render.
 */
import { valuesEqual } from '../../../engine/document/records/plain-data'
import { isSeparated } from '../gates'
import type { Island } from '../island'
import { surfaceOf, type ViewMode } from '../state'
import { withoutTracking } from '../tracking'
import { backgroundFills, surfaceGroups } from './view-content'
import { setSubtreeVisibility } from './visibility'

/** Makes the graph show a view: its background image and its groups. */
export function applyViewVisibility(
  island: Island,
  view: ViewMode = island.store.getState().viewMode,
): void {
  const { editor } = island
  const background = editor.graph.getNode(island.store.getState().adapter.protectedNodeId)
  const fills = backgroundFills(island, view)
  withoutTracking(island, () => {
    if (background && fills && !valuesEqual(background.fills, fills)) {
      editor.graph.updateNode(background.id, { fills })
    }
    // Before a separation, only the background follows the view.
    if (!isSeparated(island)) return
    for (const [groupId, surface] of surfaceGroups(island)) {
      // For 'clean', `surfaceOf` gives 'reconstructed', so groups of that surface are shown and
      // those of 'source' hidden.
      setSubtreeVisibility(island, groupId, surface === surfaceOf(view))
    }
  })
  editor.requestRender()
}
