/*
 * Checks how the time to import a fig document grows with its size, and what nested instances cost
 * compared with plain nodes. Two comparisons run the same import with 8,000 and with 2,000 items,
 * where quadratic growth would push the ratio towards 16. The third sets an import of cards
 * against the creation of as many rectangles. The changes are built before the clock starts, and
 * their numeric ids tie each override's path to the layer that it changes.
 */
import { SceneGraph } from '../../engine/document/graph/scene-graph'
import { importFigDocument } from '../../engine/interchange/fig/file/import-document'
import {
  at,
  change,
  documentChanges,
  guid,
  guidPath,
  instance,
  solid,
} from '../../engine/interchange/fig/testing/fig-fixture'
import type { NodeChange } from '../../engine/interchange/kiwi/node-change'
import { compare, elapsedMs } from './compare'

const RUNS = 5

/** Each instance overrides a text and a fill; every fourth also swaps a nested instance. */
function timeImport(count: number): number {
  // Component 5 holds an instance of component 1, a text and a rectangle, which the overrides
  // below reach by the ids 6, 7 and 8.
  const components = [
    change(1, 'SYMBOL', { children: [change(2, 'STAR')] }),
    change(3, 'SYMBOL', { children: [change(4, 'ELLIPSE')] }),
    change(5, 'SYMBOL', { children: [instance(6, 1), change(7, 'TEXT'), change(8, 'RECTANGLE')] }),
  ]
  // At the indexes 0, 4, 8 and so on, the nested instance 6 is pointed at component 3, so that an
  // ellipse takes the place of the star. A count of 2,000 gives 500 such swaps. The ids start at
  // 100, clear of those in the components.
  const instances = Array.from({ length: count }, (_, index) =>
    instance(100 + index, 5, [
      { guidPath: guidPath(7), textData: { characters: `Label ${index}` } },
      { guidPath: guidPath(8), fillPaints: solid(1, 0, index / count) },
      ...(index % 4 === 0 ? [{ guidPath: guidPath(6), overriddenSymbolID: guid(3) }] : []),
    ]),
  )
  const changes = documentChanges([...components, ...instances])
  return elapsedMs(() => importFigDocument(changes))
}

/**
 * Cards of buttons with icons. Each card overrides a text and a fill, swaps an icon and stores the
 * boxes of a resized button.
 */
function nestedInstances(cardCount: number): NodeChange[] {
  const text = (id: number) => change(id, 'TEXT', { textData: { characters: 'Label' } })
  const symbol = (id: number, ...children: NodeChange[]) => change(id, 'SYMBOL', { children })
  // The ids 100 to 104, for five instances of button component 10 inside card component 20.
  const buttons = Array.from({ length: 5 }, (_, index) => 100 + index)
  const components = [
    symbol(1, change(2, 'STAR'), change(3, 'LINE')),
    symbol(4, change(5, 'ELLIPSE'), change(6, 'LINE')),
    symbol(10, instance(11, 1), text(12), change(13, 'RECTANGLE')),
    symbol(
      20,
      text(21),
      ...buttons.map((id) => instance(id, 10, [{ guidPath: guidPath(12), fontSize: 14 }])),
    ),
  ]
  const size = { x: 200, y: 50 }
  // A path names layers from the outside in: (100, 13) is the rectangle of the first button. The
  // path (101, 11, 5) leads to an ellipse that belongs to component 4, so it has a target only
  // because the override before it swaps icon 11 from component 1 to 4.
  const cards = Array.from({ length: cardCount }, (_, index) =>
    instance(
      1000 + index,
      20,
      [
        { guidPath: guidPath(21), textData: { characters: `Card ${index}` } },
        { guidPath: guidPath(100, 13), fillPaints: solid(1, 0, index / cardCount) },
        { guidPath: guidPath(101, 11), overriddenSymbolID: guid(4) },
        { guidPath: guidPath(101, 11, 5), fillPaints: solid(0, 1, 0) },
      ],
      {
        derivedSymbolData: [
          { guidPath: guidPath(102), size, transform: at(0, 60) },
          { guidPath: guidPath(102, 12), size, transform: at(8, 8) },
          { guidPath: guidPath(102, 13), size },
        ],
      },
    ),
  )
  return documentChanges([...components, ...cards])
}

/** A page's instance swaps every button of an instance that overrides them all itself. */
function timeImportOfSwaps(count: number): number {
  // Two sets of overrides meet on each of these buttons: instance 7, inside component 6, sets the
  // opacity, and instance 8 on the page swaps the component through the path (7, id).
  const buttons = Array.from({ length: count }, (_, index) => 100 + index)
  const changes = documentChanges([
    change(1, 'SYMBOL', { children: [change(2, 'STAR')] }),
    change(3, 'SYMBOL', { children: [change(4, 'ELLIPSE')] }),
    change(5, 'SYMBOL', { children: buttons.map((id) => instance(id, 1)) }),
    change(6, 'SYMBOL', {
      children: [
        instance(
          7,
          5,
          buttons.map((id) => ({ guidPath: guidPath(id), opacity: 0.5 })),
        ),
      ],
    }),
    instance(
      8,
      6,
      buttons.map((id) => ({ guidPath: guidPath(7, id), overriddenSymbolID: guid(3) })),
    ),
  ])
  return elapsedMs(() => importFigDocument(changes))
}

function timeCreation(count: number): number {
  return elapsedMs(() => {
    const graph = new SceneGraph()
    const pageId = graph.getPages()[0]!.id
    for (let index = 0; index < count; index++) graph.createNode('RECTANGLE', pageId)
  })
}

export async function measure(): Promise<void> {
  // Growing exactly with the work would give 4.
  await compare('Import of 8,000 instances with overrides / of 2,000', 5, RUNS, {
    ours: () => timeImport(8000),
    bare: () => timeImport(2000),
  })
  await compare('Import of 8,000 swaps in an outer instance / of 2,000', 6, RUNS, {
    ours: () => timeImportOfSwaps(8000),
    bare: () => timeImportOfSwaps(2000),
  })
  const changes = nestedInstances(1000)
  // One untimed import counts the nodes that the baseline has to create.
  const nodeCount = importFigDocument(changes).nodes.size
  await compare('Import of instances nested three deep / creating as many nodes', 5, RUNS, {
    // Each run imports the same array again, so the importer must leave its input unchanged.
    ours: () => elapsedMs(() => importFigDocument(changes)),
    bare: () => timeCreation(nodeCount),
  })
}
