/*
 * Tests how graph changes travel through an assembled editor: to renderer caches, bus events,
 * version counters and instance sync. Most cases build on the shared fixture and compare recorded
 * calls or events with exact lists, so an extra event fails them as surely as a missing one. The
 * last case calls `createEditor` itself to control when the subscription starts.
 */
import { expect, test, vi } from 'vitest'
import { SceneGraph } from '../document/graph/scene-graph'
import { createEditor } from './create-editor'
import { editorFixture } from './testing/editor-fixture'

test('a committed change reaches renderers, bus and canvas; a preview only the renderers', async () => {
  const { graph, add, state, listen, addRenderer } = editorFixture()
  const { id } = add('VECTOR')
  const renderer = await addRenderer()
  const dropPicture = vi.spyOn(renderer, 'invalidateNodePicture')
  const dropPath = vi.spyOn(renderer, 'invalidateVectorPath')
  const updates = listen('node:updated')
  const { sceneVersion } = state
  // The counts are totals since the start of the test, with the scene version taken relative to
  // its value after setup.
  const counts = () => [
    dropPicture.mock.calls.length,
    dropPath.mock.calls.length,
    updates.length,
    state.sceneVersion - sceneVersion,
  ]

  // Moving or rotating in a preview keeps both the cached picture and the path.
  graph.updateNodePreview(id, { x: 1, rotation: 5 })
  expect(counts()).toEqual([0, 0, 0, 0])
  graph.updateNodePreview(id, { fillGeometry: [] })
  expect(counts()).toEqual([1, 1, 0, 0])
  // A committed move drops the picture again but not the path, whose count stays at 1.
  graph.updateNode(id, { x: 2 })
  expect(counts()).toEqual([2, 1, 1, 1])
})

test('twenty updates in a component make one sync, which invalidates the changed copies', async () => {
  const { graph, page, add, addRenderer } = editorFixture()
  const component = add('COMPONENT')
  const label = add('TEXT', {}, component)
  const copyId = graph.createInstance(component.id, page.id)!.childIds[0]!
  const dropPicture = vi.spyOn(await addRenderer(), 'invalidateNodePicture')
  const sync = vi.spyOn(graph, 'syncInstances')
  for (let count = 1; count <= 20; count++) graph.updateNode(label.id, { text: String(count) })
  add('STAR', {}, component)
  // The sync waits in a microtask, which runs before this timer, so all the updates and the new
  // star are handled by then.
  await new Promise((resolve) => setTimeout(resolve))
  expect([sync.mock.calls.map(([id]) => id), graph.getNode(copyId)?.text]).toEqual([
    [component.id],
    '20',
  ])
  expect(dropPicture).toHaveBeenCalledWith(copyId)
})

test('the getters follow the registered renderers', async () => {
  const { editor, addRenderer } = editorFixture()
  const renderers = [await addRenderer(), await addRenderer(), await addRenderer()]
  const currentIndex = () => renderers.indexOf(editor.renderer!)
  expect([currentIndex(), editor.canvasRenderers.length]).toEqual([2, 3])
  editor.removeCanvasRenderer(renderers[2]!)
  // The first remaining renderer takes over, not the one registered just before the removed one,
  // which would be 1.
  expect(currentIndex()).toBe(0)
  for (const renderer of editor.canvasRenderers) editor.removeCanvasRenderer(renderer)
  expect(editor.renderer).toBeNull()
})

test('after replaceGraph, commands and events belong to the new graph', () => {
  const { editor, page, add, state, listen } = editorFixture()
  editor.select([add('TEXT').id])
  const [created, pageChanges] = [listen('node:created'), listen('page:changed')]
  const next = new SceneGraph()
  editor.replaceGraph(next)
  // The fixture still adds to the old graph, so this node must not show up in `created`.
  add('TEXT')
  const id = editor.createShape('STAR', 0, 0, 10, 10)
  expect(editor.graph).toBe(next)
  expect(created).toEqual([[next.getNode(id)]])
  // The event names the new page first, then the one left behind.
  expect([pageChanges, state.selectedIds.size]).toEqual([[[next.getPages()[0]!.id, page.id]], 0])
})

test('with skipInitialGraphSetup, events flow only after subscribeToGraph, and only once', () => {
  const editor = createEditor({ skipInitialGraphSetup: true })
  editor.graph.addPage('quiet')
  expect(editor.state.sceneVersion).toBe(0)
  editor.subscribeToGraph()
  editor.subscribeToGraph()
  editor.graph.addPage('heard')
  editor.requestRepaint()
  // The second subscription replaced the first, so the page raises both versions by one, not two;
  // the repaint then raises only the render version, to 2.
  expect(editor.state).toMatchObject({ sceneVersion: 1, renderVersion: 2 })
})
