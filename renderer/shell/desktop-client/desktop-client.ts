/*
 * Decides, call by call, who carries out what a page asks for: the host's bridge where it offers
 * the method, otherwise a substitute for a plain browser. The substitute is a request to the
 * development server, a helper that opens or downloads an address, a fixed answer, or an error
 * where nothing can stand in. Methods look the bridge up when they are called, so no state is kept
 * here. Service calls take a path of their own: send, unwrap the envelope, then check the status.
 */
import type { DesktopApiRequest } from '../../../contract/api'
import type { AssetUploadRequest, ImageDataUrlPayload } from '../../../contract/assets'
import type { DesktopEnvironment } from '../../../contract/environment'
import type {
  ImageModelIdList,
  ImageModelProfile,
  ImageModelProfileInput,
  ImageModelProfileList,
  ImageModelProfileTestResult,
} from '../../../contract/image-models'
import type { LayerFontRequest } from '../../../contract/layer-fonts'
import type { DesktopUpdateState, UpdateRecoveryState } from '../../../contract/updates'
import { DesktopApiError } from './desktop-api-error'
import { getDesktopBridge } from './desktop-bridge'
import { devBridgeRequest } from './dev-bridge-request'
import { localImageClient } from './local-image-client'
import { sendApiRequest } from './send-api-request'
import { unwrapApiEnvelope } from './unwrap-api-envelope'
import {
  downloadLayerExport,
  openLoginInBrowser,
  openPathInBrowser,
  readDevelopmentEnvironment,
  UPDATES_DISABLED,
} from './without-host'

/** The pages' single door to the host and, through it, to the service. */
export const desktopClient = {
  async getEnvironment(): Promise<DesktopEnvironment> {
    // The ?? tests what the call returns, not what its promise later yields. A promise is never
    // nullish, so a host call that rejects passes its error on instead of falling back; the same
    // holds for the methods below that use this pattern.
    return getDesktopBridge()?.getEnvironment() ?? readDevelopmentEnvironment()
  },

  /** The data of the service's answer; a refusal is thrown as `DesktopApiError`. */
  async apiRequest<Data = unknown>(request: DesktopApiRequest): Promise<Data> {
    const response = await sendApiRequest(request)
    // Unwrapping comes before the status check so that the service's own error wins: a 409 with a
    // CONFLICT error throws CONFLICT, while a 500 with a null body gets past this line and becomes
    // HTTP_ERROR.
    const data = unwrapApiEnvelope(response)
    if (!response.ok) {
      throw new DesktopApiError('HTTP_ERROR', `请求失败（${response.status}）。`, response.status)
    }
    return data as Data
  },

  auth: {
    async openRemoteLogin(redirectPath?: string): Promise<{ ok: true }> {
      return (
        getDesktopBridge()?.auth?.openRemoteLogin?.(redirectPath ?? '/index') ??
        openLoginInBrowser(await readDevelopmentEnvironment(), redirectPath)
      )
    },
    async openWebPath(path: string): Promise<{ ok: boolean }> {
      return (
        getDesktopBridge()?.auth?.openWebPath?.(path) ??
        openPathInBrowser(await readDevelopmentEnvironment(), path)
      )
    },
    async logoutDesktop(): Promise<{ ok: true }> {
      return getDesktopBridge()?.auth?.logoutDesktop?.() ?? devBridgeRequest('/auth/logout')
    },
  },

  window: {
    async setTrafficLightVisible(visible: boolean): Promise<{ ok: true }> {
      // Without a host there are no window controls to change, so the call reports success and
      // callers need no special case.
      return getDesktopBridge()?.window?.setTrafficLightVisible?.(visible) ?? { ok: true }
    },
    async setPreviewOverlayActive(active: boolean): Promise<{ ok: true }> {
      return getDesktopBridge()?.window?.setPreviewOverlayActive?.(active) ?? { ok: true }
    },
  },

  updates: {
    async getState(): Promise<DesktopUpdateState> {
      return getDesktopBridge()?.updates?.getState?.() ?? UPDATES_DISABLED
    },
    async check(): Promise<DesktopUpdateState | undefined> {
      // Without a host check this gives the current state, which is UPDATES_DISABLED in a plain
      // browser.
      return getDesktopBridge()?.updates?.check?.() ?? desktopClient.updates.getState()
    },
    async start(resumePath: string): Promise<DesktopUpdateState | undefined> {
      // An update has no substitute, so this throws where the neighbouring methods give a quiet
      // answer.
      const start = getDesktopBridge()?.updates?.start
      if (!start) throw new DesktopApiError('UPDATE_DISABLED', '开发模式不支持自动更新。', 400)
      return start({ resumePath })
    },
    async quit(): Promise<{ ok: boolean }> {
      return getDesktopBridge()?.updates?.quit?.() ?? { ok: false }
    },
    async consumeRecovery(): Promise<UpdateRecoveryState | null> {
      // Null means that there is nothing to restore, which is also the answer without a host.
      return getDesktopBridge()?.updates?.consumeRecovery?.() ?? null
    },
    subscribePrepareInstall(prepare: () => UpdateRecoveryState | null): () => void {
      // Returned directly and not as a promise, so the caller can unsubscribe at once; without a
      // host it gets a function that does nothing.
      return getDesktopBridge()?.updates?.onPrepareInstall?.(prepare) ?? (() => {})
    },
    subscribe(listener: (state: DesktopUpdateState) => void): () => void {
      return getDesktopBridge()?.updates?.onStateChange?.(listener) ?? (() => {})
    },
  },

  assets: {
    async upload<Reply = unknown>(request: AssetUploadRequest): Promise<Reply> {
      const reply =
        getDesktopBridge()?.assets?.upload?.(request) ?? devBridgeRequest('/assets/upload', request)
      return (await reply) as Reply
    },
    async saveLayerExportAs(assetId: string, fileName: string): Promise<boolean> {
      return (
        getDesktopBridge()?.assets?.saveLayerExportAs?.(assetId, fileName) ??
        downloadLayerExport(await readDevelopmentEnvironment(), assetId, fileName)
      )
    },
  },

  media: {
    async imageToDataUrl(url: string, signal?: AbortSignal): Promise<ImageDataUrlPayload> {
      const imageToDataUrl = getDesktopBridge()?.media?.imageToDataUrl
      // The host method takes no signal, so aborting has an effect only on the development request
      // below.
      if (imageToDataUrl) return imageToDataUrl(url)
      const isDevelopmentFile = url.startsWith('/__desktop-dev/local-image/')
      const address = isDevelopmentFile ? new URL(url, window.location.origin).href : url
      return devBridgeRequest('/media/image-data-url', { url: address }, signal)
    },
  },

  fonts: {
    async readLayerFont(request: LayerFontRequest): Promise<Uint8Array> {
      const readLayerFont = getDesktopBridge()?.fonts?.readLayerFont
      if (readLayerFont) return readLayerFont(request)
      throw new DesktopApiError('LAYER_FONT_UNAVAILABLE', '桌面字体读取通道不可用。', 503)
    },
  },

  models: {
    async list(): Promise<ImageModelProfileList> {
      return (
        getDesktopBridge()?.models?.listImageModelProfiles?.() ?? devBridgeRequest('/models/list')
      )
    },
    async save(input: ImageModelProfileInput): Promise<ImageModelProfile> {
      return (
        getDesktopBridge()?.models?.saveImageModelProfile?.(input) ??
        devBridgeRequest('/models/save', input)
      )
    },
    async delete(profileId: string): Promise<ImageModelProfileList> {
      // The host takes the bare id, whereas the development route expects a JSON object around it.
      return (
        getDesktopBridge()?.models?.deleteImageModelProfile?.(profileId) ??
        devBridgeRequest('/models/delete', { profileId })
      )
    },
    async setDefault(profileId: string): Promise<ImageModelProfileList> {
      return (
        getDesktopBridge()?.models?.setDefaultImageModelProfile?.(profileId) ??
        devBridgeRequest('/models/default', { profileId })
      )
    },
    async test(input: ImageModelProfileInput): Promise<ImageModelProfileTestResult> {
      return (
        getDesktopBridge()?.models?.testImageModelProfile?.(input) ??
        devBridgeRequest('/models/test', input)
      )
    },
    async fetchIds(input: ImageModelProfileInput): Promise<ImageModelIdList> {
      return (
        getDesktopBridge()?.models?.listImageModelIds?.(input) ??
        devBridgeRequest('/models/ids', input)
      )
    },
  },

  images: localImageClient,
}
