import { describe, expect, test } from 'vitest'
import type { LayerDocument, LayerNode } from '../../contract/layer-document'
import { nextNodeId } from '../../engine/document/records/node-id'
import { FakeService } from '../testing/fake-service'
import {
  BACKGROUND,
  layerDocument,
  layerFont,
  layerNode,
  OVERLAY_GROUP,
  recognizedText,
  TEXT_GROUP,
  textLayer,
} from '../testing/layer-documents'
import { buildLayerGraph } from './build-layer-graph'
import { assetContentUrl } from './layer-asset-url'
import { layerFamilyId } from './layer-family-id'
import { serializeLayerDocument } from './serialize-layer-document'

async function open(nodes: LayerNode[], document: LayerDocument = layerDocument({ nodes })) {
  new FakeService(document)
  const adapter = await buildLayerGraph(document)
  const write = () => serializeLayerDocument(adapter.graph, document.document, adapter)
  return {
    graph: adapter.graph,
    write,
    written: (id: string) => write().nodes.find((node) => node.id === id),
  }
}

const stroke = { enabled: true, color: '#FF0000', width: 2.5, opacity: 0.5 }
const shadow = { enabled: true, color: '#00000080', blur: 4, spread: 1, offset_x: -2, offset_y: 3 }

test('a document with every field is written as it was read', async () => {
  const nodes = [
    recognizedText('title', '中秋😀\n快乐', {
      font: { ...layerFont(31, 700), family_id: 'manifest-id', italic: true, fallback_used: true },
      fill: '#11223380',
      stroke,
      shadow,
      line_height: 1.35,
      letter_spacing: 1.5,
      text_align: 'justified',
      text_align_vertical: 'bottom',
      text_decoration: 'strikethrough',
      style_runs: [
        {
          start: 0,
          end: 2,
          font: { ...layerFont(40), family: 'Serif', family_id: 'run-id' },
          fill: '#FF00007F',
        },
        { start: 2, end: 4, text_decoration: 'underline' },
        { start: 5, end: 7, text_decoration: 'none', fill: '#00FF00' },
      ],
      recognition: { source: 'ocr', bbox: { x: 1, y: 2, width: 3, height: 4 } },
      needs_review: true,
      writing_mode: 'vertical_columns',
      color_check: { version: 'v1', status: 'pending', original_fill: '#112233' },
      ...{ future_field: { nested: [null] } },
    }),
    layerNode('group', 'group', { opacity: 0.5, visible: false }),
    layerNode('frame', 'frame', { parent_id: 'group', locked: true }),
    layerNode('ellipse', 'ellipse', {
      parent_id: 'frame',
      fill: '#ABCDEF40',
      stroke,
      shadow: null,
    }),
    layerNode('box', 'rectangle', {
      x: 880.56,
      rotation: -33.3,
      fill: '#ABCDEFFF',
      stroke: null,
      shadow,
    }),
    layerNode('path', 'path', {
      geometry: 'M0 0L10 0C10 5 5 10 0 10L0 0Z',
      fill: '#00000000',
      stroke,
      shadow,
    }),
    layerNode('photo', 'image', { asset_id: 'a/b', image_scale_mode: 'tile', shadow }),
  ]
  const document = layerDocument({ nodes })
  Object.assign(document.document, { future_field: 1 })
  const { graph, write } = await open(nodes, document)

  expect(write()).toStrictEqual(document.document)
  expect([TEXT_GROUP, 'group', 'path', 'photo'].map((id) => graph.getNode(id)?.type)).toEqual([
    'FRAME',
    'GROUP',
    'VECTOR',
    'RECTANGLE',
  ])
  // The renderer takes a fill's transparency from `opacity` alone.
  expect(graph.getNode('ellipse')?.fills).toMatchObject([{ color: { a: 1 }, opacity: 0x40 / 255 }])
})

test.each<[string, Partial<LayerNode>, object]>([
  ['text', {}, { fill: '#000000', text_align_vertical: 'center', font: layerFont(32) }],
  ['text', { fill: 'red' }, { fill: '#211922' }],
  ['text', { font: { size: 0 }, line_height: 0 }, { font: layerFont(32), line_height: 1.2 }],
  [
    'text',
    {
      style_runs: [
        { start: 3, end: 3 },
        { start: -2, end: 1, fill: '#abcdef' },
      ],
    },
    { style_runs: [{ start: 0, end: 1, fill: '#ABCDEF' }] },
  ],
  ['rectangle', {}, { fill: '#000000FF' }],
  [
    'rectangle',
    { fill: null, width: 0, name: '' },
    { fill: '#00000000', width: 0.01, name: 'layer' },
  ],
  [
    'rectangle',
    { stroke: { ...stroke, enabled: false }, shadow: {} },
    { stroke: null, shadow: { color: '#00000040', blur: 0 } },
  ],
])('a sparse %s gets defaults: %j', async (type, fields, expected) => {
  const { written } = await open([layerNode('layer', type, fields)])
  expect(written('layer')).toMatchObject(expected)
})

test('recognition data is dropped, and the background is written from its record', async () => {
  const { graph, written } = await open([
    textLayer('text', 'a', { baseline_y: 3, confidence: 0.5 }),
  ])
  graph.updateNode(BACKGROUND, { x: 50, fills: [] })
  expect(written('text')).toStrictEqual(textLayer('text', 'a'))
  expect(written(BACKGROUND)).toMatchObject({ x: 0, asset_id: 'clean' })
})

test('children may be listed before their parent', async () => {
  const child = (id: string) => textLayer(id, id, { parent_id: 'group' })
  const { graph } = await open([child('a'), child('b'), layerNode('group', 'group')])
  expect(graph.getNode('group')?.childIds).toEqual(['a', 'b'])
})

test('ids saved by an earlier session collide with neither root, page nor new layers', async () => {
  const next = Number(nextNodeId().slice(2)) + 1
  const ids = [0, 1, 2, 3].map((offset) => `0:${next + offset}`)
  const { graph, write } = await open(ids.map((id) => textLayer(id, id)))
  const added = graph.createNode('ELLIPSE', OVERLAY_GROUP)
  expect(graph.getPages()).toHaveLength(1)
  expect(
    write()
      .nodes.slice(3)
      .map(({ id }) => id),
  ).toEqual([...new Set([...ids, added.id])])
  expect(ids).not.toContain(added.id)
})

test('a duplicated image is written as an image', async () => {
  const { graph, written } = await open([
    layerNode('photo', 'image', { asset_id: 'photo', image_scale_mode: 'fit', shadow }),
  ])
  const copy = graph.cloneTree('photo', OVERLAY_GROUP)!
  expect(written(copy.id)).toMatchObject({
    type: 'image',
    asset_id: 'photo',
    image_scale_mode: 'fit',
    shadow,
  })
})

describe('a document that cannot be read is rejected', () => {
  test.each([
    [[textLayer('a', '', { parent_id: 'a' })]],
    [[textLayer('a', '', { parent_id: 'b' }), textLayer('b', '', { parent_id: 'a' })]],
    [[textLayer('a', '', { parent_id: 'missing' })]],
  ])('for its tree (%#)', async (nodes) => {
    await expect(open(nodes)).rejects.toThrow('图层树包含无法解析的父节点。 ')
  })

  test('for an image', async () => {
    const document = layerDocument()
    new FakeService(document).assets.set(
      assetContentUrl('clean'),
      new Error('图片图层加载失败（404）。'),
    )
    await expect(buildLayerGraph(document)).rejects.toThrow('404')
  })
})

test.each([
  ['local-font:Foo%20Bar', 'local-font:Foo%20Bar'],
  ['Saved', 'saved-id'],
  [' Café  Ｓans! ', 'cafe-sans'],
  ['思源宋体', 'noto-sans-sc'],
])('the family id of "%s" is %s', (family, id) => {
  expect(layerFamilyId(family, { family: 'Saved', family_id: 'saved-id' })).toBe(id)
})
