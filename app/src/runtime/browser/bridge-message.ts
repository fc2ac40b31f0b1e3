// Bridge messages are JSON text. A message that contains bytes is a binary frame instead: the
// JSON's length, the JSON, then each byte array in order.

interface Attachment {
  path: string[]
  bytes: Uint8Array
}

interface Envelope {
  message: unknown
  attachments: { path: string[]; length: number }[]
}

const LENGTH_BYTES = 4

export function encodeMessage(message: unknown): string | Uint8Array<ArrayBuffer> {
  if (!containsBytes(message)) return JSON.stringify(message)
  const attachments: Attachment[] = []
  const bare = detachBytes(message, [], attachments)
  const envelope: Envelope = {
    message: bare,
    attachments: attachments.map(({ path, bytes }) => ({ path, length: bytes.length })),
  }
  const text = new TextEncoder().encode(JSON.stringify(envelope))
  const size = attachments.reduce((sum, { bytes }) => sum + bytes.length, 0)
  const frame = new Uint8Array(LENGTH_BYTES + text.length + size)
  new DataView(frame.buffer).setUint32(0, text.length)
  frame.set(text, LENGTH_BYTES)
  let offset = LENGTH_BYTES + text.length
  for (const { bytes } of attachments) {
    frame.set(bytes, offset)
    offset += bytes.length
  }
  return frame
}

export function decodeMessage(data: string | Uint8Array): unknown {
  if (typeof data === 'string') return JSON.parse(data)
  const textEnd = LENGTH_BYTES + new DataView(data.buffer, data.byteOffset).getUint32(0)
  const text = new TextDecoder().decode(data.subarray(LENGTH_BYTES, textEnd))
  const envelope: Envelope = JSON.parse(text)
  let offset = textEnd
  for (const { path, length } of envelope.attachments) {
    // The bytes are copied, because the receiver may use the whole underlying ArrayBuffer.
    attach(envelope, ['message', ...path], new Uint8Array(data.subarray(offset, offset + length)))
    offset += length
  }
  return envelope.message
}

function containsBytes(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false
  return value instanceof Uint8Array || Object.values(value).some(containsBytes)
}

/** Replaces each byte array in the value with null, collecting it and its path in `found`. */
function detachBytes(value: unknown, path: string[], found: Attachment[]): unknown {
  if (value instanceof Uint8Array) {
    found.push({ path, bytes: value })
    return null
  }
  if (Array.isArray(value)) {
    return value.map((item, index) => detachBytes(item, [...path, String(index)], found))
  }
  if (typeof value !== 'object' || value === null || 'toJSON' in value) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, detachBytes(item, [...path, key], found)]),
  )
}

function attach(root: object, path: string[], bytes: Uint8Array): void {
  let holder = root as Record<string, unknown>
  for (const [index, key] of path.entries()) {
    // The path is untrusted: guard against prototype pollution.
    if (!Object.hasOwn(holder, key)) throw new Error('Invalid attachment path in a bridge message')
    if (index === path.length - 1) holder[key] = bytes
    else holder = holder[key] as Record<string, unknown>
  }
}
