/*
 * Builds the desktop implementation of the layer editor's host. Requests, uploads and downloads go
 * through `desktopClient`, while image reads first turn an API path into a loadable URL and come
 * back as a data URL that is decoded to bytes. An expired session is reported from `request`
 * alone.
 */
import type { DesktopEnvironment } from '../../contract/environment'
import { getDesktopBridge } from '../api/client/desktop-bridge'
import { desktopClient } from '../api/client/desktop-client'
import { isSessionExpired } from '../api/queries/current-user'
import type { LayerHost } from './layer-host'
import { createLocalSourcePreparer } from './prepare-local-source'
import { readLayerImage } from './read-layer-image'
import { uploadLayerImage } from './upload-layer-image'

/**
 * Captures the asset id: `/api/v2/layer-assets/a_1/content?x=2` yields `a_1`, while a further path
 * segment after `content` prevents a match.
 */
const DOWNLOAD_PATH = /\/api\/v2\/layer-assets\/([A-Za-z0-9_-]+)\/content(?:\?|$)/

export function createDesktopLayerHost(
  { apiBaseUrl }: DesktopEnvironment,
  onSessionExpired: () => void,
): LayerHost {
  const bridge = getDesktopBridge()

  function resolveAssetUrl(url: string): string {
    if (!url.startsWith('/api/')) return url
    return bridge
      ? `orvanta://api${url.slice('/api'.length)}`
      : apiBaseUrl.replace(/\/+$/, '') + url
  }

  return {
    prepareLocalSource: createLocalSourcePreparer(),
    async request(path, request) {
      try {
        return await desktopClient.apiRequest({ path, ...request })
      } catch (error) {
        // The callback is only a side effect; the error is still rethrown, so the caller must
        // handle the failure too.
        if (isSessionExpired(error)) onSessionExpired()
        throw error
      }
    },
    uploadImage: (file) => uploadLayerImage(file, { assetType: 'layer_overlay_image' }),
    async readAsset(url) {
      const { dataUrl } = await readLayerImage(resolveAssetUrl(url))
      return new Uint8Array(await dataUrlToArrayBuffer(dataUrl))
    },
    readFont: bridge?.fonts?.readLayerFont && desktopClient.fonts.readLayerFont,
    resolveAssetUrl,
    async download(url, fileName) {
      const assetId = DOWNLOAD_PATH.exec(url)?.[1]
      if (!assetId) throw new Error('图层导出下载地址无效。 ')
      return desktopClient.assets.saveLayerExportAs(assetId, fileName)
    },
  }
}

async function dataUrlToArrayBuffer(dataUrl: string): Promise<ArrayBuffer> {
  if (!dataUrl.startsWith('data:')) throw new Error('桌面端返回了无效图片数据。 ')
  // `fetch` decodes a data URL whether it is base64 or percent-encoded; the check above keeps any
  // other kind of URL from being requested here.
  const response = await fetch(dataUrl)
  return response.arrayBuffer()
}
