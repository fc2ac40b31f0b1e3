import { inflateRawSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { createNodeSource } from '../../document/records/node-source'
import { omitKeys } from '../../document/records/plain-data'
import type { SceneNode } from '../../document/records/scene-node'
import { geometryPath, graphFixture, RED, redFills } from '../../document/testing/graph-fixture'
import { importKiwiNode } from '../fig/import/import-kiwi-node'
import { at, solid } from '../fig/testing/fig-fixture'
import { decodeClipboardHtml, encodeClipboardHtml } from './clipboard-html'

const wrap = (payload: string) => `<!--(tessaline)${payload}(/tessaline)-->`
const uncompressed = (payload: object) => wrap(btoa(JSON.stringify(payload)))
const imageFill = (imageHash: string) => ({ ...redFills()[0]!, type: 'IMAGE' as const, imageHash })
const fieldsOf = (node: SceneNode) =>
  omitKeys(node, ['id', 'type', 'parentId', 'childIds', 'textPicture'])

test('a tree round-trips with its images, bytes, 64-bit integers and infinities', () => {
  const { graph, add } = graphFixture()
  const image = Uint8Array.from({ length: 200_000 }, (_, index) => index * 7)
  graph.images.set('photo', image).set('region', image).set('unused', Uint8Array.of(1))
  const source = createNodeSource()
  source.fig.rawNodeFields = { big: 2n ** 63n, nested: [{ bytes: Uint8Array.of(1, 2), gap: NaN }] }
  const frame = add('FRAME', { fills: [imageFill('photo'), imageFill('lost')], maxWidth: Infinity })
  const vector = add(
    'VECTOR',
    {
      source,
      name: '矢量',
      fillGeometry: [{ ...geometryPath(['moveTo', 1, 2]), fills: [imageFill('region')] }],
    },
    frame,
  )

  const html = encodeClipboardHtml([frame], graph)
  const { nodes, images } = decodeClipboardHtml(`<meta charset="utf-8">${html}<p>`)!
  const child = { id: vector.id, type: 'VECTOR', fields: fieldsOf(vector), children: [] }
  expect(nodes).toEqual([
    { id: frame.id, type: 'FRAME', fields: fieldsOf(frame), children: [child] },
  ])
  expect([...images.keys()]).toEqual(['photo', 'region'])
  expect(Buffer.compare(images.get('photo')!, image)).toBe(0)

  const base64 = /^<!--\(tessaline\)(.*)\(\/tessaline\)-->$/.exec(html)![1]!
  const json = JSON.parse(inflateRawSync(Buffer.from(base64, 'base64')).toString())
  expect(json).toMatchObject({
    format: 'tessaline/v1',
    images: { photo: Buffer.from(image).toString('base64') },
  })
  expect(json.nodes[0].children[0]).not.toHaveProperty('children')
})

test.each([
  [false, 'a', undefined],
  [true, '', undefined],
  [true, 'a', Uint8Array.of(1, 255)],
])('with includeTextPictures %s, the text %j has the textPicture %j', (include, text, expected) => {
  const { graph, add } = graphFixture()
  const node = add('TEXT', { text, textPicture: Uint8Array.of(1, 255) })
  const { nodes } = decodeClipboardHtml(encodeClipboardHtml([node], graph, include))!
  expect(nodes[0]!.fields.textPicture).toEqual(expected)
})

test('NaN and unknown enum values from an import round-trip', () => {
  const { graph, add } = graphFixture()
  const transform = { ...at(0, 0), m00: NaN }
  const fillPaints = [
    { type: 'VIDEO', blendMode: 'LINEAR_DODGE' },
    { type: 'GRADIENT_LINEAR', stops: [{ color: RED, position: NaN }], transform },
  ]
  const { nodeType: _, ...fields } = importKiwiNode(
    {
      blendMode: 'LINEAR_BURN',
      textCase: 'SMALL_CAPS',
      strokeJoin: 'FUTURE_JOIN',
      fillPaints,
      strokePaints: solid(1, 0, 0),
      effects: [{ type: 'NOISE' }, { type: 'GRAIN', blendMode: 'LINEAR_BURN' }],
      textData: { characterStyleIDs: [1], styleOverrideTable: [{ styleID: 1, fillPaints }] },
    },
    [],
  )
  const node = add('TEXT', fields)
  const { nodes } = decodeClipboardHtml(encodeClipboardHtml([node], graph))!
  expect(nodes[0]!.fields).toEqual(fieldsOf(node))
})

const MAX_INT32 = 2 ** 31 - 1
const ORIGIN = { x: 0, y: 0 }
const networkEndingAt = (end: number) => ({
  vertices: [ORIGIN, ORIGIN],
  segments: [{ start: 0, end, tangentStart: ORIGIN, tangentEnd: ORIGIN }],
  regions: [],
})

test.each([
  ['a huge point count', { pointCount: 2 ** 33 }, { pointCount: 100 }],
  [
    'a number beyond the 32 bits of the .fig format',
    { fontWeight: 2 ** 33, maxLines: 2 ** 33, layoutGrids: [{ numSections: 2 ** 33 }] },
    { fontWeight: MAX_INT32, maxLines: MAX_INT32, layoutGrids: [{ numSections: MAX_INT32 }] },
  ],
  ['a segment without its vertex', { vectorNetwork: networkEndingAt(2) }, {}],
])('%s does not reach the document', (_name, record, fields) => {
  const html = uncompressed({ format: 'tessaline/v1', nodes: [{ type: 'STAR', ...record }] })
  expect(decodeClipboardHtml(html)!.nodes[0]!.fields).toEqual(fields)
})

test('only known types and fields of the right kind are read', () => {
  const fields = {
    name: 'kept',
    fills: null,
    x: '3',
    strokes: [{}],
    blendMode: 'valueOf',
    extra: 1,
  }
  const nodes = [
    null,
    { type: 'WIDGET' },
    { type: 'CANVAS' },
    { type: 'STAR', children: 7, ...fields },
  ]
  expect(
    decodeClipboardHtml(uncompressed({ format: 'tessaline/v1', nodes, images: { a: 1 } })),
  ).toEqual({
    nodes: [{ type: 'STAR', fields: { name: 'kept' }, children: [] }],
    images: new Map(),
  })
})

const nested = (depth: number): object[] =>
  depth === 0 ? [] : [{ type: 'FRAME', children: nested(depth - 1) }]

test.each([
  ['no marker', '<p>Hello</p>', false],
  ['no end marker', '<!--(tessaline)e30=', false],
  ['another format', uncompressed({ format: 'tessaline/v2', nodes: [] }), false],
  ['no node list', uncompressed({ format: 'tessaline/v1', nodes: {} }), false],
  ['invalid Base64', wrap('%%%'), true],
  ['layers nested 300 deep', uncompressed({ format: 'tessaline/v1', nodes: nested(300) }), true],
  ['invalid JSON', wrap(btoa('{"format"')), true],
])('HTML with %s is not read', (_name, html, warns) => {
  using warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(decodeClipboardHtml(html)).toBeNull()
  expect(warn.mock.calls.map(([message]) => message)).toEqual(
    warns ? ['Failed to parse Tessaline clipboard data:'] : [],
  )
})
