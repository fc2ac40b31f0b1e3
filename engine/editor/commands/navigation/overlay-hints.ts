/*
 * Writes the transient hints that are drawn over the canvas into the editor state and asks for a
 * repaint. The setters all go through `setHint`; they differ in whether they first compare the new
 * value with the current one. The marquee, snap guides and rotation preview repaint on every call,
 * even with an equal value.
 */
import type { NodeId } from '../../../document/records/node-id'
import type { BoundsRect } from '../../../document/records/point'
import type { EditorState } from '../../../document/records/state/editor-state'
import type {
  AutoLayoutHover,
  LayoutInsertIndicator,
  RotationPreview,
  SnapGuide,
} from '../../../document/records/state/overlay-hints'
import type { EditorCommandContext } from '../../command-context'

/**
 * `Field` ties the value's type to the chosen field, so a hint can't be stored under the wrong
 * key.
 */
function setHint<Field extends keyof EditorState>(
  context: EditorCommandContext,
  field: Field,
  value: EditorState[Field],
): void {
  context.state[field] = value
  context.requestRepaint()
}

export function setMarquee(context: EditorCommandContext, marquee: BoundsRect | null): void {
  setHint(context, 'marquee', marquee)
}

export function setSnapGuides(context: EditorCommandContext, guides: SnapGuide[]): void {
  setHint(context, 'snapGuides', guides)
}

export function setRotationPreview(
  context: EditorCommandContext,
  preview: RotationPreview | null,
): void {
  setHint(context, 'rotationPreview', preview)
}

// The hints below are set on every pointer move, so only a change repaints.

export function setHoveredNode(context: EditorCommandContext, id: NodeId | null): void {
  if (id !== context.state.hoveredNodeId) setHint(context, 'hoveredNodeId', id)
}

export function setDropTarget(context: EditorCommandContext, id: NodeId | null): void {
  if (id !== context.state.dropTargetId) setHint(context, 'dropTargetId', id)
}

export function setLayoutInsertIndicator(
  context: EditorCommandContext,
  indicator: LayoutInsertIndicator | null,
): void {
  // Compared by identity: repeating null costs nothing, but a new object counts as a change.
  if (indicator !== context.state.layoutInsertIndicator)
    setHint(context, 'layoutInsertIndicator', indicator)
}

export function setAutoLayoutHover(
  context: EditorCommandContext,
  hover: AutoLayoutHover | null,
): void {
  const current = context.state.autoLayoutHover
  const fields = ['nodeId', 'kind', 'index', 'side'] as const
  // Callers may build a new object for each move, so the fields are compared instead of the
  // identity. Null reads as undefined in each field, so going from null to null doesn't repaint,
  // while going from null to a hover on node 'a' does.
  if (fields.some((field) => hover?.[field] !== current?.[field]))
    setHint(context, 'autoLayoutHover', hover)
}
