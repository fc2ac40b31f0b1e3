/*
 * Checks how instances on a page that was not opened yet get their children, with a document
 * imported so that only its first page is filled. The tests watch `lazy`, an instance on the
 * second page: no children means that it is not populated, one child means that it is.
 */
import { expect, test, vi } from 'vitest'
import { importFigDocument } from '../../../interchange/fig/file/import-document'
import { setFigPopulationWorker } from '../../../interchange/fig/file/lazy-context'
import {
  change,
  documentChanges,
  findNode,
  instance,
} from '../../../interchange/fig/testing/fig-fixture'
import { createEditor } from '../../create-editor'

/**
 * The component n1 with its child n2 is on the first page, and its instance n3 is on the second.
 * `first-page` leaves n3 without children until something populates its page.
 */
function lazyEditor() {
  const component = change(1, 'SYMBOL', { children: [change(2, 'STAR')] })
  const changes = documentChanges([component], [instance(3, 1)])
  const graph = importFigDocument(changes, [], undefined, { populate: 'first-page' })
  const editor = createEditor({ graph })
  return { editor, graph, pageId: findNode(graph, 'page 2').id, lazy: findNode(graph, 'n3') }
}

test('a page switch populates the page on the main thread when the worker returns nothing', async () => {
  const { editor, graph, pageId, lazy } = lazyEditor()
  // Null means that the worker gave no result, unlike false, which would end the population
  // without a fallback.
  const client = { populate: async () => null, terminate: vi.fn() }
  setFigPopulationWorker(graph, client)
  const switching = editor.switchPage(pageId)
  // Read before awaiting: loading is set at once, but the instance is still empty.
  expect([editor.state.loading, lazy.childIds.length]).toEqual([true, 0])
  await switching
  expect([editor.state.loading, lazy.childIds.length]).toEqual([false, 1])
  expect(client.terminate).toHaveBeenCalledOnce()
})

test('a repaint is requested when loading starts and when it ends', async () => {
  const { editor, pageId } = lazyEditor()
  const seen: boolean[] = []
  editor.onEditorEvent('repaint:requested', () => seen.push(editor.state.loading))
  await editor.switchPage(pageId)
  // Only the last two are compared, since the switch may request other repaints before them.
  expect(seen.slice(-2)).toEqual([true, false])
})

test('a reset during the switch cancels the population', async () => {
  const { editor, pageId, lazy } = lazyEditor()
  const switching = editor.switchPage(pageId)
  // The reset comes while the population is pending, which then finds another `resetEpoch` and
  // stops before filling anything.
  editor.clearPageViewports()
  await switching
  expect([editor.state.loading, lazy.childIds.length]).toEqual([false, 0])
})

test.each(['the component', 'its page'])(
  'deleting %s first fills its instances on pages that were not opened',
  async (deleted) => {
    const { editor, graph, pageId, lazy } = lazyEditor()
    const component = findNode(graph, 'n1')
    if (deleted === 'its page') editor.deletePage(component.parentId!)
    else {
      editor.select([component.id])
      editor.deleteSelected()
    }
    expect(graph.getNode(component.id)).toBeUndefined()
    await editor.switchPage(pageId)
    const names = () => graph.getChildren(lazy.id).map(({ name }) => name)
    expect(names()).toEqual(['n2'])
    editor.undoAction()
    // Undo leaves the filled instance alone, because the population is not part of the deletion's
    // undo entry.
    expect(names()).toEqual(['n2'])
  },
)

test('redoing an edit of a component after its instances were filled adds nothing to them', async () => {
  const { editor, graph, pageId, lazy } = lazyEditor()
  editor.updateNodeWithUndo(findNode(graph, 'n1').id, { opacity: 0.5 })
  await Promise.resolve()
  // The order matters: the edit is recorded while n3 is empty and undone before the switch fills
  // it. Redo must then bring the opacity to the instance without adding a second copy of n2.
  editor.undoAction()
  await editor.switchPage(pageId)
  editor.redoAction()
  expect([lazy.opacity, lazy.childIds.length]).toEqual([0.5, 1])
})
