/*
 * Turns kiwi bytes into plain objects by following a resolved type table. One reader is passed
 * through the whole walk: its buffer holds the position and `recordsLeft` the budget, so nested
 * records draw on the same two. The read functions call each other as deep as the types nest.
 * Values must be read in exactly the order they were written, as nothing in the bytes marks where
 * one starts.
 */
import { ByteBuffer } from 'kiwi-schema'
import type { KiwiField, KiwiType, NativeType } from './type-table'

/** Empty structs take no bytes, so a hostile schema could nest billions of them in a tiny file. */
const MAX_RECORDS_PER_BYTE = 8

interface Reader {
  buffer: ByteBuffer
  recordsLeft: number
}

/**
 * Walks the type table instead of using kiwi's `compileSchema`, which evaluates generated code:
 * pages forbid that, and a file's schema is untrusted.
 */
export function decodeKiwi(root: KiwiType, bytes: Uint8Array): Record<string, unknown> {
  // The added 1 leaves a budget even for empty input. Two bytes allow (2 + 1) * 8 = 24 records,
  // the root included.
  const recordsLeft = (bytes.length + 1) * MAX_RECORDS_PER_BYTE
  return readRecord({ buffer: new ByteBuffer(bytes), recordsLeft }, root)
}

function readRecord(reader: Reader, type: KiwiType): Record<string, unknown> {
  if (--reader.recordsLeft < 0) throw new Error('The message holds more records than bytes')
  const record: Record<string, unknown> = {}
  if (type.kind === 'STRUCT') {
    for (const field of type.fieldsByName.values()) readField(reader, field, record)
    return record
  }
  for (let id = reader.buffer.readVarUint(); id !== 0; id = reader.buffer.readVarUint()) {
    const field = type.fieldsById.get(id)
    // An unknown field cannot be skipped: without its type, nothing tells how many bytes its value
    // takes.
    if (!field) throw new Error(`${type.name} has no field number ${id}`)
    readField(reader, field, record)
  }
  return record
}

function readField(reader: Reader, field: KiwiField, record: Record<string, unknown>): void {
  // The value is read even when the field is ignored, to move the buffer on to the next one.
  const value = field.isArray ? readList(reader, field) : readValue(reader, field.type)
  if (!field.isIgnored && value !== undefined) record[field.name] = value
}

function readList(reader: Reader, { name, type }: KiwiField): unknown {
  const { buffer } = reader
  if (type === 'byte') return buffer.readByteArray()
  const length = buffer.readVarUint()
  // This compares a count of elements with the size of the whole message, not with the bytes left.
  // Lists of empty structs are bounded further by `recordsLeft`.
  if (length > buffer.length) throw new Error(`The list ${name} is longer than the message`)
  const list: unknown[] = []
  for (let index = 0; index < length; index++) {
    const value = readValue(reader, type)
    // An element whose enum number has no name is dropped, so the list can be shorter than its
    // count.
    if (value !== undefined) list.push(value)
  }
  return list
}

/** Undefined for a number that the enum does not name. */
function readValue(reader: Reader, type: KiwiField['type']): unknown {
  if (typeof type === 'string') return readNative(reader.buffer, type)
  if (type.kind === 'ENUM') return type.fieldsById.get(reader.buffer.readVarUint())?.name
  return readRecord(reader, type)
}

function readNative(buffer: ByteBuffer, type: NativeType): unknown {
  switch (type) {
    case 'bool':
      return buffer.readByte() !== 0
    case 'byte':
      return buffer.readByte()
    case 'int':
      return buffer.readVarInt()
    case 'uint':
      return buffer.readVarUint()
    case 'float':
      return buffer.readVarFloat()
    case 'string':
      return buffer.readString()
    case 'int64':
      return buffer.readVarInt64()
    case 'uint64':
      return buffer.readVarUint64()
  }
}
