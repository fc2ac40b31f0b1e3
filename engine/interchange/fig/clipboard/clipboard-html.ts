/*
 * Writes and reads the clipboard HTML that carries .fig data. Two Base64 payloads sit between text
 * markers in data attributes: JSON metadata, and a binary container holding a schema and the
 * message encoded with it. Reading finds both payloads by their markers, then decodes the message
 * with the schema that came along.
 */
import * as v from 'valibot'
import { base64ToBytes, bytesToBase64 } from '../../../document/records/base64'
import { decompressFigChunk, readFigKiwiContainer } from '../../kiwi/container'
import { blobsOf, decodeWithOwnSchema } from '../../kiwi/fig-codec'
import type { Blobs, FigMessage, NodeChange } from '../../kiwi/node-change'

/**
 * Each field falls back on its own, so one bad field doesn't cost the others. The outer fallback
 * covers JSON that isn't an object, such as `null`.
 */
const MetaSchema = v.fallback(
  v.looseObject({
    fileKey: v.fallback(v.string(), ''),
    pasteID: v.fallback(v.number(), 0),
    dataType: v.fallback(v.string(), ''),
  }),
  { fileKey: '', pasteID: 0, dataType: '' },
)

export type FigmaClipboardMeta = v.InferOutput<typeof MetaSchema>

export interface FigmaClipboardContent {
  nodes: NodeChange[]
  meta: FigmaClipboardMeta
  blobs: Blobs
}

export function formatClipboardHtml(meta: FigmaClipboardMeta, container: Uint8Array): string {
  const metadata = bytesToBase64(new TextEncoder().encode(JSON.stringify(meta)))
  return (
    "<meta charset='utf-8'>" +
    `<span data-metadata="<!--(figmeta)${metadata}(/figmeta)-->"></span>` +
    `<span data-buffer="<!--(figma)${bytesToBase64(container)}(/figma)-->"></span>`
  )
}

/** Null when the HTML holds no .fig data or the data is damaged. Rejects on broken metadata. */
export async function readFigmaClipboardHtml(html: string): Promise<FigmaClipboardContent | null> {
  const metadata = /\(figmeta\)(.*?)\(\/figmeta\)/.exec(html)?.[1]
  // The `s` flag lets the Base64 text span several lines.
  const buffer = /\(figma\)(.*?)\(\/figma\)/s.exec(html)?.[1]
  if (metadata === undefined || buffer === undefined) return null
  const meta = v.parse(MetaSchema, JSON.parse(new TextDecoder().decode(base64ToBytes(metadata))))
  const message = await decodeBuffer(buffer)
  return message && { nodes: message.nodeChanges ?? [], meta, blobs: blobsOf(message) }
}

async function decodeBuffer(base64: string): Promise<FigMessage | null> {
  try {
    // A container that can't be split leaves both names undefined, which leads to null below.
    const [schema, data] = readFigKiwiContainer(base64ToBytes(base64)) ?? []
    // Awaiting inside the `try` lets the `catch` handle a failed decompression.
    return schema && data ? decodeWithOwnSchema(schema, await decompressFigChunk(data)) : null
  } catch {
    // Damaged clipboard data is ignored like any other content that can't be pasted.
    return null
  }
}
