import type { AssetUploadRequest } from '../../../contract/assets'
import { safeFileName } from '../files/safe-file-name'
import type { RemoteSession } from '../session/remote-session'
import { buildApiUrl } from './api-url'
import { parseResponseBody, readEnvelope } from './response-body'

const MAX_ASSET_UPLOAD_BYTES = 20 * 1024 * 1024

/** Uploads a file, into the project if one is given. Returns the created asset. */
export async function proxyAssetUpload(
  session: Pick<RemoteSession, 'fetch'>,
  apiBaseUrl: string,
  request: AssetUploadRequest,
): Promise<unknown> {
  const file = new Blob([readContent(request.base64)], {
    type: request.mimeType || 'application/octet-stream',
  })
  const form = new FormData()
  form.set('file', file, safeFileName(request.fileName, 'asset'))
  form.set('asset_type', request.assetType.replace(/[^A-Za-z0-9_-]/g, '') || 'reference_file')

  const url = buildApiUrl(apiBaseUrl, uploadPath(request.projectId))
  const response = await session.fetch(url, { method: 'POST', body: form })
  const body = parseResponseBody(await response.text())
  const { data, isError, message } = readEnvelope(body)
  if (!response.ok) throw new Error(message || `上传失败（${response.status}）。`)
  if (isError) throw new Error(message || '上传失败。')
  return data || body
}

function readContent(base64: string): Uint8Array<ArrayBuffer> {
  if (!base64) throw new Error('缺少上传文件内容。')
  const content = new Uint8Array(Buffer.from(base64, 'base64'))
  if (content.byteLength === 0) throw new Error('上传文件为空。')
  if (content.byteLength > MAX_ASSET_UPLOAD_BYTES) throw new Error('单个素材不能超过 20MB。')
  return content
}

function uploadPath(projectId = ''): string {
  if (!projectId.trim()) return '/api/assets'
  if (!/^[A-Za-z0-9_-]+$/.test(projectId)) throw new Error('Invalid project id for upload.')
  return `/api/projects/${projectId}/assets`
}
