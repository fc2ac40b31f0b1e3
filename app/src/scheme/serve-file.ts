/*
 * Turns a file on disk into a Response whose Content-Type follows from its extension, or into a
 * plain-text 404 when it cannot be read.
 */
import { readFile } from 'node:fs/promises'
import { lookup } from 'mrmime'

export function response404(): Response {
  return new Response('Not found', {
    status: 404,
    headers: { 'Content-Type': 'text/plain; charset=utf-8' },
  })
}

export async function serveFile(filePath: string): Promise<Response> {
  // A missing file or a folder is a 404.
  const content = await readFile(filePath).catch(() => undefined)
  // An empty file is still served, because a Buffer of zero bytes is truthy.
  if (!content) return response404()
  const type = lookup(filePath) ?? 'application/octet-stream'
  return new Response(content, {
    headers: { 'Content-Type': type.startsWith('text/') ? `${type}; charset=utf-8` : type },
  })
}
