/*
 * Edits the modes of a variable collection, with the graph as the one holder of state. Adding,
 * duplicating, removing, renaming and changing the default go through the helpers of
 * `variable-edit`, which make them undoable and request a render in both directions. Switching the
 * active mode skips the history and writes to the graph directly. The actions carry ids and look
 * modes up when they run, because an undo followed by a redo can put a new record under the same
 * id.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { findMode } from '../../../document/graph/variable-modes'
import { randomHexId } from '../../../document/records/random-id'
import type { EditorCommandContext } from '../../command-context'
import { executeRemoval, executeVariableEdit, renameWithUndo } from './variable-edit'

const MODE_ID_BYTES = 8

function appendMode(
  context: EditorCommandContext,
  label: string,
  collectionId: string,
  name: string,
  sourceModeId?: string,
): string {
  // Drawn once, outside the forward action, so a redo adds the mode under the same id and later
  // history entries that name it still find it.
  const modeId = `mode:${randomHexId(MODE_ID_BYTES)}`
  executeVariableEdit(
    context,
    label,
    (graph) => graph.addMode(collectionId, modeId, name, sourceModeId),
    (graph) => graph.removeMode(collectionId, modeId),
  )
  return modeId
}

/** Returns the new mode's id. It starts with the values of the default mode. */
export function addMode(
  context: EditorCommandContext,
  collectionId: string,
  name?: string,
): string | undefined {
  const collection = context.graph.variableCollections.get(collectionId)
  if (!collection) return undefined
  return appendMode(
    context,
    'Add mode',
    collectionId,
    name ?? `Mode ${collection.modes.length + 1}`,
  )
}

/** Returns the new mode's id. */
export function duplicateMode(
  context: EditorCommandContext,
  collectionId: string,
  modeId: string,
): string | undefined {
  const mode = findMode(context.graph, collectionId, modeId)
  return mode && appendMode(context, 'Duplicate mode', collectionId, `${mode.name} copy`, modeId)
}

/** Never removes a collection's last mode. */
export function removeMode(
  context: EditorCommandContext,
  collectionId: string,
  modeId: string,
): void {
  // A missing collection counts as zero modes. Checking before `executeRemoval` keeps a refused
  // removal out of the history.
  const modeCount = context.graph.variableCollections.get(collectionId)?.modes.length ?? 0
  if (modeCount > 1 && findMode(context.graph, collectionId, modeId))
    executeRemoval(context, 'Remove mode', (graph) => takeOutMode(graph, collectionId, modeId))
}

function takeOutMode(graph: SceneGraph, collectionId: string, modeId: string): () => void {
  const collection = graph.variableCollections.get(collectionId)
  const mode = findMode(graph, collectionId, modeId)
  if (!collection || !mode) return () => {}
  // Everything from here to the removal is read first, because the undo needs the state as it was
  // with the mode in place.
  const { defaultModeId } = collection
  const index = collection.modes.indexOf(mode)
  const wasActive = graph.getActiveModeId(collectionId) === modeId
  // Holds the values of every mode, not just the removed one, since the undo replaces each
  // `valuesByMode` whole.
  const values = graph
    .getVariablesForCollection(collectionId)
    .map((variable) => [variable, structuredClone(variable.valuesByMode)] as const)
  graph.removeMode(collectionId, modeId)
  return () => {
    // Puts the same record back at its old place: with B taken out of [A, B, C], index 1 turns [A,
    // C] into [A, B, C] again. The default and active mode are set after this, when the list holds
    // the mode once more.
    collection.modes = collection.modes.toSpliced(index, 0, mode)
    for (const [variable, byMode] of values) variable.valuesByMode = byMode
    graph.setDefaultMode(collectionId, defaultModeId)
    if (wasActive) graph.setActiveMode(collectionId, modeId)
  }
}

export function renameMode(
  context: EditorCommandContext,
  collectionId: string,
  modeId: string,
  name: string,
): void {
  renameWithUndo(context, 'Rename mode', (graph) => findMode(graph, collectionId, modeId), name)
}

export function setDefaultMode(
  context: EditorCommandContext,
  collectionId: string,
  modeId: string,
): void {
  // Read before the edit, as the undo needs it. It is undefined when the collection is missing,
  // and then nothing is recorded.
  const oldModeId = context.graph.variableCollections.get(collectionId)?.defaultModeId
  if (oldModeId === undefined) return
  executeVariableEdit(
    context,
    'Set default mode',
    (graph) => graph.setDefaultMode(collectionId, modeId),
    (graph) => graph.setDefaultMode(collectionId, oldModeId),
  )
}

/** Records no undo entry. */
export function setActiveMode(
  context: EditorCommandContext,
  collectionId: string,
  modeId: string,
): void {
  context.graph.setActiveMode(collectionId, modeId)
  context.requestRender()
}
