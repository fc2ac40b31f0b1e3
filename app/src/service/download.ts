/*
 * Starts the download of a variant or a layer export and settles the file name to save it under.
 * The id is checked before it becomes part of a path, the path then has to pass the protected-file
 * list, and a failed status becomes an error carrying the service's message. A successful result
 * holds an unread body, so the caller has to read it or abort the signal that it passed in.
 */
import { contentDispositionFileName } from '../files/content-disposition'
import { imageExtensionFromMime } from '../files/image-extension'
import { safeFileName } from '../files/safe-file-name'
import { shortenFileName } from '../files/shorten-file-name'
import { type FileSources, fetchProtectedApiAsset } from './protected-file'
import { parseResponseBody, readEnvelope } from './response-body'

export const FILE_ID = /^[A-Za-z0-9_-]+$/
const DOWNLOAD_ACCEPT_HEADER = 'image/*,application/octet-stream'

/** A download whose body has not been read yet. */
export interface Download {
  readonly response: Response
  readonly name: string
}

export async function downloadVariant(
  sources: FileSources,
  variantId: string,
  signal?: AbortSignal,
): Promise<Download> {
  const id = checkId(variantId, '候选图 ID 无效。')
  const response = await fetchDownload(
    sources,
    `/variants/${id}/download`,
    '候选图下载失败',
    signal,
  )
  return nameDownload(response, `orvanta_${id}${extensionOf(response)}`)
}

export async function downloadLayerExport(
  sources: FileSources,
  assetId: string,
  preferredName: string,
  signal?: AbortSignal,
): Promise<Download> {
  const id = checkId(assetId, '图层导出资产 ID 无效。')
  const path = `/v2/layer-assets/${id}/content?download=1`
  const response = await fetchDownload(sources, path, '图层导出下载失败', signal)
  // Without a preferred name the id is used: `e1` sent as image/jpeg becomes
  // `orvanta-layer-e1.jpg`.
  const name = preferredName || `orvanta-layer-${id}${extensionOf(response)}`
  return nameDownload(response, safeFileName(name))
}

function checkId(id: string, message: string): string {
  const trimmed = id.trim()
  if (!FILE_ID.test(trimmed)) throw new Error(message)
  return trimmed
}

async function fetchDownload(
  sources: FileSources,
  path: string,
  failureLabel: string,
  signal: AbortSignal | undefined,
): Promise<Response> {
  const url = new URL(`orvanta://api${path}`)
  const response = await fetchProtectedApiAsset(sources, url, DOWNLOAD_ACCEPT_HEADER, signal)
  // Both paths built above match the protected-file pattern, so this is reached only if one of
  // them changes without the other.
  if (!response) throw new Error(`No protected file has the path ${path}`)
  if (response.ok) return response
  const { message } = readEnvelope(parseResponseBody(await response.text()))
  // A reply without a message, such as the text `oops` with status 500, gives `候选图下载失败（500）。`.
  throw new Error(message || `${failureLabel}（${response.status}）。`)
}

function nameDownload(response: Response, fallback: string): Download {
  const header = response.headers.get('content-disposition')
  return { response, name: shortenFileName(contentDispositionFileName(header, fallback)) }
}

function extensionOf(response: Response): string {
  return imageExtensionFromMime(response.headers.get('content-type') ?? '')
}
