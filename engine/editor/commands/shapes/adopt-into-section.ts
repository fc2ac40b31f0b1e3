/*
 * Moves the siblings that fit inside a section's bounds into that section. Their coordinates are
 * rewritten relative to its origin, and their old placements go into one undo entry.
 */
import type { NodeId } from '../../../document/records/node-id'
import type { BoundsRect } from '../../../document/records/point'
import type { EditorCommandContext } from '../../command-context'
import { capturePlacements, pushPlacementsEntry } from '../history/placements'

/**
 * Touching edges count as inside: in a section from x 10 to 210, a node ending at 210 fits and one
 * ending at 211 doesn't.
 */
function containsRect(outer: BoundsRect, inner: BoundsRect): boolean {
  return (
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x + inner.width <= outer.x + outer.width &&
    inner.y + inner.height <= outer.y + outer.height
  )
}

/** Moves the siblings that lie wholly inside the section into it. */
export function adoptNodesIntoSection(context: EditorCommandContext, sectionId: NodeId): void {
  const { graph, state } = context
  const section = graph.getNode(sectionId)
  if (section?.type !== 'SECTION') return
  const ids = graph
    .getChildren(section.parentId ?? state.currentPageId)
    .filter((node) => node !== section && containsRect(section, node))
    .map((node) => node.id)
  // Captured before anything moves, because the loop below and the undo entry both need the old
  // coordinates.
  const before = capturePlacements(graph, ids)
  for (const [id, { x, y }] of before) {
    graph.reparentNode(id, sectionId)
    graph.updateNode(id, { x: x - section.x, y: y - section.y })
  }
  pushPlacementsEntry(context, 'Adopt into section', before)
}
