/*
 * Exercises the FIG request handler and the document import beneath it on small archives that are
 * built in memory. The handler is called directly, with a recording callback in place of a
 * worker's message channel, so a test sees both the reply and its transfer list. Tests that need
 * the retained graph keep one started handler for several requests, while the others start a fresh
 * one. The last group skips the archive and passes node changes straight to `importFigDocument`.
 * Fixture ids belong to session 7, so `guid(13)` reads as "7:13" in the expectations.
 */
import { describe, expect, test } from 'vitest'
import type { SceneNode } from '../../../document/records/scene-node'
import { seededRandom } from '../../../document/testing/seeded-random'
import { FigSchema } from '../../kiwi/fig-schema'
import {
  change,
  documentChanges,
  encodeContainer,
  findNode,
  guid,
  instance,
  solid,
  zip,
} from '../testing/fig-fixture'
import { importFigDocument } from './import-document'
import { createFigRequestHandler, type FigWorkerRequest } from './request-handler'

const canvas = encodeContainer(
  documentChanges([change(1, 'SYMBOL', { children: [change(2, 'STAR')] })], [instance(3, 1)]),
)

/**
 * The returned function removes the reply it hands back, so the array is empty before the next
 * request. Its length check therefore proves exactly one reply per request, however often the same
 * worker is used.
 */
function startWorker() {
  const replies: { reply: object; transfer: ArrayBuffer[] }[] = []
  const handle = createFigRequestHandler((reply, transfer) => replies.push({ reply, transfer }))
  return (request: FigWorkerRequest) => {
    handle(request)
    expect(replies).toHaveLength(1)
    return replies.pop()!
  }
}

describe('parse requests', () => {
  // A bare buffer carries no options, so nothing is retained and the buffers may be handed over.
  // With "first-page" the worker goes on using the graph, and a transferred buffer would be
  // detached on its side, so the list must be empty.
  test('transfers the image buffers, unless it retains the graph', () => {
    const image = Uint8Array.of(1, 2, 3)
    const buffer = zip({ 'images/ab': image, 'thumbnail.png': image, other: canvas })
    const { reply, transfer } = startWorker()(buffer)
    expect(reply).toMatchObject({ graph: { images: [['ab', image]], figKiwiVersion: 101 } })
    expect(transfer).toHaveLength(2)
    expect(startWorker()({ buffer, options: { populate: 'first-page' } }).transfer).toEqual([])
  })

  // The cases fail at successive stages: no entry that holds a canvas, a container whose first
  // byte is cut off so that its header no longer matches, and a valid container with zero changes.
  test.each([
    [
      { 'b.json': canvas, 'a.PNG': canvas },
      'No canvas data found in .fig file. Entries: b.json, a.PNG',
    ],
    [{ canvas: canvas.subarray(1) }, 'Invalid fig-kiwi container'],
    [{ 'canvas.fig': encodeContainer([]) }, 'No nodes found in .fig file'],
  ])('reports a damaged file (%#)', (entries, error) => {
    expect(startWorker()(zip(entries)).reply).toEqual({ error })
  })

  test('reads an older file: a bare container with style ids in other fields', () => {
    const changes = documentChanges([
      change(1, 'RECTANGLE', { styleType: 'FILL', fillPaints: solid(0, 0, 1) }),
      change(2, 'STAR', { inheritFillStyleID: guid(1), inheritFillStyleIDForStroke: guid(1) }),
    ])
    // Copying into a new array gives a buffer of exactly the container's bytes. The encoder's own
    // result might be a view into a larger buffer.
    const { buffer } = new Uint8Array(encodeContainer(changes))
    const { graph } = startWorker()(buffer).reply as { graph: { nodes: [string, SceneNode][] } }
    const star = graph.nodes.map(([, node]) => node).find(({ type }) => type === 'STAR')
    // The blue of rectangle 1 must reach both the fill and the stroke of the star, which has no
    // paints of its own.
    expect(star).toMatchObject({ fills: [{ color: { b: 1 } }], strokes: [{ color: { b: 1 } }] })
  })

  test('responds once to every truncated or bit-flipped archive', () => {
    const random = seededRandom(1)
    // One worker serves all rounds, so a damaged archive must not disturb the requests after it.
    // The assertion is the reply count inside the helper; whether a round yields a graph or an
    // error does not matter.
    const request = startWorker()
    // The schema is kept small, so that most bit flips land in the message.
    const small = {
      ...FigSchema,
      definitions: FigSchema.definitions.filter(isBasic).map(basicOnly),
    }
    const archive = new Uint8Array(
      zip({ canvas: encodeContainer(documentChanges([instance(3, 1)]), small) }),
    )
    for (let round = 0; round < 400; round++) {
      // Every fourth round, 100 of the 400, also cuts the archive at a random length. `slice`
      // copies, so the flip below leaves the original intact for the next round.
      const damaged = archive.slice(0, round % 4 ? undefined : random.int(0, archive.length))
      const index = random.int(0, damaged.length - 1)
      // Shifting 1 by 0 to 7 places selects a single bit, which the XOR inverts.
      damaged[index]! ^= 1 << random.int(0, 7)
      request(damaged.buffer)
    }
  })
})

/**
 * The anchors demand a whole-name match. The last alternative lets through every all-lowercase
 * name, such as `uint`.
 */
const BASIC_TYPES = /^(Message|NodeChange|NodeType|GUID|ParentIndex|Vector|SymbolData|[a-z]+)$/
type Definition = (typeof FigSchema.definitions)[number]

function isBasic({ name }: Definition): boolean {
  return BASIC_TYPES.test(name)
}

/**
 * Fields are tested with the same pattern as definitions, so no kept field refers to a definition
 * that was filtered out. A field without a type counts as `uint` and stays if its number is below
 * 20; `SymbolData` fields are exempt from that limit.
 */
function basicOnly(definition: Definition): Definition {
  const isKept = ({ type, value }: Definition['fields'][number]) =>
    BASIC_TYPES.test(type ?? 'uint') && (value < 20 || type === 'SymbolData')
  return { ...definition, fields: definition.fields.filter(isKept) }
}

test('a population request needs a retained graph, which a failed parse leaves in place', () => {
  const request = startWorker()
  const populate = () => request({ type: 'populate', pageId: 'none', requestId: 4 }).reply
  expect(populate()).toEqual({
    type: 'population-error',
    error: 'FIG parse worker has no retained graph',
  })
  request({ buffer: zip({ canvas }), options: { populate: 'first-page' } })
  // Three bytes cannot be parsed. The request fails before the handler replaces its graph, so the
  // population below still finds the one from the previous request.
  request(new ArrayBuffer(3))
  expect(populate()).toMatchObject({ type: 'population-result', requestId: 4 })
})

describe('importFigDocument', () => {
  const colorEntry = (modeID: number, value: object, dataType = 'COLOR') => ({
    modeID: guid(modeID),
    variableData: { dataType, value },
  })
  // Set 10 has the single mode 11. Variable 12 holds a half-transparent green, 13 is an alias to
  // 12 by asset key, and 14 holds the number 25. Variable 12 has no version although the alias
  // names version "1", so the reference has to resolve through the bare key.
  const variables = () => [
    change(10, 'VARIABLE_SET', { variableSetModes: [{ id: guid(11), name: 'Light' }] }),
    change(12, 'VARIABLE', {
      key: 'brand',
      variableSetID: { guid: guid(10) },
      variableResolvedType: 'COLOR',
      variableDataValues: {
        entries: [colorEntry(11, { colorValue: { r: 0, g: 1, b: 0, a: 0.5 } })],
      },
    }),
    change(13, 'VARIABLE', {
      variableSetID: { guid: guid(10) },
      variableResolvedType: 'COLOR',
      variableDataValues: {
        entries: [colorEntry(11, { alias: { assetRef: { key: 'brand', version: '1' } } }, 'ALIAS')],
      },
    }),
    change(14, 'VARIABLE', {
      variableSetID: { guid: guid(10) },
      variableDataValues: { entries: [colorEntry(11, { floatValue: 25 }, 'FLOAT')] },
    }),
  ]
  const binding = (id: number) => ({
    entries: [{ variableField: 'OPACITY', variableData: { value: { alias: { guid: guid(id) } } } }],
  })

  // The fill of 2 goes through 13 to 12, whose alpha of 0.5 becomes the paint's opacity while the
  // color itself gets alpha 1. The bound 25 is a percentage, hence the opacity 0.25. Matching
  // against an array also checks its length, so the page must have exactly two children.
  test('applies shared styles and variables', () => {
    const graph = importFigDocument(
      documentChanges([
        ...variables(),
        change(1, 'RECTANGLE', { key: 'line', styleType: 'FILL', fillPaints: solid(0, 0, 1) }),
        change(2, 'RECTANGLE', {
          fillPaints: [{ type: 'SOLID', colorVar: { value: { alias: { guid: guid(13) } } } }],
          styleIdForStrokeFill: { assetRef: { key: 'line' } },
          variableConsumptionMap: binding(14),
        }),
      ]),
    )
    expect(graph.getChildren(graph.getPages()[0]!.id)).toMatchObject([
      { internalOnly: true },
      {
        fills: [{ color: { r: 0, g: 1, b: 0, a: 1 }, opacity: 0.5 }],
        strokes: [{ color: { b: 1 } }],
        opacity: 0.25,
      },
    ])
    expect(graph.variables.get('7:13')?.valuesByMode).toEqual({ '7:11': { aliasId: '7:12' } })
  })

  // The error has to name the GUID that was not found, here 99 in session 7.
  test('fails on a binding to a missing variable', () => {
    const changes = documentChanges([change(1, 'FRAME', { variableConsumptionMap: binding(99) })])
    expect(() => importFigDocument(changes)).toThrow('7:99')
  })

  // The sticky gets a page made for it, and the removed frame leaves no node.
  test('without a document, the parentless changes go on one page', () => {
    const graph = importFigDocument([change(1, 'STICKY'), change(2, 'FRAME', { phase: 'REMOVED' })])
    expect(graph.flattenTree().map(({ node }) => node.name)).toEqual(['Page 1', 'n1'])
  })

  test('an unknown component GUID is not taken for a node id', () => {
    // Importing nothing shows where the id counter stands, which gives an estimate of the ids that
    // the next import will hand out.
    const nextLocalId = Number(importFigDocument([]).rootId.split(':')[1]) + 3
    // Twelve consecutive numbers are tried, so the estimate need not be exact for some of them to
    // coincide with real node ids.
    const strangers = Array.from({ length: 12 }, (_, offset) =>
      change(20 + offset, 'INSTANCE', {
        symbolData: { symbolID: { sessionID: 0, localID: nextLocalId + offset } },
      }),
    )
    const graph = importFigDocument(
      documentChanges([change(1, 'FRAME', { children: [change(2, 'STAR')] }), ...strangers]),
    )
    for (const { name } of strangers) {
      // A GUID mistaken for a node id would leave a `componentId` behind, and could fill the
      // instance with another node's children, such as the star in frame 1.
      expect(findNode(graph, name!)).toMatchObject({ componentId: '', childIds: [] })
    }
  })
})
