import { isJsonObject, type JsonObject } from '../files/json-file-store'

/** An image in a model's response: base64 data or a URL to fetch. */
export interface ImageArtifact {
  kind: 'base64' | 'url'
  value: string
  mimeType: string
}

export function extractImageArtifacts(body: unknown): ImageArtifact[] {
  if (!isJsonObject(body)) return []
  const candidates = [body.data, body.images].find(Array.isArray) ?? [body]
  return candidates.filter(isJsonObject).flatMap(readArtifact)
}

export function extractModelIds(body: unknown): string[] {
  const lists = isJsonObject(body) ? [body.data, body.models] : [body]
  const ids = (lists.find(Array.isArray) ?? [])
    .map((candidate) => text(isJsonObject(candidate) ? candidate.id : candidate))
    .filter(Boolean)
  return [...new Set(ids)]
}

function readArtifact(item: JsonObject): ImageArtifact[] {
  const mimeType = text(item.mime_type)
  const base64 = text(item.b64_json) || text(item.base64)
  if (base64) return [{ kind: 'base64', value: base64, mimeType: mimeType || 'image/png' }]
  const url = text(item.url)
  return url ? [{ kind: 'url', value: url, mimeType }] : []
}

function text(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
