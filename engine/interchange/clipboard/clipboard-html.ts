import { deflateSync, inflateSync } from 'fflate'
import * as v from 'valibot'
import type { SceneGraph } from '../../document/graph/scene-graph'
import { descendantsOf } from '../../document/graph/traversal'
import { base64ToBytes, bytesToBase64 } from '../../document/records/base64'
import { allFills, type SceneNode } from '../../document/records/scene-node'
import { type ClipboardNode, readClipboardNodes, toNodeRecord } from './clipboard-node'
import { parseLossless, stringifyLossless } from './lossless-json'

const FORMAT = 'tessaline/v1'
const START_MARKER = '<!--(tessaline)'
const END_MARKER = '(/tessaline)-->'

const PayloadSchema = v.object({
  format: v.literal(FORMAT),
  nodes: v.array(v.unknown()),
  images: v.fallback(v.record(v.string(), v.unknown()), {}),
  documentId: v.fallback(v.optional(v.string()), undefined),
})

export interface ClipboardPayload {
  nodes: ClipboardNode[]
  /** Encoded image files by hash. */
  images: Map<string, Uint8Array>
  /** The document that the nodes were copied from. */
  documentId: string | undefined
}

/** The nodes with their subtrees and images, as one HTML comment. */
export function encodeClipboardHtml(
  nodes: readonly SceneNode[],
  graph: SceneGraph,
  includeTextPictures = false,
): string {
  const json = stringifyLossless({
    format: FORMAT,
    nodes: nodes.map((node) => toNodeRecord(node, graph, includeTextPictures)),
    images: encodeImages(nodes, graph),
    documentId: graph.documentId,
  })
  return START_MARKER + bytesToBase64(deflateSync(new TextEncoder().encode(json))) + END_MARKER
}

/** Null when the HTML holds no data in the engine's format, or when that data is damaged. */
export function decodeClipboardHtml(html: string): ClipboardPayload | null {
  const start = html.indexOf(START_MARKER)
  const end = html.indexOf(END_MARKER, start)
  if (start < 0 || end < 0) return null
  try {
    const bytes = base64ToBytes(html.slice(start + START_MARKER.length, end))
    const { success, output } = v.safeParse(PayloadSchema, parsePayload(bytes))
    if (!success) return null
    return {
      nodes: readClipboardNodes(output.nodes),
      images: decodeImages(output.images),
      documentId: output.documentId,
    }
  } catch (error) {
    console.warn('Failed to parse Tessaline clipboard data:', error)
    return null
  }
}

function parsePayload(bytes: Uint8Array): unknown {
  const parse = (json: Uint8Array) => parseLossless(new TextDecoder().decode(json))
  try {
    return parse(inflateSync(bytes))
  } catch {
    // The data is not compressed. This includes plain JSON that inflated to garbage, which can
    // happen because raw DEFLATE has no checksum.
    return parse(bytes)
  }
}

function encodeImages(nodes: readonly SceneNode[], graph: SceneGraph): Record<string, string> {
  const hashes = nodes
    .flatMap((node) => [node, ...descendantsOf(graph, node.id)])
    .flatMap((node) => allFills(node).flatMap(({ imageHash }) => imageHash ?? []))
  return Object.fromEntries(
    [...new Set(hashes)].flatMap((hash) => {
      const bytes = graph.images.get(hash)
      return bytes ? [[hash, bytesToBase64(bytes)]] : []
    }),
  )
}

function decodeImages(entries: Record<string, unknown>): Map<string, Uint8Array> {
  const images = new Map<string, Uint8Array>()
  for (const [hash, value] of Object.entries(entries)) {
    if (typeof value === 'string') images.set(hash, base64ToBytes(value))
  }
  return images
}
