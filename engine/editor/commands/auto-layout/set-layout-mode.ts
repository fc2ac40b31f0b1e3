/*
 * Changes a frame's layout mode as one undoable edit, along with the settings that suit the new
 * mode. The settings are worked out from the frame and its children before anything changes, and
 * the old values of the same fields are saved for undo. Redo applies the same settings again
 * instead of recomputing them.
 */
import type { GridTrack, LayoutMode } from '../../../document/records/layout-fields'
import type { NodeId } from '../../../document/records/node-id'
import { keysOf, pickKeys } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { computeLayout } from '../../../layout/auto-layout/compute-layout'
import type { EditorCommandContext } from '../../command-context'
import { applyChanges } from '../history/changes-entry'
import { finishEdits } from '../history/finish-edits'

const NO_PADDING = { paddingTop: 0, paddingRight: 0, paddingBottom: 0, paddingLeft: 0 }

const AUTO_LAYOUT_DEFAULTS = {
  ...NO_PADDING,
  itemSpacing: 0,
  primaryAxisSizing: 'HUG',
  counterAxisSizing: 'HUG',
  primaryAxisAlign: 'MIN',
  counterAxisAlign: 'MIN',
} as const satisfies NodeChanges

const MIN_GRID_COLUMNS = 2
const MIN_GRID_CELL_LENGTH = 100

export function setLayoutMode(context: EditorCommandContext, id: NodeId, mode: LayoutMode): void {
  // Comes before the frame is read, so that the saved values are the ones this edit starts from.
  finishEdits(context)
  const frame = context.graph.getNode(id)
  if (!frame) return
  const changes = { layoutMode: mode, ...modeSettings(frame, context.graph.getChildren(id), mode) }
  // Covers just the fields in `changes`, which include width and height when a hugging frame
  // becomes a grid.
  const before = new Map([[id, pickKeys(frame, keysOf(changes))]])

  function forward(): void {
    context.graph.updateNode(id, changes)
    // `runLayoutForNode` alone would skip an imported instance.
    computeLayout(context.graph, id)
    context.runLayoutForNode(id)
  }

  context.undo.execute({
    label: mode === 'NONE' ? 'Remove auto layout' : 'Add auto layout',
    forward,
    inverse: () => applyChanges(context, before),
  })
}

/**
 * Settings come only with entering auto layout or a grid. Going from horizontal to vertical
 * returns nothing extra, so the user's padding and spacing stay. The grid case is tested first, or
 * a frame without auto layout would get the hugging defaults instead.
 */
function modeSettings(
  frame: SceneNode,
  children: readonly SceneNode[],
  mode: LayoutMode,
): NodeChanges {
  if (mode === 'GRID' && frame.layoutMode !== 'GRID') return gridSettings(frame, children)
  return mode !== 'NONE' && frame.layoutMode === 'NONE' ? AUTO_LAYOUT_DEFAULTS : {}
}

/** A nearly square grid of equal cells. */
function gridSettings(frame: SceneNode, children: readonly SceneNode[]): NodeChanges {
  // Seven children give three columns and three rows; an empty frame still gets two columns and
  // one row.
  const columns = Math.max(MIN_GRID_COLUMNS, Math.ceil(Math.sqrt(children.length)))
  const rows = Math.max(1, Math.ceil(children.length / columns))
  const settings: NodeChanges = {
    ...NO_PADDING,
    gridTemplateColumns: equalTracks(columns),
    gridTemplateRows: equalTracks(rows),
    gridColumnGap: 0,
    gridRowGap: 0,
    primaryAxisSizing: 'FIXED',
    counterAxisSizing: 'FIXED',
  }
  // Both axes become fixed, so a frame that hugged its content on either one needs an explicit
  // size. An empty one becomes 200 by 100, and a frame fixed on both axes keeps its size.
  if (frame.primaryAxisSizing === 'HUG' || frame.counterAxisSizing === 'HUG') {
    settings.width = columns * Math.max(MIN_GRID_CELL_LENGTH, ...children.map((it) => it.width))
    settings.height = rows * Math.max(MIN_GRID_CELL_LENGTH, ...children.map((it) => it.height))
  }
  return settings
}

/**
 * Equal fractions share the length evenly: three tracks in a width of 300 get 100 each.
 */
function equalTracks(count: number): GridTrack[] {
  return Array.from({ length: count }, () => ({ sizing: 'FR', value: 1 }))
}
