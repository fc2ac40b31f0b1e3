/*
 * Checks the codec against kiwi's own compiled one, then its limits on foreign schemas, the schema
 * checks and the container readers. `codec` and `reference` come from the same `FigSchema`, so
 * each must be able to read what the other writes. Errors are matched by a part of their message,
 * so rewording one can break a test.
 */
import { deflateSync } from 'fflate'
import { compileSchema, parseSchema } from 'kiwi-schema'
import { describe, expect, test } from 'vitest'
import {
  decompressFigChunk,
  parseFigKiwiContainer,
  readFigKiwiContainer,
  writeFigKiwiContainer,
} from './container'
import { createFigCodec } from './fig-codec'
import { checkFigSchemaDefinitions, FigSchema, parseFigSchema } from './fig-schema'

const codec = createFigCodec(FigSchema)
const reference = compileSchema(FigSchema)

describe('codec', () => {
  // The values sit at edges of the encoding: -5 and -3n are negative, 2n ** 63n is one more than a
  // signed 64-bit integer can hold, and the emoji takes two UTF-16 code units.
  const message = {
    type: 'NODE_CHANGES',
    pasteID: -5,
    sentTimestamp: 2n ** 63n,
    nodeChanges: [
      {
        guid: { sessionID: 1, localID: 300 },
        name: '图层 😀',
        visible: false,
        dashPattern: [0, 1.5],
        timelineOffset: -3n,
        textData: { styleOverrideTable: [{ styleID: 1, toggledOnOTFeatures: ['SS01'] }] },
      },
    ],
    blobs: [{ bytes: Uint8Array.of(1, 2) }],
  }

  test("interoperates with kiwi's compiled codec in both directions", () => {
    expect(codec.decodeMessage(reference.encodeMessage(message))).toEqual(message)
    expect(reference.decodeMessage(codec.encodeMessage(message))).toEqual(message)
  })

  test('omits unknown members and members of an empty type', () => {
    const line = { lineType: 'PLAIN', sourceDirectionality: 'AUTO', unknown: 1 }
    const bytes = codec.encodeMessage({ nodeChanges: [{ textData: { lines: [line] } }] })
    expect(reference.decodeMessage(bytes).nodeChanges[0].textData.lines).toEqual([
      { lineType: 'PLAIN' },
    ])
  })

  test.each([
    [{ fillGeometry: [{ windingRule: 'EVENODD' }] }, 'windingRule'],
    [{ size: { x: 1 } as never }, 'The field y'],
  ])('rejects %j', (change, error) => {
    expect(() => codec.encodeMessage({ nodeChanges: [change] })).toThrow(error)
  })
})

describe("a file's own schema", () => {
  const decode = (schema: string, ...bytes: number[]) =>
    createFigCodec(parseSchema(schema)).decodeMessage(Uint8Array.from(bytes))

  test('cannot give a known field another kind of value or replace a prototype', () => {
    const schema = `message Node { uint name = 1; bool locked = 2; Node __proto__ = 3; }
      message Message { Node[] nodeChanges = 1; }`
    // The bytes in turn: field 1 with a list of one node, whose field 1 is 9 and whose field 3
    // holds a node with `locked` set; then three zeros end the inner node, the outer node and the
    // message. Both outer fields are dropped. Had `__proto__` been assigned, `locked` would read
    // as true through the prototype.
    const [change] = decode(schema, 1, 1, 1, 9, 3, 2, 1, 0, 0, 0).nodeChanges!
    expect([change, change!.locked]).toEqual([{}, undefined])
  })

  test('cannot expand a few bytes into billions of records', () => {
    const doubling = Array.from({ length: 60 }, (_, n) => `struct S${n + 1} { S${n} a; S${n} b; }`)
    const schema = `struct S0 {} ${doubling.join(' ')} message Message { S60 a = 1; S0[] b = 2; }`
    // Two bytes allow 24 records. The message is the first and S60 the second, so the walk down
    // stops at S37, the 25th.
    expect(() => decode(schema, 1, 0)).toThrow('more records than bytes')
    // The list claims 268,435,455 elements in a message of six bytes, so it is refused before an
    // element is read.
    expect(() => decode(schema, 2, 0xff, 0xff, 0xff, 0x7f, 0)).toThrow('longer than the message')
  })
})

test.each([
  ['message M { int a = 1; int a = 2; }', 'The field "a" is defined twice in "M"'],
  ['enum E { A = 3; B = 3; }', 'The enum value 3 is used twice in "E"'],
])('checkFigSchemaDefinitions rejects %s', (text, error) => {
  expect(() => checkFigSchemaDefinitions(parseFigSchema(text))).toThrow(error)
})

describe('container', () => {
  const data = Uint8Array.of(4, 5, 6)
  const container = writeFigKiwiContainer(Uint8Array.of(1, 2), data, 48)
  // The sample's data chunk is deflated, so a call to the zstd function means a wrong branch and
  // fails the test.
  const noZstd = () => expect.unreachable()

  test('both readers read a view into a larger buffer', () => {
    // The view starts at byte 1 of its buffer, so a reader that ignored `byteOffset` would take
    // its numbers from one byte too early.
    const view = Uint8Array.of(0, ...container, 0).subarray(1, -1)
    expect(readFigKiwiContainer(view)).toEqual([Uint8Array.of(1, 2), deflateSync(data)])
    expect(parseFigKiwiContainer(view, noZstd)).toEqual({
      schemaDeflated: Uint8Array.of(1, 2),
      dataRaw: data,
      version: 48,
    })
  })

  test('the strict reader names a chunk that overruns the data', () => {
    // The first chunk has its length at offset 12 and its data from 16, so a cut at 17 leaves one
    // of its two bytes.
    expect(() => parseFigKiwiContainer(container.subarray(0, 17), noZstd)).toThrow(
      'Corrupted .fig file: chunk at offset 12 declares length 2 but only 1 bytes remain',
    )
  })

  test('a zstd frame is recognized by its magic', async () => {
    const rawBlockFrame = Uint8Array.of(0x28, 0xb5, 0x2f, 0xfd, 0x20, 3, 0x19, 0, 0, ...data)
    expect(await decompressFigChunk(rawBlockFrame)).toEqual(data)
  })
})
