import type { IncomingHttpHeaders } from 'node:http'

/** Parses a multipart body. Returns undefined for a malformed one or another content type. */
export async function readFormData(
  headers: IncomingHttpHeaders,
  body: Buffer,
): Promise<FormData | undefined> {
  const contentType = headers['content-type'] ?? ''
  if (!/^multipart\/form-data/i.test(contentType)) return undefined
  return new Response(new Uint8Array(body), { headers: { 'Content-Type': contentType } })
    .formData()
    .catch(() => undefined)
}
