/*
 * Checks the trip of a layer document through `buildLayerGraph` and `serializeLayerDocument`:
 * untouched layers come back as they were, edits show up in the output, and broken trees are
 * refused. Many of the tests go through `open`, which builds the graph and returns functions that
 * serialize it anew at each call, so a test can edit the graph and then look at the result. The
 * last table checks the mapping from font family names to ids on its own.
 */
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
import { CANVAS_FRAME_ID } from './adapter'
import { buildLayerGraph } from './build-layer-graph'
import { assetContentUrl } from './layer-asset-url'
import { colorFill, parseLayerColor } from './layer-color'
import { layerFamilyId } from './layer-family-id'
import { serializeLayerDocument } from './serialize-layer-document'

/**
 * When `document` is passed, `nodes` is not used, so a caller that gives both must have put the
 * nodes into the document itself.
 */
async function open(nodes: LayerNode[], document: LayerDocument = layerDocument({ nodes })) {
  // The instance is not kept: constructing it is enough to serve the images that `buildLayerGraph`
  // loads.
  new FakeService(document)
  const adapter = await buildLayerGraph(document)
  const write = () => serializeLayerDocument(adapter.graph, document.document, adapter)
  return {
    graph: adapter.graph,
    write,
    written: (id: string) => write().nodes.find((node) => node.id === id),
  }
}

/**
 * Spread into layers, fonts, strokes, shadows and style runs, to show that fields the editor does
 * not know are carried along at each of these levels.
 */
const unknown = { future_field: { nested: [null] } }
const stroke = { enabled: true, color: '#FF0000', width: 2.5, opacity: 0.5, ...unknown }
const shadow = { enabled: true, color: '#00000080', blur: 4, spread: 1, offset_x: -2, offset_y: 3 }

test('a document with every field is written as it was read', async () => {
  // Run offsets count UTF-16 units, and the emoji takes two. The runs therefore cover the first
  // two characters (0 to 2), the emoji (2 to 4) and the last two characters (5 to 7), while the
  // line break at 4 belongs to no run.
  const nodes = [
    recognizedText('title', '中秋😀\n快乐', {
      font: {
        ...layerFont(31, 700),
        family_id: 'manifest-id',
        italic: true,
        fallback_used: true,
        ...unknown,
      },
      fill: '#11223380',
      stroke,
      shadow: { ...shadow, ...unknown },
      line_height: 1.35,
      letter_spacing: 1.5,
      text_align: 'justified',
      text_align_vertical: 'bottom',
      text_decoration: 'strikethrough',
      style_runs: [
        {
          start: 0,
          end: 2,
          font: { ...layerFont(40), family: 'Serif', family_id: 'run-id', ...unknown },
          fill: '#FF00007F',
        },
        { start: 2, end: 4, text_decoration: 'underline', ...unknown },
        {
          start: 5,
          end: 7,
          text_decoration: 'none',
          fill: '#00FF00',
          font: { family: null, ...unknown },
        },
      ],
      recognition: { source: 'ocr', bbox: { x: 1, y: 2, width: 3, height: 4 } },
      needs_review: true,
      writing_mode: 'vertical_columns',
      color_check: { version: 'v1', status: 'pending', original_fill: '#112233' },
      ...unknown,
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
      stroke: { ...stroke, enabled: false },
      shadow: { ...shadow, enabled: false },
    }),
    layerNode('photo', 'image', { asset_id: 'a/b', image_scale_mode: 'tile', shadow }),
  ]
  const document = layerDocument({ nodes })
  // The body itself gets an unknown field too, next to those inside its layers.
  Object.assign(document.document, { future_field: 1 })
  const { graph, write } = await open(nodes, document)

  // The strict comparison also fails on a key that is present but undefined, which `toEqual` would
  // let pass.
  expect(write()).toStrictEqual(document.document)
  // The built-in text group becomes a frame while an ordinary group stays a group, and an image is
  // a rectangle in the graph.
  expect([TEXT_GROUP, 'group', 'path', 'photo'].map((id) => graph.getNode(id)?.type)).toEqual([
    'FRAME',
    'GROUP',
    'VECTOR',
    'RECTANGLE',
  ])
  // The renderer takes a fill's transparency from `opacity` alone.
  expect(graph.getNode('ellipse')?.fills).toMatchObject([{ color: { a: 1 }, opacity: 0x40 / 255 }])
})

// Each row gives a layer type, the fields set on it and what its copy must contain. A missing text
// fill becomes black, but an unreadable one becomes '#211922'. In the run example, the empty run
// from 3 to 3 disappears and the one from -2 to 1 is cut to 0 to 1. A size or line height of 0
// gives way to the default, and a width of 0 becomes 0.01.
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
  ['rectangle', { shadow: {} }, { stroke: null, shadow: { color: '#00000040', blur: 0 } }],
])('a copy of a sparse %s has defaults: %j', async (type, fields, expected) => {
  const { graph, written } = await open([layerNode('layer', type, fields)])
  const copy = graph.cloneTree('layer', OVERLAY_GROUP)!
  // Compares only the fields named in the row, so other defaults may change without failing it.
  expect(written(copy.id)).toMatchObject(expected)
})

test('what the editor cannot read is written as it came, until the user changes it', async () => {
  const layers = [
    layerNode('star', 'star', { fill: 'gradient(a, b)', width: 0, name: '', ...unknown }),
    layerNode('path', 'path', { geometry: 'M 0 0 X', fill: 'red' }),
    layerNode('text', 'text', { fill: 'red', style_runs: [{ start: -2, end: 1 }] }),
    layerNode('logo', 'image', { asset_id: 'logo', stroke: { color: 'red' } }),
    layerNode('same logo', 'image', { asset_id: 'copy' }),
  ]
  const document = layerDocument({ nodes: layers })
  const service = new FakeService(document)
  // Both assets have the same bytes and therefore the same hash, yet each image layer must be
  // written with its own asset id.
  for (const id of ['logo', 'copy']) service.assets.set(assetContentUrl(id), new Uint8Array(3))
  const adapter = await buildLayerGraph(document)
  const write = () => serializeLayerDocument(adapter.graph, document.document, adapter).nodes
  expect(write()).toStrictEqual(document.document.nodes)

  // Moving a layer must not cost it the values that could not be read: only `x` may differ
  // afterwards.
  for (const { id } of layers) adapter.graph.updateNode(id, { x: 99 })
  // The first three nodes come from `layerDocument` itself, so the test's own layers start at
  // index 3.
  expect(write().slice(3)).toEqual(layers.map((layer) => ({ ...layer, x: 99 })))
  const fills = [colorFill(parseLayerColor('#0000FF'))]
  for (const id of ['star', 'path']) adapter.graph.updateNode(id, { fills })
  // A new fill replaces the unreadable one, while the unknown type and the unreadable geometry
  // next to it still stay as they came.
  expect(write().slice(3, 5)).toMatchObject([
    { type: 'star', fill: '#0000FFFF' },
    { geometry: 'M 0 0 X', fill: '#0000FFFF' },
  ])
})

test('unknown fields stay with their run, and are dropped with a replaced font or a removed stroke', async () => {
  const style_runs = [
    { start: 0, end: 1, fill: '#FF0000', ...unknown },
    { start: 1, end: 2, fill: '#00FF00' },
  ]
  const { graph, written } = await open([
    textLayer('text', '甲乙', { font: { ...layerFont(20), ...unknown }, stroke, style_runs }),
  ])
  // Makes room for the character inserted in front: the runs 0 to 1 and 1 to 2 become 1 to 2 and 2
  // to 3. The first must keep its unknown field although its offsets changed.
  const styleRuns = graph
    .getNode('text')!
    .styleRuns.map((run) => ({ ...run, start: run.start + 1 }))
  graph.updateNode('text', { text: '新甲乙', styleRuns, fontSize: 30, strokes: [] })
  // Changing the size alone keeps the font's unknown fields; only another family counts as a
  // replaced font.
  expect(written('text')).toMatchObject({ font: { size: 30, ...unknown }, stroke: null })
  expect(written('text')?.style_runs).toEqual([
    { start: 1, end: 2, fill: '#FF0000', ...unknown },
    { start: 2, end: 3, fill: '#00FF00' },
  ])

  // Drops the run that carried the unknown field and replaces the font. The stroke is already
  // gone, so no carrier is left.
  graph.updateNode('text', { styleRuns: styleRuns.slice(1), fontFamily: 'Serif' })
  // Searching the serialized text covers the layer, its font, its stroke and its runs at once.
  expect(JSON.stringify(written('text'))).not.toContain('future_field')
})

test('recognition data is dropped, and the background is written from its record', async () => {
  const { graph, written } = await open([
    textLayer('text', 'a', { baseline_y: 3, confidence: 0.5 }),
  ])
  // These edits must not reach the output: `x` is still written as 0 and the asset stays.
  graph.updateNode(BACKGROUND, { x: 50, fills: [] })
  expect(written('text')).toStrictEqual(textLayer('text', 'a'))
  expect(written(BACKGROUND)).toMatchObject({ x: 0, asset_id: 'clean' })
})

test('children may be listed before their parent', async () => {
  const child = (id: string) => textLayer(id, id, { parent_id: 'group' })
  const { graph } = await open([child('a'), child('b'), layerNode('group', 'group')])
  // Both children wait for the second pass and are then created in their listed order.
  expect(graph.getNode('group')?.childIds).toEqual(['a', 'b'])
})

test('ids saved by an earlier session collide with neither root, page nor new layers', async () => {
  // The number after the two-character prefix is the id counter. If the call returns '0:7', the
  // layers get '0:8' to '0:11', which are exactly the ids the new graph would otherwise hand to
  // its root, its page and the added ellipse.
  const next = Number(nextNodeId().slice(2)) + 1
  const ids = [0, 1, 2, 3].map((offset) => `0:${next + offset}`)
  const { graph, write } = await open(ids.map((id) => textLayer(id, id)))
  const added = graph.createNode('ELLIPSE', OVERLAY_GROUP)
  expect(graph.getPages()).toHaveLength(1)
  // The set would collapse a reused id, so the written list matches only if the added layer's id
  // is new.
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
  // The graph holds an image as a rectangle, so the copy must be told from a drawn rectangle to
  // keep its type, asset and scale mode.
  const copy = graph.cloneTree('photo', OVERLAY_GROUP)!
  expect(written(copy.id)).toMatchObject({
    type: 'image',
    asset_id: 'photo',
    image_scale_mode: 'fit',
    shadow,
  })
})

describe('a document that cannot be read is rejected', () => {
  const group = (id: string, parent_id = OVERLAY_GROUP) => layerNode(id, 'group', { parent_id })
  // Groups '1' to '5000', each inside the one before, starting under the group '0' that the table
  // puts in front. Listed parent first, they are placed in a single pass until the depth limit
  // stops it.
  const chain = Array.from({ length: 5000 }, (_, level) => group(`${level + 1}`, `${level}`))

  // Each row gives the case, a part of the expected message and the layers. A self-reference, a
  // cycle and a missing parent share a message, because all three leave a pass that places
  // nothing.
  test.each([
    ['a layer in itself', '无法解析的父节点', [group('a', 'a')]],
    ['a cycle', '无法解析的父节点', [group('a', 'b'), group('b', 'a')]],
    ['a missing parent', '无法解析的父节点', [group('a', 'missing')]],
    ['a duplicate id', '重复', [group('a'), group('child', 'a'), group('a')]],
    ["the canvas frame's id", '重复', [group(CANVAS_FRAME_ID)]],
    ['deep nesting', '过深', [group('0'), ...chain]],
  ])('for %s', async (_, message, nodes) => {
    await expect(open(nodes)).rejects.toThrow(message)
  })

  test('for an image that fails to load', async () => {
    const document = layerDocument()
    // An `Error` stored in place of bytes makes the loading of that asset fail.
    new FakeService(document).assets.set(
      assetContentUrl('clean'),
      new Error('图片图层加载失败（404）。'),
    )
    // The loader's own message must come through, and one failed image is enough to reject the
    // document.
    await expect(buildLayerGraph(document)).rejects.toThrow('404')
  })
})

// The saved id applies only when the family matches the saved font. A 'local-font:' name passes
// unchanged, and the third row shows that accents, full-width letters, extra spaces, capitals and
// punctuation are normalized away.
test.each([
  ['local-font:Foo%20Bar', 'local-font:Foo%20Bar'],
  ['Saved', 'saved-id'],
  [' Café  Ｓans! ', 'cafe-sans'],
  ['思源宋体', 'noto-sans-sc'],
])('the family id of "%s" is %s', (family, id) => {
  expect(layerFamilyId(family, { family: 'Saved', family_id: 'saved-id' })).toBe(id)
})
