/*
 * Sets up an editor with a raster renderer and an input controller for a test, and drives the
 * controller with a simulated mouse. Each page point passes through `pointerAt`, which applies the
 * zoom and pan of that moment.
 */
import { onTestFinished } from 'vitest'
import { setTextMeasurer } from '../../../layout/text-measurer'
import {
  createRasterRenderer,
  createScene,
  type NodeSpec,
} from '../../../render/testing/scene-fixture'
import { createEditor, type Editor } from '../../create-editor'
import { createCanvasInputController } from '../canvas-input-controller'
import { MouseButton, type PointerSample } from '../pointer-sample'
import type { CanvasInputOptions } from '../tool-context'

export type XY = readonly [x: number, y: number]
type Keys = Partial<Omit<PointerSample, 'client' | 'screen' | 'page'>>

export function box(
  id: string,
  x: number,
  y: number,
  width: number,
  height: number,
  fields: Partial<NodeSpec> = {},
): NodeSpec {
  // `fields` comes last, so it can replace even the type.
  return { type: 'RECTANGLE', id, name: id, x, y, width, height, ...fields }
}

export function undoLabels({ undo }: Editor): string[] {
  return undo.undoStack.map((entry) => entry.label)
}

/** The left button at a point of the page. */
export function pointerAt(editor: Editor, [x, y]: XY, keys?: Keys): PointerSample {
  const { zoom, panX, panY } = editor.state
  // At zoom 2 and pan 10, page x 5 becomes screen x 20.
  const screen = { x: x * zoom + panX, y: y * zoom + panY }
  // Client and screen positions are equal, as if the canvas sat at the window's origin.
  return {
    page: { x, y },
    screen,
    client: screen,
    button: MouseButton.left,
    shiftKey: false,
    altKey: false,
    ...keys,
  }
}

/** An editor with a real renderer and a mouse. Points are in page coordinates. */
export async function createInputFixture(specs: NodeSpec[], options?: CanvasInputOptions) {
  const { graph, pageId } = createScene(...specs)
  const editor = createEditor({ graph })
  const renderer = await createRasterRenderer(16)
  editor.setGraphicsLibrary(renderer.graphicsLibrary, renderer)
  // The text measurer is set for the whole module, so it is reset here to keep it from reaching
  // the next test.
  onTestFinished(() => {
    editor.textEditor?.stop()
    setTextMeasurer(null)
    renderer.destroy()
  })
  const input = createCanvasInputController(editor, options)

  const mouse = {
    down: (point: XY, keys?: Keys) => input.press(pointerAt(editor, point, keys)),
    move: (point: XY, keys?: Keys) => input.move(pointerAt(editor, point, keys)),
    up: input.release,
    click(point: XY, keys?: Keys) {
      mouse.down(point, keys)
      mouse.up()
    },
    // Both clicks run in full before the double click, in the order a browser sends them.
    doubleClick(point: XY) {
      mouse.click(point)
      mouse.click(point)
      return input.doubleClick(pointerAt(editor, point))
    },
    // There is a single move, straight to the end point.
    drag(from: XY, to: XY, keys?: Keys) {
      mouse.down(from, keys)
      mouse.move(to, keys)
      mouse.up()
    },
  }

  return {
    editor,
    graph,
    pageId,
    input,
    mouse,
    node: (id: string) => graph.getNode(id)!,
    selection: () => [...editor.state.selectedIds],
    // Both zooms must agree: `pointerAt` reads the editor's state, while `handleZoom` reads the
    // renderer when it scales the hit radii.
    setZoom(zoom: number) {
      editor.state.zoom = zoom
      renderer.zoom = zoom
    },
  }
}
