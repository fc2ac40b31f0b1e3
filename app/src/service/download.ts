import { contentDispositionFileName } from '../files/content-disposition'
import { imageExtensionFromMime } from '../files/image-extension'
import { safeFileName } from '../files/safe-file-name'
import { type FileSources, fetchProtectedApiAsset } from './protected-file'
import { parseReply, readEnvelope } from './read-reply'

/** A file of the service whose bytes are still to come. */
export interface Download {
  readonly answer: Response
  readonly name: string
}

export async function downloadVariant(sources: FileSources, variantId: string): Promise<Download> {
  const id = checkId(variantId, '候选图 ID 无效。')
  const answer = await request(sources, `/variants/${id}/download`, '候选图下载失败')
  return nameDownload(answer, `orvanta_${id}${extensionOf(answer)}`)
}

export async function downloadLayerExport(
  sources: FileSources,
  assetId: string,
  wishedName: string,
): Promise<Download> {
  const id = checkId(assetId, '图层导出资产 ID 无效。')
  const path = `/v2/layer-assets/${id}/content?download=1`
  const answer = await request(sources, path, '图层导出下载失败')
  const name = wishedName || `orvanta-layer-${id}${extensionOf(answer)}`
  return nameDownload(answer, safeFileName(name))
}

export function isFileId(id: unknown): id is string {
  return typeof id === 'string' && /^[A-Za-z0-9_-]+$/.test(id)
}

function checkId(id: string, message: string): string {
  const trimmed = String(id ?? '').trim()
  if (!isFileId(trimmed)) throw new Error(message)
  return trimmed
}

async function request(sources: FileSources, path: string, failure: string): Promise<Response> {
  const url = new URL(`orvanta://api${path}`)
  const answer = await fetchProtectedApiAsset(sources, url, 'image/*,application/octet-stream')
  if (!answer) throw new Error(`No protected file has the path ${path}`)
  if (answer.ok) return answer
  const { message } = readEnvelope(parseReply(await answer.text()))
  throw new Error(message || `${failure}（${answer.status}）。`)
}

function nameDownload(answer: Response, fallback: string): Download {
  const header = answer.headers.get('content-disposition')
  return { answer, name: contentDispositionFileName(header, fallback) }
}

function extensionOf(answer: Response): string {
  return imageExtensionFromMime(answer.headers.get('content-type') ?? '')
}
