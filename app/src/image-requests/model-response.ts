/*
 * Pulls images and model ids out of JSON bodies whose layout varies between model services. The
 * schemas replace badly typed text with "" instead of failing, so one malformed entry does not
 * discard the others.
 */
import * as v from 'valibot'
import { optionalField } from '../schemas/tolerant-fields'

/** An image in a model's response: base64 data or a URL to fetch. */
export interface ImageArtifact {
  kind: 'base64' | 'url'
  value: string
  mimeType: string
}

const DATA_URL_PREFIX = /^data:([^;,]*)[^,]*,/i

const trimmed = v.fallback(v.pipe(v.string(), v.trim()), '')
const list = optionalField(v.array(v.unknown()))
const ListsSchema = v.fallback(v.object({ data: list, images: list, models: list }), {})
const ImageSchema = v.object({
  b64_json: trimmed,
  base64: trimmed,
  url: trimmed,
  mime_type: trimmed,
})
const ModelSchema = v.object({ id: trimmed })

export function extractImageArtifacts(body: unknown): ImageArtifact[] {
  const { data, images } = v.parse(ListsSchema, body)
  // A body without either list is read as a single image itself. An empty data list still wins
  // over images, because ?? skips only null and undefined.
  return (data ?? images ?? [body]).flatMap(readArtifact)
}

export function extractModelIds(body: unknown): string[] {
  const { data, models } = v.parse(ListsSchema, body)
  const candidates: unknown[] = Array.isArray(body) ? body : (data ?? models ?? [])
  const ids = candidates.map((candidate) => {
    const model = v.safeParse(ModelSchema, candidate)
    // Entries may be plain strings instead of objects with an id.
    return model.success ? model.output.id : v.parse(trimmed, candidate)
  })
  return [...new Set(ids.filter(Boolean))]
}

function readArtifact(candidate: unknown): ImageArtifact[] {
  const parsed = v.safeParse(ImageSchema, candidate)
  if (!parsed.success) return []
  const { b64_json, base64, url, mime_type: mimeType } = parsed.output
  const data = b64_json || base64
  if (!data) return url ? [{ kind: 'url', value: url, mimeType }] : []
  // Some models put a whole data URL into the base64 field.
  const [prefix = '', prefixType] = DATA_URL_PREFIX.exec(data) ?? []
  // For "data:image/webp;base64,AAAA" the prefix is 23 characters, the value "AAAA" and the type
  // image/webp, unless mime_type names another.
  return [
    {
      kind: 'base64',
      value: data.slice(prefix.length),
      mimeType: mimeType || prefixType || 'image/png',
    },
  ]
}
