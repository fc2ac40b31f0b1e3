/*
 * Checks the conversions between path data, vector networks and command blobs, mostly by comparing
 * the written path text. Small networks are built by hand or parsed from path data, then written
 * back or turned into fill geometry. The tests that need a real library path load the graphics
 * library and delete the path after use.
 */
import { describe, expect, test } from 'vitest'
import { createSceneNode } from '../../document/records/create-scene-node'
import type { GeometryPath } from '../../document/records/geometry-path'
import type { NodeChanges } from '../../document/records/scene-node'
import type { VectorNetwork } from '../../document/records/vector-network'
import { deleteAfter } from '../library/deletion'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { commandsBlobToPath, PathBlobWriter } from './commands-blob'
import { fillGeometryFromNetwork } from './network-paths'
import { pathDataToVectorNetwork } from './parse-path-data'
import {
  commandsBlobToPathData,
  ellipseArcPathData,
  roundedRectPathData,
  roundTo,
  vectorNetworkToPathData,
} from './write-path-data'

const ZERO = { x: 0, y: 0 }

/** Straight segments between vertices that lie at x = their index. */
function network(pairs: [number, number][], loops?: number[][]): VectorNetwork {
  return {
    vertices: [0, 1, 2, 3, 4].map((x) => ({ x, y: 0 })),
    segments: pairs.map(([start, end]) => ({ start, end, tangentStart: ZERO, tangentEnd: ZERO })),
    regions: loops ? [{ windingRule: 'EVENODD', loops }] : [],
  }
}

describe('commands blob', () => {
  // The blob is built once for the whole group; the tests below copy or read its bytes and do not
  // change them.
  const writer = new PathBlobWriter()
  writer.moveTo(0, 0)
  writer.lineTo(10, 0)
  writer.close()
  const blob = writer.toBlob()

  test('is opcodes with unaligned little-endian floats', () => {
    // The 19 bytes are opcode 1 with two zero floats, opcode 2 with 10 and 0, and opcode 0 for the
    // close. The first float already starts at offset 1.
    expect(Buffer.from(blob).toString('hex')).toBe('01000000000000000002000020410000000000')
  })

  test.each([
    [
      'a quadratic curve',
      [3, ...new Uint8Array(Float32Array.of(1, 2, 3, 4).buffer)],
      'M0 0L10 0Q1 2 3 4',
    ],
    ['up to an unknown opcode', [9, 0], 'M0 0L10 0'],
    ['up to a truncated command', [2, 0, 0, 0, 0], 'M0 0L10 0'],
  ])('reads %s', async (_name, tail, expected) => {
    const library = await loadGraphicsLibrary()
    // The bytes are a view into a larger buffer, like the blobs of an imported file.
    const bytes = Uint8Array.of(7, ...blob.subarray(0, -1), ...tail).subarray(1)
    // The final close byte was cut off before the tail was added, so the expected text has no Z.
    // Both readers must stop at the same command.
    expect(commandsBlobToPathData(bytes)).toBe(expected)
    deleteAfter(commandsBlobToPath(library, bytes, 'EVENODD'), (path) => {
      expect([path.toSVGString(), path.getFillType()]).toEqual([expected, library.FillType.EvenOdd])
    })
  })
})

test('roundTo rounds halves upward and drops the sign of zero', () => {
  // 1.005 is stored slightly below its decimal value and so gives 1, while -0.125 rounds upward to
  // -0.12. The last value guards against negative zero, which `toEqual` tells apart from 0.
  expect([1.005, 0.125, -0.125, -0.001].map((value) => roundTo(value))).toEqual([1, 0.13, -0.12, 0])
})

test.each([
  ['M0 0 L10 0 L10 10 Z', ['M0 0L10 0L10 10L0 0Z'], 3, 1],
  ['M0 0 L10 0 L0 0 Z', ['M0 0L10 0L0 0Z'], 2, 1],
  ['m1 1 h9 v5', ['M1 1L10 1L10 6'], 3, 0],
  ['M0 0 Q3 3 6 0 T12 0', ['M0 0C2 2 4 2 6 0C8 -2 10 -2 12 0'], 3, 0],
  ['M0 0H1V1Z M0 0H-1V-1z', ['M0 0L1 0L1 1L0 0ZM0 0L-1 0L-1 -1L0 0Z'], 5, 1],
  ['M0 0L10 0L10 10Z M20 20L30 20L30 30', ['M0 0L10 0L10 10L0 0ZM20 20L30 20L30 30'], 6, 1],
  ['M0 0H9V9L0 .0005Z', ['M0 0L9 0L9 9L0 0Z'], 3, 1],
  ['M0 0H9V9ZH-9', ['M0 0L9 0L9 9L0 0ZM0 0L-9 0'], 4, 1],
  ['M0 0H9M0 5H9', ['M0 0L9 0M0 5L9 5'], 4, 0],
  ['M0 0 L10 0 L', [], 0, 0],
])('%s round-trips through a vector network', (data, written, vertexCount, regionCount) => {
  const parsed = pathDataToVectorNetwork(data)
  expect([vectorNetworkToPathData(parsed), parsed.vertices.length, parsed.regions.length]).toEqual([
    written,
    vertexCount,
    regionCount,
  ])
})

test('segments are walked in whichever direction continues the path', () => {
  // The path has to start at vertex 0, which belongs to the second segment, and run 0, 1, 2, 3.
  const chain = network([
    [1, 2],
    [0, 1],
    [3, 2],
  ])
  // The last segment is stored from 3 to 2 but walked from 2 to 3, so its tangents of 7 and 5 must
  // appear in swapped order.
  chain.segments[2] = { start: 3, end: 2, tangentStart: { x: 0, y: 7 }, tangentEnd: { x: 0, y: 5 } }
  const expected = 'M0 0L1 0L2 0C2 5 3 7 3 0'
  const [geometry] = fillGeometryFromNetwork(chain, [
    { windingRule: 'NONZERO', commandsBlob: new Uint8Array() },
  ])
  expect([
    ...vectorNetworkToPathData(chain),
    commandsBlobToPathData(geometry!.commandsBlob),
  ]).toEqual([expected, expected])
  // The two segments of this loop share no vertex, so the writer has to begin a new subpath and
  // must not close either one.
  expect(
    vectorNetworkToPathData(
      network(
        [
          [0, 1],
          [3, 4],
        ],
        [[0, 1]],
      ),
    ),
  ).toEqual(['M0 0L1 0M3 0L4 0'])
})

test('branches are written after the regions, in segment order at a junction', () => {
  const parsed = pathDataToVectorNetwork('M0 0H1V1ZM2 5H9M6 2L9 5L6 8')
  // Cutting the region down to the triangle leaves the other three segments outside it. They meet
  // at (9, 5), which makes that point the junction.
  parsed.regions[0]!.loops.length = 1
  expect(vectorNetworkToPathData(parsed)).toEqual(['M0 0L1 0L1 1L0 0Z', 'M2 5L9 5M6 2L9 5L6 8'])
})

test('rebuilt fill geometry keeps region fills only while the regions match up', () => {
  const entry: GeometryPath = { windingRule: 'NONZERO', commandsBlob: new Uint8Array(), fills: [] }
  // The first segment is stored backwards, so the loop has to begin at its end, vertex 0.
  const triangle = network(
    [
      [1, 0],
      [1, 2],
      [0, 2],
    ],
    [[0, 1, 2]],
  )
  const rebuilt = (current: GeometryPath[]) =>
    fillGeometryFromNetwork(triangle, current).map((path) => [
      path.windingRule,
      commandsBlobToPathData(path.commandsBlob),
      'fills' in path,
    ])
  // No entry stays empty, one entry matches the one region and keeps `fills`, and two entries do
  // not match and lose it. The winding rule comes from the region in both rebuilt cases.
  expect([[], [entry], [entry, entry]].map(rebuilt)).toEqual([
    [],
    [['EVENODD', 'M0 0L1 0L2 0L0 0Z', true]],
    [['EVENODD', 'M0 0L1 0L2 0L0 0Z', false]],
  ])
})

test('writes rounded rectangles, pies, ring segments and full rings', () => {
  const node = (fields: NodeChanges) =>
    createSceneNode(() => '', 'ELLIPSE', { width: 100, height: 50, ...fields })
  // Angles are in radians and start at the right edge, so the arcs begin at (100, 25).
  const arc = (endingAngle: number, innerRadius: number) =>
    ellipseArcPathData(node({ arcData: { startingAngle: 0, endingAngle, innerRadius } }))
  // A negative end angle must flip the sweep flag to 0. In the ring segment the inner arc runs
  // back from (50, 12.5) to (75, 25) with half the outer radii. The full ring needs two half arcs
  // per oval, because an SVG arc that ends where it starts draws nothing.
  expect([
    roundedRectPathData(node({ independentCorners: true, topLeftRadius: 10 })),
    arc(-Math.PI / 2, 0),
    arc(1.5 * Math.PI, 0.5),
    arc(2 * Math.PI, 0.5),
  ]).toEqual([
    'M10 0L100 0L100 50L0 50L0 10A10 10 0 0 1 10 0Z',
    'M100 25A50 25 0 0 0 50 0L50 25Z',
    'M100 25A50 25 0 1 1 50 0L50 12.5A25 12.5 0 1 0 75 25Z',
    'M0 25A50 25 0 1 1 100 25A50 25 0 1 1 0 25ZM25 25A25 12.5 0 1 0 75 25A25 12.5 0 1 0 25 25Z',
  ])
})
