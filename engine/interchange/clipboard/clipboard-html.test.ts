import { inflateRawSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { createNodeSource } from '../../document/records/node-source'
import { omitKeys } from '../../document/records/plain-data'
import type { SceneNode } from '../../document/records/scene-node'
import { geometryPath, graphFixture, redFills } from '../../document/testing/graph-fixture'
import { decodeClipboardHtml, encodeClipboardHtml } from './clipboard-html'

const wrap = (payload: string) => `<!--(tessaline)${payload}(/tessaline)-->`
const uncompressed = (payload: object) => wrap(btoa(JSON.stringify(payload)))
const imageFill = (imageHash: string) => ({ ...redFills()[0]!, type: 'IMAGE' as const, imageHash })
const fieldsOf = (node: SceneNode) =>
  omitKeys(node, ['id', 'type', 'parentId', 'childIds', 'textPicture'])

test('a tree comes back equal, with its images, bytes, 64-bit integers and infinities', () => {
  const { graph, add } = graphFixture()
  const image = Uint8Array.from({ length: 200_000 }, (_, index) => index * 7)
  graph.images.set('photo', image).set('unused', Uint8Array.of(1))
  const source = createNodeSource()
  source.fig.rawNodeFields = { big: 2n ** 63n, nested: [{ bytes: Uint8Array.of(1, 2), gap: NaN }] }
  const frame = add('FRAME', { fills: [imageFill('photo'), imageFill('lost')], maxWidth: Infinity })
  const vector = add(
    'VECTOR',
    {
      source,
      name: '矢量',
      fills: [imageFill('photo')],
      fillGeometry: [geometryPath(['moveTo', 1, 2])],
    },
    frame,
  )

  const html = encodeClipboardHtml([frame], graph)
  const { nodes, images } = decodeClipboardHtml(`<meta charset="utf-8">${html}<p>`)!
  const child = { id: vector.id, type: 'VECTOR', fields: fieldsOf(vector), children: [] }
  expect(nodes).toEqual([
    { id: frame.id, type: 'FRAME', fields: fieldsOf(frame), children: [child] },
  ])
  expect([...images.keys()]).toEqual(['photo'])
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
])('with includeTextPictures %s, the text %j has the picture %j', (include, text, expected) => {
  const { graph, add } = graphFixture()
  const node = add('TEXT', { text, textPicture: Uint8Array.of(1, 255) })
  const { nodes } = decodeClipboardHtml(encodeClipboardHtml([node], graph, include))!
  expect(nodes[0]!.fields.textPicture).toEqual(expected)
})

test('only known types and fields of the right kind are read', () => {
  const fields = { name: 'kept', fills: null, x: '3', strokes: [{}], blendMode: 'ODD', extra: 1 }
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

test.each([
  ['no marker', '<p>Hello</p>', false],
  ['no end marker', '<!--(tessaline)e30=', false],
  ['another format', uncompressed({ format: 'tessaline/v2', nodes: [] }), false],
  ['no node list', uncompressed({ format: 'tessaline/v1', nodes: {} }), false],
  ['no Base64', wrap('%%%'), true],
  ['no JSON', wrap(btoa('{"format"')), true],
])('HTML with %s is not read', (_name, html, warns) => {
  using warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(decodeClipboardHtml(html)).toBeNull()
  expect(warn.mock.calls.map(([message]) => message)).toEqual(
    warns ? ['Failed to parse Tessaline clipboard data:'] : [],
  )
})
