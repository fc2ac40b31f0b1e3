import { readFile } from 'node:fs/promises'
import { lookup } from 'mrmime'

export function response404(): Response {
  return new Response('Not found', {
    status: 404,
    headers: { 'Content-Type': 'text/plain; charset=utf-8' },
  })
}

export async function serveFile(filePath: string): Promise<Response> {
  let content: Buffer
  try {
    content = await readFile(filePath)
  } catch {
    // It is gone, or the path names a folder.
    return response404()
  }
  const type = lookup(filePath) ?? 'application/octet-stream'
  return new Response(new Uint8Array(content), {
    headers: { 'Content-Type': type.startsWith('text/') ? `${type}; charset=utf-8` : type },
  })
}
