import { createEditor } from '../../engine/editor/create-editor'
import { createCanvasInputController } from '../../engine/editor/input/canvas-input-controller'
import { MouseButton, type PointerSample } from '../../engine/editor/input/pointer-sample'
import { loadGraphicsLibrary } from '../../engine/render/library/graphics-library'
import { CanvasRenderer } from '../../engine/render/renderer/canvas-renderer'
import { compare, elapsedMs } from './compare'

const GRID_SIZE = 100
const CELL = 40
const RUNS = 15
const MOVES_PER_RUN = 100

/** Points along the grid's diagonal, so that on average half the rectangles lie above the hit. */
const pointers = Array.from({ length: MOVES_PER_RUN }, (_, index): PointerSample => {
  const page = { x: index * CELL + 15, y: index * CELL + 15 }
  return {
    page,
    screen: page,
    client: page,
    button: MouseButton.left,
    shiftKey: false,
    altKey: false,
  }
})

export async function measure(): Promise<void> {
  const editor = createEditor()
  const { graph, state } = editor
  for (let index = 0; index < GRID_SIZE ** 2; index++) {
    const [x, y] = [(index % GRID_SIZE) * CELL, Math.floor(index / GRID_SIZE) * CELL]
    graph.createNode('RECTANGLE', state.currentPageId, { x, y, width: 30, height: 30 })
  }
  const library = await loadGraphicsLibrary()
  const renderer = new CanvasRenderer(library, library.MakeSurface(1, 1)!)
  editor.setGraphicsLibrary(library, renderer)
  const input = createCanvasInputController(editor)

  const pair = {
    ours: () => elapsedMs(() => pointers.forEach(input.move)),
    bare: () =>
      elapsedMs(() => {
        for (const { page } of pointers) graph.hitTestDeep(page.x, page.y, state.currentPageId)
      }),
  }
  editor.selectAtPoint(15, 15)
  await compare(`${MOVES_PER_RUN} hover moves among 10,000 rectangles / hitTestDeep`, 2, RUNS, pair)
  input.press(pointers[0]!)
  await compare(`${MOVES_PER_RUN} drag steps among 10,000 rectangles / hitTestDeep`, 4, RUNS, pair)
  input.release()
  renderer.destroy()
}
