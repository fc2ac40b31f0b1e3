/*
 * Checks that a population delta can stand in for the population itself. An instance page is
 * filled on one graph while a recorder runs, and the delta is then applied to a clone of the nodes
 * taken just before. The clone must end up equal to the live nodes, so a change the recorder
 * misses fails the test.
 */
import { expect, test } from 'vitest'
import { change, documentChanges, findNode, guid, guidPath, instance } from '../testing/fig-fixture'
import { buildPopulationDelta, startChangeRecorder } from './change-recorder'
import { importFigDocument } from './import-document'
import { populateLazyFigPages } from './populate-lazy-pages'

test('a population delta brings an older copy of the graph to the same state', () => {
  const changes = documentChanges(
    [change(4, 'SYMBOL', { children: [change(5, 'STAR')] }), change(6, 'SYMBOL')],
    [change(1, 'SYMBOL', { children: [change(2, 'STAR'), instance(3, 4)] })],
    [
      instance(7, 1, [
        { guidPath: guidPath(2), opacity: 0.5 },
        { guidPath: guidPath(3), overriddenSymbolID: guid(6) },
      ]),
      // The override equals the component's value.
      instance(8, 4, [{ guidPath: guidPath(4), locked: false }]),
    ],
  )
  const graph = importFigDocument(changes, [], undefined, { populate: 'first-page' })
  // As if an edit of the component had filled the instance.
  graph.syncInstances(findNode(graph, 'n1').id)
  // The clone has to come before the recorder starts, since the delta only describes what happens
  // from then on.
  const copy = structuredClone(graph.nodes)
  const recorder = startChangeRecorder(graph)
  // The third page is the one left to fill, because the import already filled the first page and
  // those that hold components.
  populateLazyFigPages(graph, [graph.getPages()[2]!.id])
  recorder.stop()

  const { created, updated, deleted } = buildPopulationDelta(graph, recorder, new Set())
  for (const [id, node] of created) copy.set(id, node)
  for (const [id, fields] of updated) Object.assign(copy.get(id)!, fields)
  for (const id of deleted) copy.delete(id)
  expect(copy).toEqual(graph.nodes)
})
