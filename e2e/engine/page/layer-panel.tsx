/*
 * Mounts layer tree rows as plain buttons in a React root of their own, over the page's right
 * edge, with the editor supplied through context. A row takes its name, selection and drop
 * instruction from the layer tree hooks and reports its id after rendering. The ids collect in one
 * array that the caller keeps, so a test can tell which rows an action rendered.
 */
import { StrictMode, useEffect, useEffectEvent, useRef } from 'react'
import { createRoot } from 'react-dom/client'
import type { Editor } from '../../../engine/editor/create-editor'
import { provideEditor } from '../../../engine/view/editor-context'
import {
  useLayerTreeContext,
  useLayerTreeItem,
} from '../../../engine/view/layer-tree/layer-tree-context'
import type { LayerTreeRow } from '../../../engine/view/layer-tree/layer-tree-items'
import { LayerTreeRoot } from '../../../engine/view/layer-tree/layer-tree-root'

const ROW_HEIGHT = 40

function Row({ row, onRender }: { row: LayerTreeRow; onRender(id: string): void }) {
  const { setupDrag, setRowRef, select, selectedIds, instruction, instructionTargetId } =
    useLayerTreeContext()
  const { id, name } = useLayerTreeItem(row.node)
  const ref = useRef<HTMLButtonElement>(null)
  // Reads the row of the latest render, so the drag set up below sees current data without being
  // set up again for each new row object.
  const getRow = useEffectEvent(() => row)
  // Without a dependency list this runs after each render of the row, which is what makes the log
  // a record of renders.
  useEffect(() => onRender(id))
  useEffect(() => {
    setRowRef(id, ref.current)
    return setupDrag(ref.current!, () => getRow())
  }, [id, setRowRef, setupDrag])
  return (
    <button
      ref={ref}
      type="button"
      aria-pressed={selectedIds.has(id)}
      data-instruction={instructionTargetId === id ? instruction?.type : undefined}
      style={{ display: 'block', width: '100%', height: ROW_HEIGHT }}
      onClick={() => select(id)}
    >
      {name}
    </button>
  )
}

/** Shows five rows of the layer tree over the canvas. Returns a live log of rendered row ids. */
export function mountLayerPanel(editor: Editor): string[] {
  const renderedIds: string[] = []
  const panel = (
    <div
      style={{
        position: 'fixed',
        top: 0,
        right: 0,
        width: 200,
        height: 5 * ROW_HEIGHT,
        overflow: 'auto',
      }}
    >
      <LayerTreeRoot>
        {({ flattenItems }) =>
          flattenItems.map((row) => (
            <Row key={row.node.id} row={row} onRender={(id) => void renderedIds.push(id)} />
          ))
        }
      </LayerTreeRoot>
    </div>
  )
  const host = document.body.appendChild(document.createElement('div'))
  // React renders later than this call, so the returned array starts empty and fills afterwards.
  createRoot(host).render(<StrictMode>{provideEditor(editor, panel)}</StrictMode>)
  return renderedIds
}
