/*
 * Builds the orvantaDesktop object through which a page talks to the host, and exposes it only on
 * local pages. Calls that expect an answer go through invoke, host events arrive through listen,
 * and one-way messages leave through send. Each helper ties a channel name to its types in the
 * contract and forwards to runtimePage. The last statement checks the page's URL once, when the
 * script runs, and decides whether the object becomes a global.
 */
import type { OrvantaDesktop } from '../../../contract/bridge'
import type {
  Invoke,
  InvokeChannel,
  InvokeChannels,
  PushChannels,
  SendChannels,
} from '../../../contract/channels'
import type { PageBridge } from '../runtime/desktop-runtime'
import { isLoopbackHost } from '../settings/is-loopback-host'

/**
 * Only a type declaration: the environment must provide runtimePage before this script runs, or
 * the first use of it throws.
 */
declare const runtimePage: PageBridge

/**
 * Returns a function bound to the channel and sends nothing itself, so the object below can be
 * built without calling the host. The cast sets the result type at compile time and does not check
 * the value.
 */
function invoke<Channel extends InvokeChannel>(channel: Channel): Invoke<Channel> {
  return (...args) =>
    runtimePage.invoke(channel, ...args) as Promise<InvokeChannels[Channel]['result']>
}

function listen<Channel extends keyof PushChannels>(
  channel: Channel,
  listener: (payload: PushChannels[Channel]) => unknown,
): () => void {
  return runtimePage.listen(channel, listener)
}

function send<Channel extends keyof SendChannels>(
  channel: Channel,
  payload: SendChannels[Channel],
): void {
  runtimePage.send(channel, payload)
}

const orvantaDesktop: OrvantaDesktop = {
  getEnvironment: invoke('desktop:get-environment'),
  auth: {
    openRemoteLogin: invoke('desktop:open-remote-login'),
    openWebPath: invoke('desktop:open-web-path'),
    logoutDesktop: invoke('desktop:logout'),
  },
  window: {
    setTrafficLightVisible: invoke('desktop:set-window-button-visibility'),
    setPreviewOverlayActive: invoke('desktop:set-preview-overlay-active'),
    // The channel carries no data, so null fills the payload.
    reportCloseCanceled: () => send('desktop:close-canceled', null),
  },
  updates: {
    getState: invoke('desktop:get-update-state'),
    check: invoke('desktop:check-for-updates'),
    start: invoke('desktop:start-update'),
    quit: invoke('desktop:quit-for-update'),
    consumeRecovery: invoke('desktop:consume-update-recovery'),
    // The host's request is answered by a separate message that repeats its requestId, which lets
    // the host match the two. Calling prepare inside a then turns a synchronous throw into a
    // rejection, so the catch covers both kinds of failure.
    onPrepareInstall: (prepare) =>
      listen('desktop:prepare-update-install', async (requestId) => {
        // Without an id the answer could not be matched to a request, so prepare is not run.
        if (!requestId) return
        // If the page cannot provide its state, the update proceeds without it.
        const recovery = await Promise.resolve()
          .then(prepare)
          .catch(() => null)
        // A prepare that returns undefined is reported as null, the same as one that failed.
        send('desktop:update-install-prepared', { requestId, recovery: recovery ?? null })
      }),
    onStateChange: (listener) => listen('desktop:update-state', listener),
  },
  api: { request: invoke('desktop:api-request') },
  assets: {
    upload: invoke('desktop:upload-asset'),
    saveLayerExportAs: invoke('desktop:save-layer-export-as'),
    onDownloadFinished: (listener) => listen('desktop:download-finished', listener),
  },
  media: { imageToDataUrl: invoke('desktop:image-to-data-url') },
  fonts: { readLayerFont: invoke('desktop:read-layer-font') },
  models: {
    listImageModelProfiles: invoke('desktop:list-image-model-profiles'),
    saveImageModelProfile: invoke('desktop:save-image-model-profile'),
    deleteImageModelProfile: invoke('desktop:delete-image-model-profile'),
    setDefaultImageModelProfile: invoke('desktop:set-default-image-model-profile'),
    testImageModelProfile: invoke('desktop:test-image-model-profile'),
    listImageModelIds: invoke('desktop:list-image-model-ids'),
  },
  images: {
    jobAction: invoke('desktop:image-jobs') as OrvantaDesktop['images']['jobAction'],
    onJobChanged: (listener) => listen('desktop:image-job-changed', listener),
    generateLocal: invoke('desktop:generate-local-images'),
    reviseLocal: invoke('desktop:revise-local-image'),
    listLocal: invoke('desktop:list-local-generations'),
    revealLocalImage: invoke('desktop:reveal-local-image'),
    saveLocalImageAs: invoke('desktop:save-local-image-as'),
    saveAllImages: invoke('desktop:save-all-images'),
    saveRemoteImageAs: invoke('desktop:save-remote-image-as'),
  },
}

function isLocalRenderer(): boolean {
  const page = new URL(runtimePage.url)
  return (page.protocol === 'orvanta:' && page.host === 'app') || isDevelopmentRenderer(page)
}

function isDevelopmentRenderer(page: URL): boolean {
  const rawUrl = runtimePage.environment('ORVANTA_DESKTOP_RENDERER_URL')
  if (runtimePage.environment('NODE_ENV') !== 'development' || !rawUrl) return false
  // new URL throws on malformed text, which would stop the script before it finished.
  if (!URL.canParse(rawUrl)) return false
  const { protocol, hostname, origin } = new URL(rawUrl)
  return protocol === 'http:' && isLoopbackHost(hostname) && page.origin === origin
}

// On any other page the global stays undefined.
if (isLocalRenderer()) Object.assign(globalThis, { orvantaDesktop })
