import { downloadUrl } from '../api/client/download-url'
import { parseResponse } from '../api/client/parse-response'
import type { ProjectAsset } from '../api/records/project-asset'
import { AssetResponseSchema } from '../api/records/project-asset'
import { webApiRequest } from '../api/web/web-api-request'
import { getLayerHost } from './layer-host'

/** Uploads an image that the user adds to a document. */
export async function uploadLayerOverlayImage(file: File): Promise<{ asset: ProjectAsset }> {
  const host = getLayerHost()
  if (host) return host.uploadImage(file)
  const form = new FormData()
  form.append('file', file)
  form.append('asset_type', 'layer_overlay_image')
  return parseResponse(
    AssetResponseSchema,
    await webApiRequest('/api/assets', { method: 'POST', body: form }),
  )
}

/** Fetches an image's bytes; drawing a cross-origin `<img>` would taint the canvas. */
export async function readLayerAsset(url: string): Promise<Uint8Array<ArrayBuffer>> {
  const host = getLayerHost()
  if (host) return host.readAsset(url)
  const response = await fetch(url, { credentials: 'include', cache: 'no-store' })
  if (!response.ok) throw new Error(`图片图层加载失败（${response.status}）。`)
  return new Uint8Array(await response.arrayBuffer())
}

/** Saves an export through the save dialog. Resolves false if the user cancels. */
export async function downloadLayerAsset(url: string, fileName: string): Promise<boolean> {
  const host = getLayerHost()
  if (host) return host.download(url, fileName)
  downloadUrl(url, fileName)
  return true
}

/** Returns a URL that the page can load. */
export function resolveLayerAssetUrl(url: string): string {
  return getLayerHost()?.resolveAssetUrl(url) ?? url
}
