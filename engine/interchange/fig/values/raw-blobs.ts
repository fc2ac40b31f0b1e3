import { isRecord } from '../../../document/records/plain-data'
import type { Blobs } from '../../kiwi/node-change'

/** The only key of the record that stands for a blob index inside a kept raw value. */
export const BLOB_MARKER = '__tessalineFigmaBlob'

const BLOB_INDEX_FIELDS = new Set(['commandsBlob', 'vectorNetworkBlob'])

/** A deep copy in which blob indices are markers, so that it outlives the message's blob list. */
export function inlineRawBlobs(value: unknown, blobs: Blobs): unknown {
  if (Array.isArray(value)) return value.map((element) => inlineRawBlobs(element, blobs))
  if (!isRecord(value)) return value
  const copy: Record<string, unknown> = {}
  for (const [name, member] of Object.entries(value)) {
    const blob = typeof member === 'number' && BLOB_INDEX_FIELDS.has(name) && blobs[member]
    copy[name] = blob ? { [BLOB_MARKER]: blob } : inlineRawBlobs(member, blobs)
  }
  return copy
}
