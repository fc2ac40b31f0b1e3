import type { NodeId } from '../../../document/records/node-id'
import { pickKeys, valuesEqual } from '../../../document/records/plain-data'
import type { BoundsRect } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { copyStyleRuns } from '../../../document/records/text-style'
import { wrapsInLayout } from '../../../document/text/wraps-in-layout'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { TextEditState } from '../../../render/text/editing/text-editor'
import { fittedSize } from '../../../render/text/measure-text'
import { boxAroundText, grownBox, neededSize } from '../../../render/text/text-box'
import type { EditorCommandContext, TextEditSnapshot } from '../../command-context'
import { applyChanges, changesEntry } from '../history/changes-entry'
import { withDerivedChanges } from '../history/derived-changes-entry'
import { contentSize } from '../nodes/text-auto-resize'

const BOX_FIELDS = ['x', 'y', 'width', 'height'] as const

interface PendingEdit {
  node: SceneNode
  before: TextEditSnapshot
  after: TextEditSnapshot
}

/** Starts editing a text node on the canvas, after committing any edit in progress. */
export function startTextEditing(context: EditorCommandContext, id: NodeId): void {
  if (context.state.editingTextId !== null) commitTextEdit(context)
  const node = context.graph.getNode(id)
  if (node?.type !== 'TEXT') return
  context.textEditSnapshot = takeSnapshot(node)
  context.state.editingTextId = id
  const isNew = !node.text && createdTextId(context.undo.undoStack.at(-1)) === id
  context.newTextId = isNew ? id : null
  const textEditor = context.getTextEditor()
  textEditor?.setRenderer(context.getRenderer())
  textEditor?.start(node)
  context.requestRender()
}

/**
 * Fits the box to what has been typed so far. Canvas layers, as for opacity, and recorded pictures
 * cut off what lies outside the box.
 */
export function fitEditedText(context: EditorCommandContext): void {
  const textEditor = context.getTextEditor()
  const edit = textEditor?.state
  const before = context.textEditSnapshot
  const node = edit && context.graph.getNode(edit.nodeId)
  if (!node || !before) return
  const box = editedBox(node, before, edit)
  if (valuesEqual(box, pickKeys(node, BOX_FIELDS))) return
  // The text tells listeners that the new width follows from it and is no resize.
  context.graph.updateNode(node.id, { text: node.text, ...box })
  textEditor.rebuildParagraph(node)
}

const CREATION_KEY_PREFIX = 'create-text:'

/** The key of the undo entry that creates a text, which is still empty. */
export function textCreationKey(id: NodeId): string {
  return CREATION_KEY_PREFIX + id
}

/** The text that the undo entry creates, if its key is a `textCreationKey`. */
export function createdTextId(entry: UndoEntry | undefined): NodeId | null {
  const key = entry?.coalesceKey
  return key?.startsWith(CREATION_KEY_PREFIX) ? key.slice(CREATION_KEY_PREFIX.length) : null
}

/**
 * Ends the text edit and records it as one undo entry, if it changed anything. A new text that is
 * still empty would be an invisible layer, so it is removed.
 */
export function commitTextEdit(context: EditorCommandContext): void {
  const edit = pendingEdit(context)
  context.getTextEditor()?.stop()
  context.state.editingTextId = null
  context.textEditSnapshot = null
  if (edit) context.undo.push(applyEdit(context, edit))
  else if (context.newTextId !== null) removeNewText(context, context.newTextId)
  context.newTextId = null
  // Render even if nothing changed: no other event tells screens that the edit ended.
  context.requestRender()
}

function removeNewText({ undo, graph }: EditorCommandContext, id: NodeId): void {
  if (!graph.getNode(id)) return
  undo.moveToTop(textCreationKey(id))
  // What was typed into it may have been undone during the edit, and its redo needs the text.
  if (undo.canRedo) undo.undo()
  else undo.rollbackCoalesced(textCreationKey(id))
}

/**
 * Makes the new text's creation the latest step, because its first content is about to be recorded
 * and undo takes back both. Other steps, such as an uploaded image, may have come between them.
 */
function prepareFirstContent(context: EditorCommandContext): void {
  if (context.newTextId !== null) context.undo.moveToTop(textCreationKey(context.newTextId))
  context.newTextId = null
}

/**
 * Runs an update and records the undo entry that it returns. If the node is being edited, what was
 * typed so far is recorded first; otherwise undoing the update would apply the new style runs to the
 * old text.
 */
export function recordWithTextEdit(
  context: EditorCommandContext,
  node: SceneNode,
  update: () => UndoEntry,
): void {
  if (context.state.editingTextId !== node.id) {
    context.undo.push(update())
    return
  }
  const edit = pendingEdit(context)
  // The entry bypasses the update's open batch: coalescing keeps only the last batch's redo.
  if (edit) context.undo.pushUndoEntry(withDerivedChanges(context, applyEdit(context, edit)))
  const entry = update()
  // A new text is undone as a whole, so what styled it while it was empty is no step of its own.
  if (node.text || context.newTextId === null) {
    prepareFirstContent(context)
    context.undo.push(entry)
  } else {
    // Content that was undone has the box that fitted it in the former style.
    context.undo.redoStack = []
  }
  context.textEditSnapshot = takeSnapshot(node)
  const textEditor = context.getTextEditor()
  if (textEditor?.state?.text !== node.text) textEditor?.start(node)
}

function takeSnapshot(node: SceneNode): TextEditSnapshot {
  return {
    ...pickKeys(node, [
      'text',
      'textAutoResize',
      'textAlignHorizontal',
      'x',
      'y',
      'width',
      'height',
      'figmaDerivedTextGlyphs',
    ]),
    styleRuns: copyStyleRuns(node.styleRuns),
  }
}

/** Null when nothing has changed since the snapshot. */
function pendingEdit(context: EditorCommandContext): PendingEdit | null {
  const edit = context.getTextEditor()?.state
  const before = context.textEditSnapshot
  // The node may have been deleted during the edit.
  const node = edit && context.graph.getNode(edit.nodeId)
  if (!node || !before) return null
  const { textAutoResize } = before
  const isRestored = edit.text === before.text && valuesEqual(node.styleRuns, before.styleRuns)
  // Typing releases a fixed box, which has to be fixed again if the text didn't change in the end.
  if (isRestored && node.textAutoResize !== textAutoResize)
    context.graph.updateNode(node.id, { textAutoResize })
  const box = editedBox(node, before, edit)
  // Imported glyphs show the old text. They are dropped, and only undo brings them back.
  const after = { ...takeSnapshot(node), text: edit.text, ...box, figmaDerivedTextGlyphs: null }
  const isUnchanged = valuesEqual(after, { ...before, figmaDerivedTextGlyphs: null })
  return isUnchanged ? null : { node, before, after }
}

/** Starts from the box before the edit: refitting the last result each time would make it drift. */
function editedBox(
  node: SceneNode,
  before: TextEditSnapshot,
  { text, paragraph }: TextEditState,
): BoundsRect {
  const boxBefore = pickKeys(before, BOX_FIELDS)
  if (text === before.text || !paragraph) return boxBefore
  const edited = { ...node, ...boxBefore, text }
  if (!node.growthWhenEdited) {
    // Only auto layout wraps such a text, and it does so after the edit.
    const line = wrapsInLayout(edited) ? contentSize(edited) : null
    return boxAroundText(edited, line ?? fittedSize(edited, paragraph), paragraph.getHeight())
  }
  // The paragraph may use a substitute for a font that is loading, and this box never shrinks.
  const size = neededSize(edited, contentSize)
  const sizeBefore = contentSize({ ...edited, ...pickKeys(before, ['text', 'styleRuns']) })
  return size ? grownBox(edited, size, sizeBefore?.height) : boxBefore
}

/** Writes the edit into the graph and returns its undo entry. */
function applyEdit(context: EditorCommandContext, { node, before, after }: PendingEdit): UndoEntry {
  prepareFirstContent(context)
  const redoChanges = new Map([[node.id, after]])
  applyChanges(context, redoChanges, [node.id])
  return changesEntry(context, 'Edit text', new Map([[node.id, before]]), redoChanges, [node.id])
}
