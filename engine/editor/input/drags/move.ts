/*
 * Moves the selected nodes, or copies of them, with the pointer and settles them on release.
 * Starting a drag records each node's position, later pointer moves write position previews into
 * the graph and leave hints (drop target, insert indicator, snap guides) in the editor state, and
 * the release reads those hints to choose between a layout insertion, a new parent and a plain
 * move. The previews must be taken back before the real edits are made, so that undo returns to
 * the positions at the press.
 */
import { pageDeltaToParent, parentOf } from '../../../document/geometry/node-transform'
import { absoluteOrientation, orientationInParent } from '../../../document/geometry/orientation'
import { normalizeDegrees } from '../../../document/geometry/rotation'
import { distanceBetween } from '../../../document/geometry/vector-math'
import { existingNodes, outermostNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import { valuesEqual } from '../../../document/records/plain-data'
import type { PagePoint, Point, ScreenPoint } from '../../../document/records/point'
import type { NodeLookup, SceneNode } from '../../../document/records/scene-node'
import type { LayoutInsertIndicator } from '../../../document/records/state/overlay-hints'
import { messageGroups } from '../../../i18n/editor-i18n'
import { capturePlacements, type Placement } from '../../commands/history/placements'
import type { Editor } from '../../create-editor'
import { dropIntoLayout } from '../auto-layout/drop-into-layout'
import { isInLayoutBand, updateLayoutInsertIndicator } from '../auto-layout/insert-indicator'
import type { PointerSample } from '../pointer-sample'
import { isEditable, type ToolContext } from '../tool-context'
import { type DropRules, dropRulesFor, findDropTarget, pullOutOfParentFrames } from './drop-target'
import { measureSnapGeometry, type SnapGeometry, snapMoveDelta } from './move-snapping'

/** A press that travels fewer screen pixels than this is a click. */
const MOVE_THRESHOLD = 3
/** A drop into an auto layout within this many page units of the press reorders nothing. */
const REORDER_THRESHOLD = 3

export interface MoveDrag {
  type: 'move'
  start: PagePoint
  current: PagePoint
  startScreen: ScreenPoint
  /** The moved nodes' positions at the press. */
  originals: ReadonlyMap<NodeId, Point>
  /** Null until the pointer has passed the threshold. */
  moving: { snap: SnapGeometry | null; drop: DropRules; entersFlow: boolean } | null
  /**
   * Set while a single auto layout child is reordered in place instead of following the pointer.
   */
  autoLayoutParentId: NodeId | null
  /** Set when the moved nodes are the copies made by an Alt-drag. */
  duplicatedPreviousSelection: ReadonlySet<NodeId> | null
}

/**
 * Returns null when no editable node is left to move. Editability is tested twice, because the
 * root found for a selected node can be a different node, an instance further up.
 */
export function beginMove(editor: Editor, pointer: PointerSample): MoveDrag | null {
  const { graph } = editor
  const roots = editableSelection(editor).map((node) => moveRootOf(node, graph))
  const nodes = outermostNodes(
    graph,
    roots.filter((root) => isEditable(editor, root)),
  )
  const [first] = nodes
  if (!first) return null
  // Reordering in place needs exactly one node in the flow. Several nodes, or an absolute one,
  // follow the pointer from the start.
  const autoLayoutParentId = nodes.length === 1 && isInFlow(first, graph) ? first.parentId : null
  return { ...createMoveDrag(nodes, pointer), autoLayoutParentId }
}

/**
 * The copies exist as soon as the drag begins, and `moving` is set at once, so the click threshold
 * doesn't apply to them. Component sync stays paused from here until `finishMove`.
 */
export function beginDuplicateMove(editor: Editor, pointer: PointerSample): MoveDrag | null {
  const { graph, state } = editor
  // Holds the whole selection, including nodes that aren't editable and therefore get no copy.
  const duplicatedPreviousSelection = state.selectedIds
  const suffix = messageGroups.panels.getState().nodeCopyString
  const copies = outermostNodes(graph, editableSelection(editor)).flatMap(
    ({ id, parentId, name }) =>
      graph.cloneTree(id, parentId ?? state.currentPageId, { name: name + suffix }) ?? [],
  )
  // Must come before the pause: without a drag, `finishMove` would not be there to end it.
  if (copies.length === 0) return null
  editor.setComponentSyncPaused(true)
  editor.select(copies.map((copy) => copy.id))
  const drag = { ...createMoveDrag(copies, pointer), duplicatedPreviousSelection }
  // By now the copies are selected, and `startMoving` ignores what is selected. The nodes they
  // came from can still serve for snapping.
  return { ...drag, moving: startMoving(editor, drag) }
}

function createMoveDrag(nodes: readonly SceneNode[], { page, screen }: PointerSample): MoveDrag {
  return {
    type: 'move',
    start: page,
    current: page,
    startScreen: screen,
    originals: new Map(nodes.map(({ id, x, y }) => [id, { x, y }])),
    moving: null,
    autoLayoutParentId: null,
    duplicatedPreviousSelection: null,
  }
}

function editableSelection(editor: Editor): SceneNode[] {
  return existingNodes(editor.graph, editor.state.selectedIds).filter((node) =>
    isEditable(editor, node),
  )
}

/** Whether auto layout leaves the node where it is. */
function isAbsolute({ layoutPositioning }: SceneNode): boolean {
  return layoutPositioning === 'ABSOLUTE'
}

function isInFlow(node: SceneNode, graph: NodeLookup): boolean {
  return !isAbsolute(node) && (parentOf(node, graph)?.layoutMode ?? 'NONE') !== 'NONE'
}

/** An instance placed by auto layout moves as a whole, whichever part of it was pressed. */
function moveRootOf(node: SceneNode, graph: NodeLookup): SceneNode {
  // The walk goes on to the top instead of stopping at the first match, so with an instance inside
  // another one, both in a flow, the outer one moves.
  let root = node
  for (let ancestor = parentOf(node, graph); ancestor; ancestor = parentOf(ancestor, graph)) {
    if (ancestor.type === 'INSTANCE' && isInFlow(ancestor, graph)) root = ancestor
  }
  return root
}

function startMoving(
  editor: Editor,
  { originals, start }: MoveDrag,
): NonNullable<MoveDrag['moving']> {
  const { graph, state } = editor
  const nodes = existingNodes(graph, originals.keys())
  // The two sets differ when a selected part was replaced by its instance: the part must not act
  // as a snap or drop candidate for its own ancestor.
  const ignoredIds = new Set([...originals.keys(), ...state.selectedIds])
  return {
    snap: measureSnapGeometry(editor, nodes, ignoredIds),
    drop: dropRulesFor(graph, nodes, ignoredIds, start),
    entersFlow: !nodes.every(isAbsolute),
  }
}

/**
 * Runs on each pointer move. It either updates the reorder indicator and leaves the node in place,
 * or previews the new positions and refreshes the hints that `dropNodes` will read.
 */
export function updateMove(
  { editor, keepParents }: ToolContext,
  drag: MoveDrag,
  { page, screen }: PointerSample,
): void {
  const travel = distanceBetween(screen, drag.startScreen)
  // A travel of exactly 3 starts the move. Once `moving` is set this test is skipped, so returning
  // to the start doesn't turn the drag back into a click.
  if (!drag.moving && travel < MOVE_THRESHOLD) return
  drag.moving ??= startMoving(editor, drag)
  drag.current = page
  const { snap, drop, entersFlow } = drag.moving

  const layoutParent = drag.autoLayoutParentId && editor.graph.getNode(drag.autoLayoutParentId)
  if (layoutParent && isInLayoutBand(editor.graph, layoutParent, page)) {
    // Returning here skips the position previews, so the node stays in its slot while only the
    // indicator changes.
    updateLayoutInsertIndicator(editor, layoutParent, page, new Set(drag.originals.keys()))
    return
  }
  // Once the pointer has left the frame's reorder band, the node follows it until the release.
  drag.autoLayoutParentId = null

  const target = keepParents ? null : findDropTarget(editor, drop, page)
  let delta = { x: page.x - drag.start.x, y: page.y - drag.start.y }
  // In a flow the layout decides the final position, so snapping is left out and old guides are
  // cleared. Nodes that are all absolute keep their free position and snap as usual.
  if (target && target.layoutMode !== 'NONE' && entersFlow) {
    updateLayoutInsertIndicator(editor, target, page, new Set(drag.originals.keys()))
    editor.setSnapGuides([])
  } else {
    // An indicator left over from an earlier move would make the release insert the nodes into
    // that layout.
    editor.setLayoutInsertIndicator(null)
    if (snap) delta = snapMoveDelta(editor, snap, delta)
  }
  previewPositions(editor, drag, delta)
  editor.setDropTarget(target?.id ?? null)
  editor.requestRepaint()
}

/**
 * Starts from the positions at the press on each call, so rounding doesn't add up over a long
 * drag. The page delta is converted per node, since the parents can differ: x 10 with a converted
 * delta of 3.6 is shown at 14.
 */
function previewPositions({ graph }: Editor, { originals }: MoveDrag, pageDelta: Point): void {
  for (const [id, { x, y }] of originals) {
    const node = graph.getNode(id)
    if (!node) continue
    const delta = pageDeltaToParent(node, graph, pageDelta)
    graph.updateNodePositionPreview(id, Math.round(x + delta.x), Math.round(y + delta.y))
  }
}

export function finishMove(context: ToolContext, drag: MoveDrag): void {
  try {
    dropNodes(context, drag)
  } finally {
    // In `finally`, so that a drop that throws doesn't leave component sync paused.
    if (drag.duplicatedPreviousSelection) context.editor.setComponentSyncPaused(false)
  }
}

function dropNodes({ editor, keepParents }: ToolContext, drag: MoveDrag): void {
  const { graph } = editor
  const { originals, duplicatedPreviousSelection } = drag
  // Read before the calls below clear them, as they carry the result of the last pointer move.
  const { dropTargetId, layoutInsertIndicator } = editor.state
  editor.setLayoutInsertIndicator(null)
  editor.setSnapGuides([])
  editor.setDropTarget(null)
  if (!drag.moving) return

  const nodes = existingNodes(graph, originals.keys())
  const ids = nodes.map((node) => node.id)
  // The indicator takes precedence over the drop target, since it also names the place within the
  // parent.
  if (layoutInsertIndicator) {
    finishLayoutDrop(editor, drag, nodes, layoutInsertIndicator)
    return
  }
  const hasMoved = nodes.some(
    ({ id, x, y }) => x !== originals.get(id)?.x || y !== originals.get(id)?.y,
  )
  // Copies that were never moved away would lie exactly on their sources, so they are removed.
  if (!hasMoved) {
    if (duplicatedPreviousSelection) discardCopies(editor, ids, duplicatedPreviousSelection)
    return
  }
  // The previewed positions are in the coordinates of the old parent, so they are written before
  // the parent changes. The commit comes last and gets the earlier placements.
  runDrop(editor, nodes, duplicatedPreviousSelection ? 'Duplicate' : 'Move', () => {
    const before = applyPreviewedPositions(editor, nodes, originals)
    if (dropTargetId) editor.reparentNodes(ids, dropTargetId)
    else if (!keepParents) pullOutOfParentFrames(editor, nodes)
    if (duplicatedPreviousSelection) editor.commitDuplicateMove(ids, duplicatedPreviousSelection)
    else editor.commitMoveWithReparent(before)
  })
}

/**
 * Runs the drop as one undo step. Nodes that get another parent keep their rotation and flips as
 * seen on the page.
 */
function runDrop(
  editor: Editor,
  nodes: readonly SceneNode[],
  label: string,
  drop: () => void,
): void {
  const { graph } = editor
  // Taken before the drop, because a new parent changes how the same rotation looks on the page.
  const origins = nodes.map((node) => ({
    node,
    parentId: node.parentId,
    onPage: absoluteOrientation(node, graph),
  }))
  editor.undo.runBatch(label, () => {
    drop()
    for (const { node, parentId, onPage } of origins) {
      const parent = parentOf(node, graph)
      if (!parent || parent.id === parentId) continue
      const { rotation, flipX, flipY } = node
      // Normalizing keeps a mere difference in notation, such as −90 against 270, from counting as
      // a change.
      const current = { rotation: normalizeDegrees(rotation), flipX, flipY }
      const orientation = orientationInParent(onPage, parent, graph)
      if (!valuesEqual(orientation, current)) editor.updateNodeWithUndo(node.id, orientation)
    }
  })
}

function finishLayoutDrop(
  editor: Editor,
  { start, current, originals, duplicatedPreviousSelection: previousSelection }: MoveDrag,
  nodes: readonly SceneNode[],
  indicator: LayoutInsertIndicator,
): void {
  const ids = nodes.map((node) => node.id)
  // Measured in page units, unlike the threshold that starts the move: at zoom 4, a travel of 8
  // screen pixels is 2 units and reorders nothing.
  if (distanceBetween(current, start) < REORDER_THRESHOLD) {
    revertPreviews(editor, originals)
    if (previousSelection) discardCopies(editor, ids, previousSelection)
    return
  }
  const absolute = nodes.filter(isAbsolute)
  runDrop(editor, nodes, previousSelection ? 'Duplicate' : 'Reorder', () => {
    // Only absolute nodes keep their dragged position. The call still reverts the previews of the
    // others, which `dropIntoLayout` places afterwards.
    const before = applyPreviewedPositions(editor, absolute, originals)
    editor.reparentNodes(
      absolute.map((node) => node.id),
      indicator.parentId,
    )
    if (previousSelection) editor.commitDuplicateMove(ids, previousSelection)
    else if (absolute.length > 0) editor.commitMoveWithReparent(before)
    dropIntoLayout(editor, ids, indicator)
  })
}

function revertPreviews({ graph }: Editor, originals: MoveDrag['originals']): void {
  for (const [id, { x, y }] of originals) graph.updateNodePositionPreview(id, x, y)
}

/** Turns the previews into edits and returns where the nodes were before, indices included. */
function applyPreviewedPositions(
  editor: Editor,
  nodes: readonly SceneNode[],
  originals: MoveDrag['originals'],
): Map<NodeId, Placement> {
  const { graph } = editor
  // The previewed coordinates are copied first, because the revert overwrites them. Capturing
  // placements only after the revert makes them describe the state at the press.
  const previewed = nodes.map(({ id, x, y }) => ({ id, x, y }))
  revertPreviews(editor, originals)
  const before = capturePlacements(graph, originals.keys())
  // Layout waits for the commit: here it would pull a node leaving its frame back into the flow.
  for (const { id, x, y } of previewed) graph.updateNode(id, { x, y })
  return before
}

function discardCopies(
  editor: Editor,
  ids: readonly NodeId[],
  previousSelection: ReadonlySet<NodeId>,
): void {
  for (const id of ids.toReversed()) editor.graph.deleteNode(id)
  editor.select([...previousSelection])
}
