/*
 * Checks that layers survive the trip from the service through `LayerDocumentSchema` and back out
 * through `layerNodeToSend`. `bodyWith` puts one layer into a document body, and `readBody` wraps
 * that body in a minimal record, parses it and returns only the body.
 */
import * as v from 'valibot'
import { expect, test } from 'vitest'
import { LayerDocumentSchema, layerNodeToSend } from './layer-document'

const CANVAS = { width: 100, height: 50 }
const NODE = {
  id: 'n',
  type: 'text',
  name: '标题',
  x: 0,
  y: 0,
  ...CANVAS,
  rotation: 0,
  opacity: 1,
  visible: true,
  locked: false,
}

function bodyWith(node: object) {
  return {
    revision: 3,
    canvas: { ...CANVAS, dpi: 300 },
    groups: { ai_text_group_id: 'texts', user_overlay_group_id: 'overlays' },
    background: { node_id: 'background', repaired: true },
    nodes: [node],
    guides: [12],
  }
}

function readBody(body: object) {
  const record = {
    id: 'd',
    revision: 3,
    source_url: '/a.png',
    source_asset_id: 'a',
    canvas: CANVAS,
  }
  return v.parse(LayerDocumentSchema, { ...record, document: body }).document
}

test('a body keeps unknown fields, unknown values and nulls, and gains no fields', () => {
  const body = bodyWith({
    ...NODE,
    type: 'star',
    points: 5,
    fill: null,
    text_align: 'distributed',
    style_runs: [{ end: 2, font: { size: 9, stretch: 2 }, language: 'zh' }],
    recognition: { source: 'vision', polygon: [[0, 0]] },
  })
  // The strict comparison also fails on keys that are present but undefined, so it catches
  // optional fields that parsing would add.
  expect(readBody(body)).toStrictEqual(body)
})

test('a malformed optional field reads as its default, and is sent back until it is changed', () => {
  const malformed = {
    ...NODE,
    opacity: 'half',
    fill: { gradient: ['#FF0000', '#0000FF'] },
    font: 7,
    stroke: { color: '#000000', width: [] },
  }
  const [node] = readBody(bodyWith(malformed)).nodes
  expect(node).toMatchObject({ ...NODE, fill: undefined, stroke: { color: '#000000' } })
  // Opacity still equals the 1 that 'half' was read as, so the original 'half' goes back.
  expect(layerNodeToSend({ ...node!, x: 5 })).toEqual({ ...malformed, x: 5 })
  // Opacity 0.5 differs from that 1, so the edit wins, while `font` and `stroke` keep their
  // originals.
  expect(layerNodeToSend({ ...node!, opacity: 0.5, fill: '#00FF00' })).toEqual({
    ...malformed,
    opacity: 0.5,
    fill: '#00FF00',
  })
})

test('a document is rejected if a layer has no bounds, so that no save drops the layer', () => {
  // `nodes` uses `v.array` rather than `listOf`, which would silently leave this layer out.
  expect(() => readBody(bodyWith({ ...NODE, width: null }))).toThrow(v.ValiError)
})
