/*
 * Checks instance filling against a second, much simpler implementation on random documents. A
 * seed produces pages of nested components, instances, overrides and derived transforms. The
 * importer expands them into a graph, while expectedLooks walks the raw change tree and applies
 * the overrides by path. Both give rows in pre-order, which are compared as a whole.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../../document/testing/seeded-random'
import type { NodeChange } from '../../kiwi/node-change'
import { importFigDocument } from '../file/import-document'
import { populateLazyFigPages } from '../file/populate-lazy-pages'
import {
  at,
  type ChangeTree,
  change,
  documentChanges,
  guidPath,
  instance,
  solid,
} from '../testing/fig-fixture'

/**
 * The number of components, and so the limit on nesting: a component only uses those with a lower
 * id, which rules out cycles.
 */
const DEPTH = 4

/** Component n has the id n and holds shapes and instances of the components before it. */
function randomDocument(seed: number) {
  const random = seededRandom(seed)
  const components: ChangeTree[] = []
  // Starts above the component ids 1 to 4, so that no layer shares an id with a component.
  let nextId = 100

  function childrenOf({ children, symbolData }: ChangeTree): ChangeTree[] {
    // An instance has no children here and borrows those of its component, which sits at its id
    // minus one. A star yields index -1 and thus an empty list.
    return children ?? components[(symbolData?.symbolID?.localID ?? 0) - 1]?.children ?? []
  }
  function randomPath(parent: ChangeTree): number[] {
    // A path may stop at a nested instance or continue into it, as in [105, 101]. Components have
    // at least one child, so there is always one to pick.
    const child = random.pick(childrenOf(parent))
    const below = child.symbolData && random.chance(0.8) ? randomPath(child) : []
    return [child.guid!.localID, ...below]
  }
  function randomEntries(componentId: number, create: () => NodeChange): NodeChange[] {
    // Two entries may name the same layer, which also tests that the later one wins.
    return Array.from({ length: random.int(0, 2) }, () => ({
      guidPath: guidPath(...randomPath(components[componentId - 1]!)),
      ...create(),
    }))
  }
  function randomInstance(componentId: number): ChangeTree {
    const overrides = randomEntries(componentId, () =>
      random.pick<NodeChange>([
        { fillPaints: solid(random.int(1, 99) / 100, 0, 0) },
        { opacity: random.int(1, 9) / 10 },
        { visible: random.chance(0.3) },
      ]),
    )
    const derivedSymbolData = randomEntries(componentId, () => ({
      transform: at(random.int(1, 99), 0),
    }))
    return instance(nextId++, componentId, overrides, { derivedSymbolData })
  }

  for (let id = 1; id <= DEPTH; id++) {
    const children = Array.from({ length: random.int(1, 2) }, () =>
      id > 1 && random.chance(0.7)
        ? randomInstance(random.int(1, id - 1))
        : change(nextId++, 'STAR', { fillPaints: solid(0, 0, 1) }),
    )
    components.push(change(id, 'SYMBOL', { children }))
  }
  // Reversing the library puts components before the ones they use. With an instance page on
  // either side, content is needed both before and after its definition.
  const library = random.chance(0.5) ? components : components.toReversed()
  return { pages: [[randomInstance(DEPTH)], library, [randomInstance(DEPTH)]], childrenOf }
}

/** Each node's name, opacity, visibility, red channel and x in pre-order. Later entries win. */
function expectedLooks({ pages, childrenOf }: ReturnType<typeof randomDocument>): unknown[][] {
  function looks(node: ChangeTree, inherited: NodeChange[]): unknown[][] {
    // Keeps the overrides whose path starts at this node and removes that step. [105, 101] becomes
    // [101] at node 105 and is empty at 101, where it applies.
    const reaching = inherited
      .filter((override) => override.guidPath?.guids?.[0]?.localID === node.guid!.localID)
      .map((override) => ({ ...override, guidPath: { guids: override.guidPath!.guids!.slice(1) } }))
    const arrived = reaching.filter((override) => override.guidPath.guids.length === 0)
    const merged: NodeChange = Object.assign({ opacity: 1, visible: true }, node, ...arrived)
    const { symbolData, derivedSymbolData = [] } = node
    // Order decides the winner: the node's own overrides come first and those from outside last,
    // so the outermost is assigned last.
    const overrides = [...(symbolData?.symbolOverrides ?? []), ...derivedSymbolData, ...reaching]
    const { name, opacity, visible, fillPaints, transform } = merged
    return [
      [name, opacity, visible, fillPaints?.[0]?.color?.r, transform?.m02 ?? 0],
      ...childrenOf(node).flatMap((child) => looks(child, overrides)),
    ]
  }
  return pages.flat().flatMap((node) => looks(node, []))
}

test.each(['all', 'first-page'])('the outermost override and stored box win (%s)', (populate) => {
  for (let seed = 1; seed <= 100; seed++) {
    const document = randomDocument(seed)
    const graph = importFigDocument(documentChanges(...document.pages), [], undefined, { populate })
    // The comparison covers the whole document, so pages that the import left unfilled are
    // populated first.
    for (const page of graph.getPages()) populateLazyFigPages(graph, [page.id])
    const looks = graph
      .flattenTree()
      .filter(({ node }) => node.type !== 'CANVAS')
      .map(({ node }) => [node.name, node.opacity, node.visible, node.fills[0]?.color.r, node.x])
    // The seed in the message is enough to rebuild the failing document.
    expect(looks, `seed ${seed}`).toEqual(expectedLooks(document))
  }
})
