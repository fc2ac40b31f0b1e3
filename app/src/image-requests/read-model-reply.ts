/*
 * Extracts images and model ids from a model service's JSON reply using plain type checks. Values
 * of the wrong type read as "", and entries without usable text are dropped.
 */
import { isJsonObject, type JsonObject } from '../files/json-file-store'

/** One image of a model's reply: its base64 text or the address to fetch it from. */
export interface ImageArtifact {
  kind: 'base64' | 'url'
  value: string
  mimeType: string
}

export function extractImageArtifacts(reply: unknown): ImageArtifact[] {
  if (!isJsonObject(reply)) return []
  // The first of the two that is an array is used, even if empty; without one, the reply itself is
  // the candidate.
  const candidates = [reply.data, reply.images].find(Array.isArray) ?? [reply]
  return candidates.filter(isJsonObject).flatMap(readArtifact)
}

export function extractModelIds(reply: unknown): string[] {
  const lists = isJsonObject(reply) ? [reply.data, reply.models] : [reply]
  const ids = (lists.find(Array.isArray) ?? [])
    .map((candidate) => text(isJsonObject(candidate) ? candidate.id : candidate))
    .filter(Boolean)
  return [...new Set(ids)]
}

function readArtifact(item: JsonObject): ImageArtifact[] {
  const mimeType = text(item.mime_type)
  const base64 = text(item.b64_json) || text(item.base64)
  // Inline data takes precedence over a URL, whose type may stay "" when the reply names none.
  if (base64) return [{ kind: 'base64', value: base64, mimeType: mimeType || 'image/png' }]
  const url = text(item.url)
  return url ? [{ kind: 'url', value: url, mimeType }] : []
}

function text(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
