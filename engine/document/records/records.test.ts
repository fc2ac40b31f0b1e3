/*
 * Tests the record helpers through their public functions: node copies, network merging, path
 * scaling, the emitter, image hashes, stale raw fields, variant names and structural equality.
 * `richNode` supplies the copy tests and the raw field test with a node whose nested fields are
 * filled, and `network` supplies the merge test too. Ids come from the counter that the whole
 * thread shares, so the tests compare ids with each other and not with fixed values.
 */
import { describe, expect, test } from 'vitest'
import { geometryPath, RED, redFills } from '../testing/graph-fixture'
import { buildVariantName, parseVariantName } from './component-fields'
import { copyNode, copyNodeFields } from './copy-node'
import { createSceneNode } from './create-scene-node'
import { createEmitter } from './emitter'
import { scaleGeometryPaths } from './geometry-path'
import { hashImageBytes } from './image-hash'
import { nextNodeId } from './node-id'
import type { FillPaint } from './paint'
import { valuesEqual } from './plain-data'
import { liveFigSource, readLiveRawField } from './raw-fields'
import { mergeVectorNetworks, type VectorNetwork } from './vector-network'

/**
 * Returns new objects on each call. The region's only loop refers to segment 0, which lets the
 * merge test see segment indices shift as well as vertex indices.
 */
function network(): VectorNetwork {
  return {
    vertices: [
      { x: 0, y: 0 },
      { x: 10, y: 0 },
    ],
    segments: [{ start: 0, end: 1, tangentStart: { x: 1, y: 2 }, tangentEnd: { x: 0, y: 0 } }],
    regions: [{ windingRule: 'EVENODD', loops: [[0]] }],
  }
}

/**
 * Gives nested fields at least one entry, because an empty list or `null` would hide a copy that
 * still shares its entries. A nested field that is new to the node has to be filled here before
 * the copy test can cover it.
 */
function richNode() {
  const transform = () => ({ m00: 1, m01: 0, m02: 0, m10: 0, m11: 1, m12: 0 })
  const paint = (): FillPaint => ({
    ...redFills()[0]!,
    gradientStops: [{ color: { ...RED }, position: 0 }],
    gradientTransform: transform(),
    imageTransform: transform(),
    patternSpacing: { x: 1, y: 1 },
    noiseSize: { x: 1, y: 1 },
  })
  const fontSettings = () => ({
    fontVariations: [{ axis: 'wght', value: 1 }],
    fontFeatures: [{ tag: 'LIGA', enabled: true }],
  })
  return createSceneNode(nextNodeId, 'TEXT', {
    ...fontSettings(),
    fills: [paint()],
    strokes: [
      { color: RED, weight: 1, opacity: 1, visible: true, align: 'CENTER', dashPattern: [1] },
    ],
    effects: [
      {
        type: 'DROP_SHADOW',
        color: RED,
        offset: { x: 0, y: 0 },
        radius: 1,
        spread: 0,
        visible: true,
      },
    ],
    styleRuns: [
      {
        start: 0,
        length: 1,
        style: { fills: [paint()], textDecorationFills: [paint()], ...fontSettings() },
      },
    ],
    layoutGrids: [{ color: RED }],
    fillGeometry: [{ ...geometryPath(['moveTo', 1, 2]), fills: [paint()] }],
    vectorNetwork: network(),
    overrides: { '0:1:fills': [paint()] },
    componentPropertyDefinitions: [
      {
        id: 'p',
        name: 'P',
        type: 'VARIANT',
        defaultValue: '',
        variantOptions: ['a'],
        preferredValues: [],
      },
    ],
    figmaDerivedTextGlyphs: [{ commandsBlob: new Uint8Array(1), x: 0, y: 0, fontSize: 1 }],
    figmaDerivedLayout: { x: 1 },
    gridPosition: { column: 1, columnSpan: 1, row: 1, rowSpan: 1 },
    arcData: { startingAngle: 0, endingAngle: 1, innerRadius: 0 },
    textPicture: new Uint8Array(1),
  })
}

/**
 * Lists the value and the objects below it, parents first; `{ a: { b: 1 } }` gives two. Primitives
 * give none, so the bytes of a typed array add nothing. A cyclic value would recurse without end.
 */
function objectsIn(value: unknown): unknown[] {
  return typeof value === 'object' && value !== null
    ? [value, ...Object.values(value).flatMap(objectsIn)]
    : []
}

describe('node copies', () => {
  test('a deep copy is equal but shares no object; two new nodes share none either', () => {
    const node = richNode()
    const own = new Set(objectsIn(node))
    // `structuredClone` throws on values such as functions, so this also checks that a node record
    // stays cloneable.
    expect(copyNode(node)).toEqual(structuredClone(node))
    // The last entry guards the defaults: `richNode` leaves some fields unset, so a default object
    // handed to both nodes would turn up here.
    for (const other of [
      copyNode(node),
      copyNodeFields(node),
      createSceneNode(nextNodeId, 'TEXT'),
    ]) {
      // A `Set` finds objects by identity, so an equal copy passes and only a shared object is
      // reported.
      expect(objectsIn(other).filter((object) => own.has(object))).toEqual([])
    }
  })

  test('instance content names its original and starts with a default source', () => {
    const node = richNode()
    // The format has to differ from the default `null`, or a kept source would look the same as a
    // reset one.
    node.source.format = 'fig'
    expect(copyNodeFields(node).source.format).toBe('fig')
    expect(copyNodeFields(node, 'original')).toMatchObject({
      componentId: 'original',
      source: { format: null },
    })
    const imported = copyNodeFields(node, 'original', 'fig-import')
    // With `'fig-import'` the fills are passed on by reference, while `overrides` still gets its
    // own object.
    expect(imported.fills).toBe(node.fills)
    expect(imported.overrides).not.toBe(node.overrides)
    expect(createSceneNode(nextNodeId, 'TEXT', imported).id).not.toBe(node.id)
  })
})

test('merging networks shifts vertex and segment indices', () => {
  // The first network has two vertices and one segment, so the second one's segment 0 to 1 becomes
  // 2 to 3, and its loop `[0]` becomes `[1]`.
  const merged = mergeVectorNetworks([network(), network()])
  expect(merged.segments[1]).toMatchObject({ start: 2, end: 3 })
  expect(merged.regions.map((region) => region.loops)).toEqual([[[0]], [[1]]])
})

test('scaling a path leaves a truncated last command alone', () => {
  // A `cubicTo` needs three points, or 24 bytes, but gets three floats, or 12. Its range ends past
  // the blob, so the whole command is skipped, even its complete first point. The unequal factors
  // 2 and 10 would expose swapped axes.
  const path = geometryPath(
    ['moveTo', 1, 2],
    ['close'],
    ['quadTo', 1, 2, 3, 4],
    ['cubicTo', 1, 2, 3],
  )
  expect(scaleGeometryPaths([path], 2, 10)).toEqual([
    geometryPath(['moveTo', 2, 20], ['close'], ['quadTo', 2, 20, 6, 40], ['cubicTo', 1, 2, 3]),
  ])
})

test('an emission calls the listeners that it began with', () => {
  const emitter = createEmitter<{ ping: [] }>()
  const calls: string[] = []
  // This listener runs in both emissions, so it subscribes a second `added` listener and calls
  // `unsubscribe` again. Neither shows in `calls`: the new listener would first run in a third
  // emission, and the repeated call must do no harm.
  emitter.on('ping', () => {
    emitter.on('ping', () => calls.push('added'))
    unsubscribe()
  })
  // Declared after the listener that uses it, which works because that listener first runs at
  // `emit`.
  const unsubscribe = emitter.on('ping', () => calls.push('removed'))
  emitter.emit('ping')
  emitter.emit('ping')
  expect(calls).toEqual(['removed', 'added'])
})

test('image hashes match those in stored documents', () => {
  // The three bytes go to the first three lanes. The fourth stays at the offset basis, `811c9dc5`,
  // and the fifth mixes in only the length, 3.
  expect(hashImageBytes(new TextEncoder().encode('abc'))).toBe(
    'e40c292ce70c2de5e60c2c52811c9dc5060c5eb2',
  )
  expect(hashImageBytes(new Uint8Array())).toBe('811c9dc5811c9dc5811c9dc5811c9dc5050c5d1f')
})

test('an edit hides only the raw fields that it makes stale', () => {
  const node = richNode()
  Object.assign(node.source.fig, {
    rawNodeFields: { fontName: 'a', textData: 'b', fontSize: 12 },
    rawSize: { x: 1, y: 1 },
    rawTransform: node.fills[0]!.imageTransform,
  })
  // `fontFamily` makes `fontName` and `textData` stale but leaves `fontSize`; `x` affects only the
  // raw transform, so the raw size survives.
  node.source.editedFields = ['fontFamily', 'x']
  expect(['fontName', 'fontSize'].map((name) => readLiveRawField(node, name))).toEqual([
    undefined,
    12,
  ])
  const { rawNodeFields, rawSize, rawTransform } = liveFigSource(node)
  expect([rawNodeFields, rawSize, rawTransform]).toEqual([{ fontSize: 12 }, { x: 1, y: 1 }, null])
})

test('variant names are trimmed and parts without "=" are ignored', () => {
  // Only the first "=" separates name from value, so `Formula` keeps `a=b`.
  expect(buildVariantName(parseVariantName(' Size = L ,plain,Formula=a=b'))).toBe(
    'Size=L, Formula=a=b',
  )
})

// `NaN` must equal itself, unlike under `===`. The two records with an `undefined` value have
// equal key counts and equal lookups, so only the check for an own key tells them apart.
test.each([
  [{ a: [1, { b: NaN }] }, { a: [1, { b: NaN }] }, true],
  [new Uint8Array([1]), new Uint8Array([2]), false],
  [{ a: undefined }, { b: undefined }, false],
  [[], {}, false],
  [null, {}, false],
])('valuesEqual(%j, %j) is %s', (a, b, equal) => {
  expect(valuesEqual(a, b)).toBe(equal)
})
