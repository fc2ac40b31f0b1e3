/*
 * Stands in for the host with what a browser and the development server can do. Most helpers take
 * the environment as an argument: the caller reads it first, and webBase or apiBase turns it into
 * the start of an address. Saving a local image is the longest path, from picking a folder through
 * finding and fetching the image to writing it.
 */
import type { DesktopEnvironment } from '../../../contract/environment'
import type { LocalGeneration } from '../../../contract/local-images'
import type { DesktopUpdateState } from '../../../contract/updates'
import { DesktopApiError } from './desktop-api-error'
import { DEV_BRIDGE_ERROR, devBridgeRequest } from './dev-bridge-request'
import { followDownloadLink } from './follow-download-link'
import { isServiceId } from './is-service-id'
import { uniqueFileHandle } from './unique-file-handle'

// What the desktop client does when the page runs in a plain browser, where no host serves it.

export const UPDATES_DISABLED: DesktopUpdateState = {
  status: 'disabled',
  currentVersion: 'dev',
  required: false,
  targetVersion: null,
  releaseNotes: '',
  fileSize: 0,
  downloadPercent: null,
  errorMessage: '',
}

export async function readDevelopmentEnvironment(): Promise<DesktopEnvironment> {
  const response = await fetch('/__desktop-dev/environment')
  if (!response.ok) {
    throw new DesktopApiError(DEV_BRIDGE_ERROR, '无法读取桌面开发环境。', response.status)
  }
  return response.json()
}

export async function openLoginInBrowser(
  environment: DesktopEnvironment,
  redirectPath = '/index',
): Promise<{ ok: true }> {
  const loginUrl = new URL('/login', `${webBase(environment)}/`)
  // The login page lies on another base address, so the way back must be absolute: /agent becomes
  // the page's own origin followed by /agent.
  loginUrl.searchParams.set('redirect', new URL(redirectPath, window.location.origin).href)
  // Awaited before the login page opens; if this request fails, no window is opened.
  await devBridgeRequest('/auth/enable-cookie-sync')
  window.open(loginUrl, '_blank', 'noopener')
  return { ok: true }
}

export function openPathInBrowser(environment: DesktopEnvironment, path: string): { ok: true } {
  window.open(new URL(path, `${webBase(environment)}/`), '_blank', 'noopener')
  return { ok: true }
}

export function downloadLayerExport(
  environment: DesktopEnvironment,
  assetId: string,
  fileName: string,
): true {
  const path = `/api/v2/layer-assets/${encodeURIComponent(assetId)}/content?download=1`
  followDownloadLink(apiBase(environment) + path, fileName)
  return true
}

export function devSaveRemoteImageAs(environment: DesktopEnvironment, variantId: string): true {
  // The id goes into the path and the file name as it is, so it is trimmed and then checked: " v_1
  // " is saved as orvanta_v_1.png, while "a/b" is refused.
  const id = variantId.trim()
  if (!isServiceId(id)) {
    throw new DesktopApiError('INVALID_VARIANT_ID', '候选图 ID 无效。', 400)
  }
  const path = `/api/variants/${id}/download`
  followDownloadLink(apiBase(environment) + path, `orvanta_${id}.png`)
  return true
}

type DirectoryPicker = (options: { mode: 'readwrite' }) => Promise<FileSystemDirectoryHandle>

export async function devSaveLocalImageAs(generationId: string): Promise<boolean> {
  // Not every browser has a folder picker; without it the development server saves the image. The
  // picker comes before the other requests because browsers open it only shortly after a user's
  // gesture.
  const pickDirectory = (window as { showDirectoryPicker?: DirectoryPicker }).showDirectoryPicker
  if (!pickDirectory) return devBridgeRequest('/images/save-as', { generationId })
  const directory = await pickDirectory({ mode: 'readwrite' }).catch((error: unknown) => {
    // AbortError means that the user closed the picker, which is no failure: the result is false.
    if (error instanceof DOMException && error.name === 'AbortError') return undefined
    throw error
  })
  if (!directory) return false

  const { items } = await devBridgeRequest<{ items: LocalGeneration[] }>('/images/list')
  const image = items.find((item) => item.id === generationId)
  if (!image) return false
  const response = await fetch(image.imageUrl)
  // Checked before a file is created, so a refused read leaves no empty file in the folder.
  if (!response.ok) {
    const text = `无法读取本机图片 (${response.status})。`
    throw new DesktopApiError('LOCAL_IMAGE_SAVE_FAILED', text, response.status)
  }
  const file = await uniqueFileHandle(directory, image.fileName)
  const writable = await file.createWritable()
  await writable.write(await response.blob())
  // The written data reaches the file itself only when the stream is closed.
  await writable.close()
  return true
}

function webBase({ webBaseUrl, apiBaseUrl }: DesktopEnvironment): string {
  return (webBaseUrl || apiBaseUrl).replace(/\/+$/, '')
}

function apiBase({ apiBaseUrl, webBaseUrl }: DesktopEnvironment): string {
  return (apiBaseUrl || webBaseUrl || window.location.origin).replace(/\/+$/, '')
}
