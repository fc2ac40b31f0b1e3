import { base64ToBytes, bytesToBase64 } from '../../document/records/base64'
import { isRecord } from '../../document/records/plain-data'

// Plain JSON writes bytes as a record of numbers, NaN and Infinity as null, and throws on a bigint.
// These travel as marker records instead: { "$tessaline": kind, "value": text }.

const MARKER = '$tessaline'

export function stringifyLossless(data: unknown): string {
  return JSON.stringify(data, replacer)
}

export function parseLossless(json: string): unknown {
  return JSON.parse(json, reviver)
}

function replacer(this: Record<string, unknown>, key: string, value: unknown): unknown {
  // `value` is already the result of `toJSON`, which turns a Node Buffer into a plain object.
  const original = this[key]
  if (original instanceof Uint8Array) return { [MARKER]: 'bytes', value: bytesToBase64(original) }
  if (typeof value === 'bigint' || (typeof value === 'number' && !Number.isFinite(value))) {
    return { [MARKER]: typeof value, value: String(value) }
  }
  return value
}

function reviver(_key: string, value: unknown): unknown {
  if (!isRecord(value) || typeof value.value !== 'string') return value
  switch (value[MARKER]) {
    case 'bytes':
      return base64ToBytes(value.value)
    case 'bigint':
      return BigInt(value.value)
    case 'number':
      return Number(value.value)
    default:
      return value
  }
}
