/*
 * Checks how single kiwi changes become node fields, without an archive or a graph. A table pairs
 * small changes with the fields they must produce, including defaults, limits and damaged values.
 * The tests after it build vector network blobs, one by hand from raw words and the others with
 * the encoder, to pin down the binary layout and the handling of broken networks.
 */
import { expect, test } from 'vitest'
import { closeTo } from '../../../document/testing/graph-fixture'
import type { NodeChange } from '../../kiwi/node-change'
import { guid, solid } from '../testing/fig-fixture'
import { encodeVectorNetworkBlob } from '../values/vector-network-blob'
import { importKiwiNode } from './import-kiwi-node'

const own = (key: string, value: string) => [{ pluginID: 'tessaline', key, value }]
/**
 * The font's height of 214 differs from both expected results, so a case that wrongly used it
 * would fail.
 */
const naturalLineHeight = { baselines: [{ lineHeight: 214 }] }

// Some expectations are computed. The rotation matrix maps the center (50, 25) of the 100 × 50 box
// onto itself, so the unrotated corner is (0, 0). A raw line height of 1.5 at font size 82 gives
// 123. Letter spacing of 10 percent at size 20 gives 2. In the style runs, characters 2 to 4 have
// style 1; style 2 has no table entry and must yield no run.
test.each<[string, NodeChange, object]>([
  [
    'an empty change',
    {},
    { nodeType: 'RECTANGLE', name: 'RECTANGLE', width: 100, componentId: '' },
  ],
  [
    'a frame that fits its content',
    { type: 'FRAME', resizeToFit: true, frameMaskDisabled: false },
    { nodeType: 'GROUP', clipsContent: false },
  ],
  [
    'a frame with variants',
    { type: 'FRAME', componentPropDefs: [{ id: guid(1), name: 'Size', type: 'VARIANT' }] },
    { nodeType: 'COMPONENT_SET', componentPropertyDefinitions: [{ id: '7:1', type: 'VARIANT' }] },
  ],
  [
    'a rotation about the center',
    { size: { x: 100, y: 50 }, transform: { m00: 0, m01: -1, m02: 75, m10: 1, m11: 0, m12: -25 } },
    closeTo({ x: 0, y: 0, rotation: 90 }),
  ],
  [
    'a star',
    { type: 'STAR', count: 7, starInnerScale: 0.25 },
    { pointCount: 7, starInnerRadius: 0.25 },
  ],
  ['a huge point count', { type: 'STAR', count: 2 ** 32 - 1 }, { pointCount: 100 }],
  [
    'NaN as the counter axis gap',
    { stackMode: 'HORIZONTAL', stackSpacing: 8, stackCounterSpacing: Number.NaN },
    { counterAxisSpacing: 8 },
  ],
  [
    'size limits',
    { minSize: { value: { x: 0, y: 20 } }, maxSize: { value: { x: 0, y: Infinity } } },
    { minWidth: null, minHeight: 20, maxWidth: 0, maxHeight: null },
  ],
  [
    "an explicit line height instead of the font's",
    { fontSize: 82, lineHeight: { value: 1.5, units: 'RAW' }, derivedTextData: naturalLineHeight },
    { lineHeight: 123 },
  ],
  [
    'an automatic line height',
    { lineHeight: { value: 100, units: 'PERCENT' }, derivedTextData: naturalLineHeight },
    { lineHeight: null },
  ],
  [
    'style runs',
    {
      fontSize: 20,
      textData: {
        characterStyleIDs: [0, 0, 1, 1, 1, 0, 2],
        styleOverrideTable: [{ styleID: 1, letterSpacing: { value: 10, units: 'PERCENT' } }],
      },
    },
    { styleRuns: [{ start: 2, length: 3, style: { letterSpacing: 2 } }] },
  ],
  [
    'font features, the first mention winning',
    { fontVariantCaps: 'ALL_SMALL', toggledOffOTFeatures: ['SMCP'] },
    { fontFeatures: ['SMCP', 'C2SC'].map((tag) => ({ tag, enabled: true })) },
  ],
  [
    'a bound fill',
    { fillPaints: [{ ...solid(1, 0, 0)[0], colorVar: { value: { alias: { guid: guid(9) } } } }] },
    { boundVariables: { 'fills/0/color': '7:9' } },
  ],
  [
    'damaged plugin data of our own',
    {
      pluginData: own('exportSettings', '[{"scale":1,"format":"gif"}]'),
      exportSettings: [{ imageType: 'JPEG', constraint: { type: 'CONTENT_SCALE', value: 2 } }],
    },
    { exportSettings: [{ scale: 2, format: 'jpg' }] },
  ],
])('imports %s', (_, change, expected) => {
  // Compares only the fields a case lists, so defaults in other fields can change without breaking
  // it. Arrays inside must still match in length.
  expect(importKiwiNode(change, [])).toMatchObject(expected)
})

test("a network is read from a view and scaled; bit 0 alone is a region's winding rule", () => {
  // The bit pattern of the float 10 as an integer, so that coordinates and counts fit in one word
  // list.
  const ten = new Uint32Array(Float32Array.of(10).buffer)[0]!
  // After the leading 99 come the counts: one vertex, no segments, two regions. The region words 4
  // and 5 differ only in bit 0, which is clear for "EVENODD" and set for "NONZERO"; the higher bit
  // they share must not affect the rule.
  const words = [99, 1, 0, 2, 0, ten, ten, 4, 0, 5, 0]
  // The view starts 4 bytes into its buffer. A decoder that ignored the offset would take 99 for
  // the vertex count.
  const blob = new Uint8Array(Uint32Array.from(words).buffer, 4)
  // Scaling from 50 × 50 to 100 × 200 doubles x and quadruples y, so (10, 10) becomes (20, 40).
  const vectorData = { vectorNetworkBlob: 0, normalizedSize: { x: 50, y: 50 } }
  const change = { size: { x: 100, y: 200 }, vectorData }

  expect(importKiwiNode(change, [blob]).vectorNetwork).toMatchObject({
    vertices: [{ x: 20, y: 40 }],
    regions: [{ windingRule: 'EVENODD' }, { windingRule: 'NONZERO' }],
  })
  // Twenty bytes are five words, which end after the vertex's x. The truncated blob must give null
  // instead of an exception.
  expect(importKiwiNode(change, [blob.subarray(0, 20)]).vectorNetwork).toBeNull()
})

test('a network whose segment names a missing vertex is left out', () => {
  const origin = { x: 0, y: 0 }
  // With two vertices the valid indices are 0 and 1, so an end of 1 is the last good one and 2 is
  // just past it.
  const vertexCounts = [1, 2].map((end) => {
    const segments = [{ start: 0, end, tangentStart: origin, tangentEnd: origin }]
    const network = { vertices: [origin, origin], segments, regions: [] }
    const blobs = [encodeVectorNetworkBlob(network, new Map())]
    const node = importKiwiNode({ type: 'VECTOR', vectorData: { vectorNetworkBlob: 0 } }, blobs)
    // A rejected network is null, which the optional chaining turns into the undefined expected
    // below.
    return node.vectorNetwork?.vertices.length
  })
  expect(vertexCounts).toEqual([2, undefined])
})
