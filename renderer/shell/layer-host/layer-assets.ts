import type { ProjectAsset } from '../../../contract/assets'
import { followDownloadLink } from '../desktop-client/follow-download-link'
import { webApiRequest } from '../embedded-pages/web-api-request'
import { getLayerHost } from './layer-host'

/** Keeps a picture that the user adds to a document. */
export function uploadLayerOverlayImage(file: File): Promise<{ asset: ProjectAsset }> {
  const host = getLayerHost()
  if (host) return host.uploadImage(file)
  const form = new FormData()
  form.append('file', file)
  form.append('asset_type', 'layer_overlay_image')
  return webApiRequest('/api/assets', { method: 'POST', body: form })
}

/** The bytes of a picture: one that a page only shows may not be read back from a canvas. */
export async function readLayerAsset(url: string): Promise<Uint8Array<ArrayBuffer>> {
  const host = getLayerHost()
  if (host) return host.readAsset(url)
  const response = await fetch(url, { credentials: 'include', cache: 'no-store' })
  if (!response.ok) throw new Error(`图片图层加载失败（${response.status}）。`)
  return new Uint8Array(await response.arrayBuffer())
}

/** Saves an export under a name and place that the user chooses. */
export async function downloadLayerAsset(url: string, fileName: string): Promise<void> {
  const host = getLayerHost()
  if (host) await host.download(url, fileName)
  else followDownloadLink(url, fileName)
}

/** An address that the page can show. */
export function resolveLayerAssetUrl(url: string): string {
  return getLayerHost()?.resolveAssetUrl(url) ?? url
}
