import type { OrvantaDesktop } from '../../../contract/bridge'
import { browserTransport, type Transport } from './browser-transport'
import { type DesktopBridge, getDesktopBridge } from './desktop-bridge'

export function getTransport(): Transport {
  const bridge = getDesktopBridge()
  return bridge ? hostTransport(bridge) : browserTransport
}

/** The bridge, with fallbacks for the members that an older host lacks. */
function hostTransport(bridge: DesktopBridge): Transport {
  // `media` is not spread like the others, because its function must be wrapped to drop the
  // signal.
  const fallback = browserTransport
  const { imageToDataUrl } = bridge.media ?? {}
  return {
    getEnvironment: bridge.getEnvironment,
    api: bridge.api,
    auth: { ...fallback.auth, ...bridge.auth },
    window: { ...fallback.window, ...bridge.window },
    updates: { ...fallback.updates, ...bridge.updates },
    assets: { ...fallback.assets, ...bridge.assets },
    // An AbortSignal cannot cross the bridge.
    media: imageToDataUrl
      ? { imageToDataUrl: (url: string) => imageToDataUrl(url) }
      : fallback.media,
    fonts: { ...fallback.fonts, ...bridge.fonts },
    models: { ...fallback.models, ...bridge.models },
    images: { ...fallback.images, ...OLD_HOST_IMAGES, ...bridge.images },
  }
}

/**
 * These override the browser fallbacks but yield to the bridge, so they apply only where the host
 * lacks the member.
 */
const OLD_HOST_IMAGES: Partial<OrvantaDesktop['images']> = {
  // A host without a job queue has no jobs.
  jobAction: ((verb, input) =>
    verb === 'list'
      ? Promise.resolve({ jobs: [] })
      : browserTransport.images.jobAction(verb, input)) as OrvantaDesktop['images']['jobAction'],
  saveAllImages: () => Promise.reject(new Error('请重启客户端以启用下载全部。')),
}
