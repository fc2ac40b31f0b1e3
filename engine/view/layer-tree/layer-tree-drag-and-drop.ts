/*
 * Lets rows of the layer tree be dragged onto each other and turns a drop into a move in the
 * document. Each row is registered as both draggable and drop target, and its data carries the
 * node id under a key private to this tree. During a drag the hovered row's instruction goes into
 * a small store for display. On release the monitor works out the instruction from the target's
 * data again, has `dropRow` move the node, and clears the store.
 */
import {
  draggable,
  dropTargetForElements,
  monitorForElements,
} from '@atlaskit/pragmatic-drag-and-drop/adapter/element-adapter'
import { combine } from '@atlaskit/pragmatic-drag-and-drop/utils/combine'
import type { Instruction } from '@atlaskit/pragmatic-drag-and-drop-hitbox/tree-item'
import { attachInstruction } from '@atlaskit/pragmatic-drag-and-drop-hitbox/tree-item/attach-instruction'
import { extractInstruction } from '@atlaskit/pragmatic-drag-and-drop-hitbox/tree-item/extract-instruction'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { NodeId } from '../../document/records/node-id'
import type { Editor } from '../../editor/create-editor'
import { dropRow, type RowDropType } from './drop-row'
import type { LayerTreeRow } from './layer-tree-items'
import type { LayerTreeStore } from './layer-tree-store'

type RowDropInstruction = Extract<Instruction, { type: RowDropType }>

export interface LayerTreeDragState {
  draggingId: NodeId | null
  /** Where a drop on the row `instructionTargetId` would put the dragged node. */
  instruction: RowDropInstruction | null
  instructionTargetId: NodeId | null
}

export interface LayerTreeDragAndDrop {
  state: StoreApi<LayerTreeDragState>
  /** Makes a row draggable and a drop target until the returned function is called. */
  setupDrag(element: HTMLElement, getRow: () => LayerTreeRow): () => void
  /** Applies drops until the returned function is called. */
  monitor(): () => void
}

type DragData = Record<string | symbol, unknown>

/**
 * Both fields are cleared together, so a target id never remains without its instruction.
 */
const NO_INSTRUCTION = { instruction: null, instructionTargetId: null }

export function createLayerTreeDragAndDrop(
  editor: Editor,
  tree: LayerTreeStore,
  getIndentPerLevel: () => number,
): LayerTreeDragAndDrop {
  const state = createStore<LayerTreeDragState>(() => ({ draggingId: null, ...NO_INSTRUCTION }))
  // The drag-and-drop library is page-wide: this key tells the tree's rows from other draggables.
  const rowIdKey = Symbol('layer-tree-row')

  function rowIdOf(data: DragData): NodeId | null {
    const id = data[rowIdKey]
    return typeof id === 'string' ? id : null
  }

  // `onDrag` fires repeatedly while the pointer is over a row, so an unchanged result must not
  // notify subscribers. Instructions are compared by identity; a blocked one hides the target as
  // well.
  function showInstruction(data: DragData): void {
    const instruction = usableInstruction(data)
    const instructionTargetId = instruction && rowIdOf(data)
    const shown = state.getState()
    if (shown.instruction === instruction && shown.instructionTargetId === instructionTargetId)
      return
    state.setState({ instruction, instructionTargetId })
  }

  function setupDrag(element: HTMLElement, getRow: () => LayerTreeRow): () => void {
    return combine(
      draggable({
        element,
        // `getRow` is called at each event instead of once at setup, so the element can come to
        // show another row without being registered again.
        getInitialData: () => ({ [rowIdKey]: getRow().node.id }),
        onDragStart: () => state.setState({ draggingId: getRow().node.id }),
      }),
      dropTargetForElements({
        element,
        // Refuses foreign draggables and the dragged row itself. A descendant of the dragged row
        // still passes here; `dropRow` is what turns that move down.
        canDrop({ source }) {
          const sourceId = rowIdOf(source.data)
          return sourceId !== null && sourceId !== getRow().node.id
        },
        // Runs again as the pointer moves, since the instruction depends on its position within
        // the row. A row with children counts as expanded even while collapsed, and in that mode
        // the library offers no drop below it. Blocked kinds come back as `instruction-blocked`,
        // which `usableInstruction` maps to null.
        getData({ input }) {
          const { node, level, hasChildren } = getRow()
          return attachInstruction(
            { [rowIdKey]: node.id },
            {
              input,
              element,
              indentPerLevel: getIndentPerLevel(),
              currentLevel: level,
              mode: hasChildren ? 'expanded' : 'standard',
              block: editor.graph.isContainer(node.id) ? ['reparent'] : ['make-child', 'reparent'],
            },
          )
        },
        // A sticky target stays current when the pointer moves off it onto no other target, so a
        // release in a gap still uses the last row.
        getIsSticky: () => true,
        onDragEnter: ({ self }) => showInstruction(self.data),
        onDrag: ({ self }) => showInstruction(self.data),
        onDragLeave: () => state.setState(NO_INSTRUCTION),
      }),
    )
  }

  function applyDrop(source: DragData, target: DragData): void {
    const sourceId = rowIdOf(source)
    const targetId = rowIdOf(target)
    const type = usableInstruction(target)?.type
    // `dropRow` stands last because it changes the document: it runs only once both ids and a
    // usable type are known.
    if (!sourceId || !targetId || !type || !dropRow(editor, sourceId, targetId, type)) return
    const { expanded } = tree.state.getState()
    // Opens the new parent, or the row just dropped into it would disappear from view.
    if (type === 'make-child' && !expanded.includes(targetId)) {
      tree.actions.setExpanded([...expanded, targetId])
    }
  }

  function monitor(): () => void {
    return monitorForElements({
      canMonitor: ({ source }) => rowIdOf(source.data) !== null,
      onDrop({ source, location }) {
        // Targets are listed from the innermost outwards. The list is empty when the drag is
        // cancelled or ends over no target; then nothing moves, but the drag state is still
        // cleared.
        const [innermost] = location.current.dropTargets
        if (innermost) applyDrop(source.data, innermost.data)
        state.setState({ draggingId: null, ...NO_INSTRUCTION })
      },
    })
  }

  return { state, setupDrag, monitor }
}

function usableInstruction(data: DragData): RowDropInstruction | null {
  const instruction = extractInstruction(data)
  if (instruction?.type === 'instruction-blocked' || instruction?.type === 'reparent') return null
  return instruction
}
