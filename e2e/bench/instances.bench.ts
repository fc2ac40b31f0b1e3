import { createEditor } from '../../engine/editor/create-editor'
import { computeAllLayouts } from '../../engine/layout/auto-layout/compute-layout'
import { compare, elapsedMs } from './compare'

const INSTANCES = 1000

/** A component of 13 layers, partly in auto layout, and its instances. */
function buildDocument() {
  const editor = createEditor()
  const { graph, state } = editor
  const component = graph.createNode('COMPONENT', state.currentPageId, { layoutMode: 'HORIZONTAL' })
  for (const layoutMode of ['NONE', 'VERTICAL', 'NONE', 'VERTICAL'] as const) {
    const frame = graph.createNode('FRAME', component.id, { layoutMode })
    graph.createNode('TEXT', frame.id, { text: 'Hello' })
    graph.createNode('RECTANGLE', frame.id)
  }
  for (let index = 0; index < INSTANCES; index++)
    graph.createInstance(component.id, state.currentPageId, { x: index * 10 })
  return { editor, graph, component, layer: graph.flattenTree(component.id)[2]!.node }
}

export async function measure(): Promise<void> {
  const { editor, graph, component, layer } = buildDocument()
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
  for (const [name, edit] of Object.entries(edits)) {
    await compare(`${name} in 1,000 instances, against laying them out`, 3, 11, {
      ours: () => timeSync(edit),
      bare: () => elapsedMs(() => computeAllLayouts(graph)),
    })
  }
}
