/*
 * Implements the whole `Transport` interface without a desktop host. Most calls become POSTs to
 * the development server through `devBridgeRequest`; members with no browser counterpart return
 * fixed results, do nothing or reject with a `DesktopApiError`. Login, web pages and remote
 * downloads first read the environment to learn the base URLs, then open a window or start a
 * browser download. Job changes are polled, because nothing here pushes them. `hostTransport` also
 * spreads these groups as fallbacks for an older host, so a change here can affect the desktop
 * client too.
 */
import type { ImageDataUrlPayload } from '../../../contract/assets'
import type { OrvantaDesktop } from '../../../contract/bridge'
import type { DesktopEnvironment } from '../../../contract/environment'
import type { LocalGeneration, LocalImageJob } from '../../../contract/local-images'
import type { DesktopUpdateState } from '../../../contract/updates'
import { DesktopApiError } from './desktop-api-error'
import { DEV_BRIDGE_ERROR, devBridgeRequest } from './dev-bridge-request'
import { downloadUrl } from './download-url'
import { isServiceId } from './is-service-id'
import { uniqueFileHandle } from './unique-file-handle'

/** Everything `desktopClient` calls: the host's bridge, or its stand-in for a plain browser. */
export type Transport = Omit<OrvantaDesktop, 'media' | 'updates'> & {
  updates: Omit<OrvantaDesktop['updates'], 'quit'> & { quit(): Promise<{ ok: boolean }> }
  media: { imageToDataUrl(url: string, signal?: AbortSignal): Promise<ImageDataUrlPayload> }
}

const JOB_POLL_MS = 1000

export const DISABLED_UPDATE_STATE: DesktopUpdateState = {
  status: 'disabled',
  currentVersion: 'dev',
  required: false,
  targetVersion: null,
  releaseNotes: '',
  fileSize: 0,
  downloadPercent: null,
  errorMessage: '',
}

/** Stands in for the host when the pages run in a plain browser against the development server. */
export const browserTransport: Transport = {
  getEnvironment: readDevelopmentEnvironment,
  api: { request: (request) => devBridgeRequest('/api/request', request) },
  auth: {
    openRemoteLogin: openLoginInBrowser,
    openWebPath: openPathInBrowser,
    logoutDesktop: () => devBridgeRequest('/auth/logout'),
  },
  window: {
    setTrafficLightVisible: async () => ({ ok: true }),
    setPreviewOverlayActive: async () => ({ ok: true }),
    reportCloseCanceled() {},
  },
  updates: {
    getState: async () => DISABLED_UPDATE_STATE,
    check: async () => DISABLED_UPDATE_STATE,
    // Being async, this rejects instead of throwing synchronously, so callers handle it like any
    // other failed call.
    async start() {
      throw new DesktopApiError('UPDATE_DISABLED', '开发模式不支持自动更新。', 400)
    },
    quit: async () => ({ ok: false }),
    consumeRecovery: async () => null,
    // Subscriptions still return an unsubscribe function, so callers can clean up without checking
    // which transport they have.
    onPrepareInstall: () => () => {},
    onStateChange: () => () => {},
  },
  assets: {
    upload: (request) => devBridgeRequest('/assets/upload', request),
    saveLayerExportAs: downloadLayerExport,
    // The listener is never called. `saveBlob` therefore asks the bridge itself for this member
    // and does not wait when it is absent.
    onDownloadFinished: () => () => {},
  },
  media: {
    imageToDataUrl(url: string, signal?: AbortSignal) {
      const isDevelopmentFile = url.startsWith('/__desktop-dev/local-image/')
      // A development image URL is only a path, so it is completed with the page's origin before
      // being sent; other URLs pass through unchanged.
      const absoluteUrl = isDevelopmentFile ? new URL(url, window.location.origin).href : url
      return devBridgeRequest('/media/image-data-url', { url: absoluteUrl }, signal)
    },
  },
  fonts: {
    async readLayerFont() {
      throw new DesktopApiError('LAYER_FONT_UNAVAILABLE', '桌面字体读取通道不可用。', 503)
    },
  },
  models: {
    listImageModelProfiles: () => devBridgeRequest('/models/list'),
    saveImageModelProfile: (input) => devBridgeRequest('/models/save', input),
    deleteImageModelProfile: (profileId) => devBridgeRequest('/models/delete', { profileId }),
    setDefaultImageModelProfile: (profileId) => devBridgeRequest('/models/default', { profileId }),
    testImageModelProfile: (input) => devBridgeRequest('/models/test', input),
    listImageModelIds: (input) => devBridgeRequest('/models/ids', input),
  },
  images: {
    // The verb becomes the last part of the route: 'list' is posted to
    // /__desktop-dev/image-jobs/list.
    jobAction: (verb, input) => devBridgeRequest(`/image-jobs/${verb}`, input),
    onJobChanged: pollJobs,
    generateLocal: (request) => devBridgeRequest('/images/generate', request),
    reviseLocal: (request) => devBridgeRequest('/images/revise', request),
    listLocal: (projectId) => devBridgeRequest('/images/list', { projectId }),
    revealLocalImage: (generationId) => devBridgeRequest('/images/reveal', { generationId }),
    saveLocalImageAs: devSaveLocalImageAs,
    saveAllImages: (items) => devBridgeRequest('/images/save-all', { items }),
    saveRemoteImageAs: devSaveRemoteImageAs,
  },
}

/**
 * Calls the listener for every listed job on each poll, whether or not the job changed, so
 * listeners must tolerate repeats. The first poll happens after one interval, not at once.
 */
function pollJobs(listener: (job: LocalImageJob) => void): () => void {
  let stopped = false
  const timer = setInterval(() => {
    browserTransport.images.jobAction('list', {}).then(
      ({ jobs }) => stopped || jobs.forEach(listener),
      () => {}, // The next poll tries again.
    )
  }, JOB_POLL_MS)
  // Clearing the interval prevents further polls, while `stopped` silences one whose response is
  // still on its way. Without the flag a listener could be called after it unsubscribed.
  return () => {
    stopped = true
    clearInterval(timer)
  }
}

/**
 * Uses a plain GET instead of `devBridgeRequest`, so it has to turn an error status into a
 * `DesktopApiError` itself.
 */
async function readDevelopmentEnvironment(): Promise<DesktopEnvironment> {
  const response = await fetch('/__desktop-dev/environment')
  if (!response.ok) {
    throw new DesktopApiError(DEV_BRIDGE_ERROR, '无法读取桌面开发环境。', response.status)
  }
  return response.json()
}

async function openLoginInBrowser(redirectPath = '/index'): Promise<{ ok: true }> {
  const loginUrl = new URL('/login', `${await readWebBaseUrl()}/`)
  // The path is resolved against this page's origin, not the web base URL, so the redirect target
  // is the page under development: '/index' becomes the page's origin followed by /index.
  loginUrl.searchParams.set('redirect', new URL(redirectPath, window.location.origin).href)
  // Cookie sync is requested before the login page opens. If that request fails, the function
  // rejects and no window appears.
  await devBridgeRequest('/auth/enable-cookie-sync')
  window.open(loginUrl, '_blank', 'noopener')
  return { ok: true }
}

async function openPathInBrowser(path: string): Promise<{ ok: true }> {
  window.open(new URL(path, `${await readWebBaseUrl()}/`), '_blank', 'noopener')
  return { ok: true }
}

/**
 * Resolves once the download has been started; true does not mean that the file has been written.
 */
async function downloadLayerExport(assetId: string, fileName: string): Promise<true> {
  const path = `/api/v2/layer-assets/${encodeURIComponent(assetId)}/content?download=1`
  downloadUrl((await readApiBaseUrl()) + path, fileName)
  return true
}

async function devSaveRemoteImageAs(variantId: string): Promise<true> {
  const id = variantId.trim()
  // The check runs on the trimmed id. It admits only letters, digits, "_" and "-", which is why
  // the id can go into both the path and the file name unencoded.
  if (!isServiceId(id)) {
    throw new DesktopApiError('INVALID_VARIANT_ID', '候选图 ID 无效。', 400)
  }
  const path = `/api/variants/${id}/download`
  downloadUrl((await readApiBaseUrl()) + path, `orvanta_${id}.png`)
  return true
}

type DirectoryPicker = (options: { mode: 'readwrite' }) => Promise<FileSystemDirectoryHandle>

/**
 * Lets the user pick a folder and writes the image there; without a directory picker, the
 * development server does the saving. Resolves false if the user cancels or the image is not
 * listed, and rejects if reading or writing fails.
 */
async function devSaveLocalImageAs(generationId: string): Promise<boolean> {
  const pickDirectory = (window as { showDirectoryPicker?: DirectoryPicker }).showDirectoryPicker
  if (!pickDirectory) return devBridgeRequest('/images/save-as', { generationId })
  const directory = await pickDirectory({ mode: 'readwrite' }).catch((error: unknown) => {
    // Closing the picker raises an AbortError, which counts as a choice and not a failure. Other
    // errors, such as a denied permission, are passed on.
    if (error instanceof DOMException && error.name === 'AbortError') return undefined
    throw error
  })
  if (!directory) return false

  const { items } = await devBridgeRequest<{ items: LocalGeneration[] }>('/images/list')
  const image = items.find((item) => item.id === generationId)
  if (!image) return false
  const response = await fetch(image.imageUrl)
  if (!response.ok) {
    const text = `无法读取本机图片 (${response.status})。`
    throw new DesktopApiError('LOCAL_IMAGE_SAVE_FAILED', text, response.status)
  }
  // The file is created only after the image was fetched successfully, so a failed fetch leaves no
  // empty file behind.
  const file = await uniqueFileHandle(directory, image.fileName)
  const writable = await file.createWritable()
  await writable.write(await response.blob())
  // The written data reaches the file only when the stream is closed, so this must be awaited
  // before reporting success.
  await writable.close()
  return true
}

/**
 * Prefers the web address and falls back to the API's. Trailing slashes are removed because
 * callers add exactly one, which keeps a path in the base URL when a relative path is resolved
 * against it.
 */
async function readWebBaseUrl(): Promise<string> {
  const { webBaseUrl, apiBaseUrl } = await readDevelopmentEnvironment()
  return (webBaseUrl || apiBaseUrl).replace(/\/+$/, '')
}

/**
 * Prefers the API address, the reverse of `readWebBaseUrl`, and ends with the page's own origin.
 * Callers append a path that starts with a slash, so the result must not end with one.
 */
async function readApiBaseUrl(): Promise<string> {
  const { webBaseUrl, apiBaseUrl } = await readDevelopmentEnvironment()
  return (apiBaseUrl || webBaseUrl || window.location.origin).replace(/\/+$/, '')
}
