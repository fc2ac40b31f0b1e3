/*
 * Writes plain objects as kiwi bytes, the counterpart of `decodeKiwi`. The writers append to one
 * shared buffer, so the order of the calls is the layout of the result. `writeField` deals with
 * lists, and `writeValue` picks a writer by type, going back into `writeMessage` or `writeStruct`
 * for nested records. A value that does not fit its type throws an error naming the field, and the
 * caller gets no bytes.
 */
import { ByteBuffer } from 'kiwi-schema'
import type { KiwiField, KiwiType, NativeType } from './type-table'

/** Members that the type does not name, and members of an empty type, are left out. */
export function encodeKiwi(root: KiwiType, record: object): Uint8Array {
  const buffer = new ByteBuffer()
  writeMessage(buffer, root, record)
  return buffer.toUint8Array()
}

function writeMessage(buffer: ByteBuffer, type: KiwiType, record: object): void {
  for (const [name, value] of Object.entries(record)) {
    const field = type.fieldsByName.get(name)
    if (!field || value === undefined || value === null) continue
    if (typeof field.type !== 'string' && field.type.fieldsByName.size === 0) continue
    buffer.writeVarUint(field.id)
    writeField(buffer, field, value)
  }
  // The reader takes field number 0 as the end of the message, so even an empty message is one
  // byte long.
  buffer.writeVarUint(0)
}

function writeStruct(buffer: ByteBuffer, type: KiwiType, record: object): void {
  for (const field of type.fieldsByName.values()) {
    // A struct carries no field numbers, so its fields must all be written, in the type's order. A
    // missing one reads as undefined and throws: a size of { x: 1 } fails at y.
    writeField(buffer, field, Reflect.get(record, field.name))
  }
}

function writeField(buffer: ByteBuffer, field: KiwiField, value: unknown): void {
  if (!field.isArray) {
    writeValue(buffer, field, value)
  } else if (field.type === 'byte' && value instanceof Uint8Array) {
    buffer.writeByteArray(value)
  } else if (Array.isArray(value)) {
    // A byte list given as a plain array is written here with the same result as a `Uint8Array`:
    // [1, 2] becomes the count 2, then 1 and 2.
    buffer.writeVarUint(value.length)
    for (const element of value) writeValue(buffer, field, element)
  } else {
    throw invalidValue(field, value)
  }
}

function writeValue(buffer: ByteBuffer, field: KiwiField, value: unknown): void {
  const { type } = field
  if (typeof type === 'string') {
    if (!writeNative(buffer, type, value)) throw invalidValue(field, value)
  } else if (type.kind === 'ENUM') {
    const member = typeof value === 'string' && type.fieldsByName.get(value)
    if (!member) throw invalidValue(field, value)
    buffer.writeVarUint(member.id)
  } else if (typeof value !== 'object' || value === null) {
    throw invalidValue(field, value)
  } else if (type.kind === 'STRUCT') {
    writeStruct(buffer, type, value)
  } else {
    writeMessage(buffer, type, value)
  }
}

/** Returns false when the value does not match the type. */
function writeNative(buffer: ByteBuffer, type: NativeType, value: unknown): boolean {
  // Each branch tests both the wire type and the JavaScript type, so a 64-bit field takes 5n but
  // not 5. When none matches, nothing has been written.
  if (type === 'bool' && typeof value === 'boolean') buffer.writeByte(Number(value))
  else if (type === 'byte' && typeof value === 'number') buffer.writeByte(value)
  else if (type === 'int' && typeof value === 'number') buffer.writeVarInt(value)
  else if (type === 'uint' && typeof value === 'number') buffer.writeVarUint(value)
  else if (type === 'float' && typeof value === 'number') buffer.writeVarFloat(value)
  else if (type === 'string' && typeof value === 'string') buffer.writeString(value)
  else if (type === 'int64' && typeof value === 'bigint') buffer.writeVarInt64(value)
  else if (type === 'uint64' && typeof value === 'bigint') buffer.writeVarUint64(value)
  else return false
  return true
}

function invalidValue({ name, type }: KiwiField, value: unknown): Error {
  const expected = typeof type === 'string' ? type : type.name
  return new Error(`The field ${name} expects ${expected}, got ${String(value)}`)
}
