/*
 * Binds the encoder and decoder to the resolved types of one schema. The codec for the built-in
 * schema is shared, and `initFigCodec` must run before `getFigCodec` can return it. A container's
 * message gets a new codec made from the schema stored beside it.
 */
import { inflateSync } from 'fflate'
import { decodeBinarySchema, type Schema } from 'kiwi-schema'
import { decodeKiwi } from './decode'
import { encodeKiwi } from './encode'
import { FigSchema } from './fig-schema'
import type { Blobs, FigMessage } from './node-change'
import { ignoreMismatchedFields, resolveMessageType } from './type-table'

export interface FigCodec {
  encodeMessage(message: FigMessage): Uint8Array
  decodeMessage(bytes: Uint8Array): FigMessage
}

export function createFigCodec(schema: Schema): FigCodec {
  const root = resolveMessageType(schema)
  // For a foreign schema, this marks the fields that do not match the engine's, which the decoder
  // then reads past without storing.
  if (schema !== FigSchema) ignoreMismatchedFields(root, resolveMessageType(FigSchema))
  return {
    encodeMessage: (message) => encodeKiwi(root, message),
    decodeMessage: (bytes) => decodeKiwi(root, bytes),
  }
}

/** Decodes a container's message with the container's own schema. */
export function decodeWithOwnSchema(schemaDeflated: Uint8Array, message: Uint8Array): FigMessage {
  return createFigCodec(decodeBinarySchema(inflateSync(schemaDeflated))).decodeMessage(message)
}

let builtInCodec: FigCodec | undefined

export async function initFigCodec(): Promise<void> {
  // Nothing is awaited before this, so the codec is set as soon as the function is called. Later
  // calls keep the first one.
  builtInCodec ??= createFigCodec(FigSchema)
}

export function getFigCodec(): FigCodec {
  if (!builtInCodec) throw new Error('Codec not initialized')
  return builtInCodec
}

export function blobsOf({ blobs = [] }: FigMessage): Blobs {
  // A blob without bytes becomes an empty array. Skipping it would shift the index of each blob
  // after it.
  return blobs.map(({ bytes }) => bytes ?? new Uint8Array())
}
