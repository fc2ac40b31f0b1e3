/*
 * Compares frames from a long-lived renderer, which may replay what it kept from earlier frames,
 * with frames from a renderer made for that one comparison. Both draw the same editor state and
 * graph, so a difference means that the first one showed something stale. One test applies a
 * seeded sequence of edits and compares after each; the other waits for a font request to settle
 * without any edit. The throwaway renderer uses the text resources of the long-lived one, so both
 * see the same fonts.
 */
import { expect, test } from 'vitest'
import type { SceneNode } from '../../document/records/scene-node'
import { seededRandom } from '../../document/testing/seeded-random'
import { createEditor, type Editor } from '../../editor/create-editor'
import { readPackageFile } from '../../fonts/built-in/built-in-font-files'
import { fontManager } from '../../fonts/font-manager'
import { pathDataToVectorNetwork } from '../paths/parse-path-data'
import { BUSY_SCENE_SIZE, createBusyScene } from '../testing/busy-scene'
import {
  BLUE,
  countDifferentPixels,
  createRasterRenderer,
  createScene,
  effect,
  fill,
  framePixels,
  RED,
  stroke,
} from '../testing/scene-fixture'
import { CanvasRenderer } from './canvas-renderer'
import type { RenderLayer } from './frame'

/**
 * The last step replaces the graph, so a run makes 59 random edits and one replacement.
 */
const STEPS = 60

function drawFrame(
  renderer: CanvasRenderer,
  { state, graph }: Editor,
  layer: RenderLayer,
): Uint8Array {
  // There is no text editor and the rulers are off, so the pixels depend on the editor state, the
  // graph and the layer.
  renderer.renderFromEditorState(state, graph, null, BUSY_SCENE_SIZE, BUSY_SCENE_SIZE, false, layer)
  return framePixels(renderer)
}

/** Draws with a renderer that has never drawn. It borrows the fonts, which are slow to copy. */
function freshFrame(
  { graphicsLibrary: library, text }: CanvasRenderer,
  editor: Editor,
  layer: RenderLayer,
) {
  const fresh = new CanvasRenderer(library, library.MakeSurface(BUSY_SCENE_SIZE, BUSY_SCENE_SIZE)!)
  // The renderer's own text resources are set aside and put back before destroy, because destroy
  // also destroys whatever is in text. Without the swap back, the borrowed fonts would be gone for
  // the renderer under test.
  const ownText = fresh.text
  const pixels = drawFrame(Object.assign(fresh, { text }), editor, layer)
  Object.assign(fresh, { text: ownText }).destroy()
  return pixels
}

/**
 * Returns name and edit pairs. The random values are drawn when an edit runs, so a seed repeats a
 * run only while the order of the edits and of their random calls stays the same.
 */
function randomEdits(editor: Editor, random: (limit: number) => number) {
  // Each channel is one of 0, 0.25, 0.5, 0.75 and 1; random(5) = 3 gives 0.75.
  const color = () => ({ r: random(5) / 4, g: random(5) / 4, b: random(5) / 4, a: 1 })
  const update = (node: SceneNode, changes: Partial<SceneNode>) =>
    editor.updateNodeWithUndo(node.id, changes)
  // Previews go straight to the graph instead of through the editor's undoable update.
  const preview = (node: SceneNode, changes: Partial<SceneNode>) =>
    editor.graph.updateNodePreview(node.id, changes)
  const edits: Record<string, (node: SceneNode) => unknown> = {
    fill: (node) => update(node, { fills: [fill(color())] }),
    stroke: (node) => update(node, { strokes: [stroke(1 + random(5))] }),
    shadow: (node) =>
      update(node, { effects: [effect('DROP_SHADOW', { offset: { x: random(9), y: 5 } })] }),
    rotate: (node) => update(node, { rotation: random(360), flipX: random(2) === 0 }),
    // Sets text and outline together, whatever the node's type, so one edit serves both text and
    // vector nodes. With random(30) = 12 the path runs from 0,0 to 12,20 and then level to 30,20.
    content: (node) =>
      update(node, {
        text: `T${random(9)}`,
        vectorNetwork: pathDataToVectorNetwork(`M0 0L${random(30)} 20H30`),
      }),
    movePreview: (node) => preview(node, { x: node.x + 3 }),
    sizePreview: (node) => preview(node, { width: 15 + random(20) }),
    variable(node) {
      const { graph } = editor
      const collection = graph.createCollection('Colors')
      const variable = graph.createVariable('color', 'COLOR', collection.id, color())
      // The binding points at the first fill. A node without fills leaves the new variable
      // unbound.
      if (node.fills.length > 0) graph.bindVariable(node.id, 'fills/0/color', variable.id)
    },
    // Values are overwritten in place for every variable and mode, so the render request is what
    // tells the editor about the change.
    variableValues() {
      for (const { valuesByMode } of editor.graph.variables.values()) {
        for (const mode of Object.keys(valuesByMode)) valuesByMode[mode] = color()
      }
      editor.requestRender()
    },
    // The new node takes over the old id but has another size and look, so anything still cached
    // under that id would show. Nodes with children are left alone.
    recreate({ id, type, parentId, x, y, childIds }) {
      if (childIds.length > 0) return
      editor.graph.deleteNode(id)
      editor.graph.createNode(type, parentId!, {
        id,
        x,
        y,
        width: 20,
        height: 20,
        effects: [effect('DROP_SHADOW')],
      })
    },
    undo: () => editor.undoAction(),
    zoom: () => Object.assign(editor.state, { zoom: random(2) === 0 ? 1 : 0.75 }),
  }
  return Object.entries(edits)
}

test.each<[RenderLayer, number]>([
  ['full', 1],
  ['full', 2],
  ['scene', 3],
])(
  'after random edits the cached %s frame equals a fresh one (seed %i)',
  async (layer, seed) => {
    const renderer = await createRasterRenderer(BUSY_SCENE_SIZE)
    const editor = createEditor({ graph: createBusyScene().graph })
    editor.setGraphicsLibrary(renderer.graphicsLibrary, renderer)
    const { int } = seededRandom(seed)
    // Results stay below the limit, which keeps them valid as array indexes.
    const random = (limit: number) => int(0, limit - 1)
    // The backing shows a zoom only after a delay.
    const edits = randomEdits(editor, random).filter(
      ([name]) => layer === 'full' || name !== 'zoom',
    )
    // Fills the caches before the first edit, so that step 0 can already expose a stale picture.
    drawFrame(renderer, editor, layer)
    for (let step = 0; step < STEPS; step++) {
      // The list is read again at each step, because recreating a node or undoing can change the
      // tree.
      const nodes = editor.graph.flattenTree(editor.state.currentPageId)
      const { node } = nodes[random(nodes.length)]!
      const [name, edit] = edits[random(edits.length)]!
      // The final step ignores the picked edit, although a failure message would still name it.
      if (step === STEPS - 1) editor.replaceGraph(createBusyScene().graph)
      else edit(node)
      const cached = drawFrame(renderer, editor, layer)
      // A preview is drawn directly where the fresh renderer replays a recording.
      const differences = countDifferentPixels(cached, freshFrame(renderer, editor, layer), 40)
      // Up to four differing pixels pass. The step, edit name and node type, with the seed in the
      // title, are enough to replay a failure.
      expect(differences, `step ${step}: ${name} of a ${node.type}`).toBeLessThan(5)
    }
    renderer.destroy()
  },
  30_000,
)

test.each([
  [
    'arrives',
    'Late Serif',
    () => readPackageFile('@expo-google-fonts/inter/700Bold/Inter_700Bold.ttf'),
  ],
  ['is not found', 'Lost Serif', async () => null],
])(
  'text appears without an edit when its font %s',
  async (_name, fontFamily, loadFace) => {
    const renderer = await createRasterRenderer(BUSY_SCENE_SIZE)
    const { graph } = createScene({
      type: 'TEXT',
      text: 'Hi',
      fontSize: 60,
      fontFamily,
      fills: [fill(RED)],
      effects: [effect('DROP_SHADOW', { color: BLUE })],
    })
    const editor = createEditor({ graph })
    // Answers for the tested family alone; other families get null.
    fontManager.setHostFontLoader(async (family) => (family === fontFamily ? loadFace() : null))
    let frame: Uint8Array = new Uint8Array()
    // The callback outlives this await: it runs again whenever a font request settles, and then
    // stores the new frame.
    await renderer.loadFonts(() => {
      frame = drawFrame(renderer, editor, 'full')
    })
    // Starting the poll from this same frame gives zero differences, so the count can rise only
    // when the callback has drawn again.
    const pending = drawFrame(renderer, editor, 'full')
    frame = pending

    await expect
      .poll(() => countDifferentPixels(frame, pending), { timeout: 10_000 })
      .toBeGreaterThan(500)
    // No preview is involved here, so the match has to be exact.
    expect(countDifferentPixels(frame, freshFrame(renderer, editor, 'full'))).toBe(0)
    // The font manager is shared by the tests in this module, so the loader must not stay
    // installed.
    fontManager.setHostFontLoader(null)
    renderer.destroy()
  },
  30_000,
)
