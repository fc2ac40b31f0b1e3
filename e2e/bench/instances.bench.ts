/*
 * Measures what it costs to keep components and instances in step after an edit. The first cases
 * edit a component with 1,000 instances and compare this with laying out the whole document. The
 * others edit the layers of a single instance, at two sizes, to show how the time grows. The sync
 * runs after the edit, so the timings await a resolved promise before they stop the clock.
 */
import { createEditor, type Editor } from '../../engine/editor/create-editor'
import { computeAllLayouts } from '../../engine/layout/auto-layout/compute-layout'
import { compare, elapsedMs } from './compare'

const INSTANCES = 1000

/** A component of 13 layers, partly in auto layout, and its instances. */
function buildDocument() {
  const editor = createEditor()
  const { graph, state } = editor
  const component = graph.createNode('COMPONENT', state.currentPageId, { layoutMode: 'HORIZONTAL' })
  // Each pass adds a frame with two children, so 4 * 3 = 12 nodes join the component itself.
  for (const layoutMode of ['NONE', 'VERTICAL', 'NONE', 'VERTICAL'] as const) {
    const frame = graph.createNode('FRAME', component.id, { layoutMode })
    graph.createNode('TEXT', frame.id, { text: 'Hello' })
    graph.createNode('RECTANGLE', frame.id)
  }
  for (let index = 0; index < INSTANCES; index++)
    graph.createInstance(component.id, state.currentPageId, { x: index * 10 })
  return { editor, graph, component, layer: graph.flattenTree(component.id)[2]!.node }
}

const layerEdits = {
  'Moving the layers of an instance together': (editor: Editor) => editor.nudgeSelected(1, 0),
  'Grouping the layers of an instance': (editor: Editor) => void editor.groupSelected(),
  'Bringing half of the layers of an instance to the front': (editor: Editor) => {
    // Keeps every other selected id, 4,000 of 8,000.
    editor.select([...editor.state.selectedIds].filter((_id, index) => index % 2 === 0))
    editor.bringToFront()
  },
  'Updating the layers of an instance one by one': (editor: Editor) => {
    for (const id of editor.state.selectedIds) editor.updateNodeWithUndo(id, { opacity: 0.5 })
  },
}

/** Times the edit of an instance with this many layers, all selected, and the sync after it. */
async function timeLayerEdit(layers: number, edit: (editor: Editor) => void): Promise<number> {
  // Each run gets a new editor, because grouping or reordering would leave different layers for
  // the next one.
  const editor = createEditor()
  const { graph, state } = editor
  const component = graph.createNode('COMPONENT', state.currentPageId)
  for (let index = 0; index < layers; index++)
    graph.createNode('RECTANGLE', component.id, { x: index })
  const instance = graph.createInstance(component.id, state.currentPageId)!
  // Lets work queued by the setup finish before the clock starts.
  await Promise.resolve()
  editor.select(instance.childIds)
  const start = performance.now()
  edit(editor)
  await Promise.resolve()
  return performance.now() - start
}

export async function measure(): Promise<void> {
  const { editor, graph, component, layer } = buildDocument()
  // Shared by both edits and raised in each run, so that the corner radius gets a new value each
  // time; setting the same one again would be no real change.
  let count = 0
  async function timeSync(edit: (value: number) => void): Promise<number> {
    await Promise.resolve()
    const start = performance.now()
    edit(++count)
    await Promise.resolve()
    return performance.now() - start
  }
  const edits = {
    'an edited layer': (value: number) => editor.updateNode(layer.id, { cornerRadius: value }),
    'a new layer': () =>
      void editor.createShape('RECTANGLE', 0, 0, 10, 10, graph.getChildren(component.id)[0]!.id),
  }
  // The second edit leaves its rectangle in the component, which therefore gains a layer with each
  // of the 11 runs.
  for (const [name, edit] of Object.entries(edits)) {
    await compare(`${name} in 1,000 instances, against laying them out`, 3, 11, {
      ours: () => timeSync(edit),
      bare: () => elapsedMs(() => computeAllLayouts(graph)),
    })
  }
  for (const [name, edit] of Object.entries(layerEdits)) {
    // Linear growth is 4, and quadratic growth 16.
    await compare(`${name}, 8,000 against 2,000`, 8, 9, {
      ours: () => timeLayerEdit(8000, edit),
      bare: () => timeLayerEdit(2000, edit),
    })
  }
}
