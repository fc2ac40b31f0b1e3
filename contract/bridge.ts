/*
 * Types the object through which a page calls the host. Members typed `Invoke<...>` take their
 * arguments and result from the `InvokeChannels` table, so changing an entry there changes the
 * signature here too. The rest are spelled out by hand: the `on...` members register a callback
 * and return a function, `reportCloseCanceled` returns nothing to wait for, and `jobAction` gives
 * one broad channel a precise type per verb.
 */
import type { Invoke } from './channels'
import type { DownloadResult } from './downloads'
import type { LocalImageJob, LocalImageJobAction, LocalImageJobVerb } from './local-images'
import type { DesktopUpdateState, UpdateRecoveryState } from './updates'

/**
 * This interface has no other member for ending a subscription, so a caller that may need to stop
 * must keep the returned function.
 */
type Unsubscribe = () => void

/** `window.orvantaDesktop`: the only access that local pages have to the host. */
export interface OrvantaDesktop {
  getEnvironment: Invoke<'desktop:get-environment'>
  auth: {
    openRemoteLogin: Invoke<'desktop:open-remote-login'>
    openWebPath: Invoke<'desktop:open-web-path'>
    logoutDesktop: Invoke<'desktop:logout'>
  }
  window: {
    setTrafficLightVisible: Invoke<'desktop:set-window-button-visibility'>
    setPreviewOverlayActive: Invoke<'desktop:set-preview-overlay-active'>
    /** Tells the host that the window stays open after the page has blocked its close. */
    reportCloseCanceled(): void
  }
  updates: {
    getState: Invoke<'desktop:get-update-state'>
    /**
     * Unlike `getState`, this and `start` may resolve with undefined, so a caller can't assign the
     * result to its state unchecked.
     */
    check: Invoke<'desktop:check-for-updates'>
    start: Invoke<'desktop:start-update'>
    quit: Invoke<'desktop:quit-for-update'>
    consumeRecovery: Invoke<'desktop:consume-update-recovery'>
    /**
     * `prepare` may answer directly or through a promise, with null when it has no state to keep.
     * It gets no request id, though `UpdatePreparationReply` needs one, so the id has to be added
     * behind this method.
     */
    onPrepareInstall: (
      prepare: () => Promise<UpdateRecoveryState | null> | UpdateRecoveryState | null,
    ) => Unsubscribe
    onStateChange: (listener: (state: DesktopUpdateState) => void) => Unsubscribe
  }
  api: { request: Invoke<'desktop:api-request'> }
  assets: {
    upload: Invoke<'desktop:upload-asset'>
    saveLayerExportAs: Invoke<'desktop:save-layer-export-as'>
    onDownloadFinished: (listener: (download: DownloadResult) => void) => Unsubscribe
  }
  media: { imageToDataUrl: Invoke<'desktop:image-to-data-url'> }
  fonts: { readLayerFont: Invoke<'desktop:read-layer-font'> }
  models: {
    listImageModelProfiles: Invoke<'desktop:list-image-model-profiles'>
    saveImageModelProfile: Invoke<'desktop:save-image-model-profile'>
    deleteImageModelProfile: Invoke<'desktop:delete-image-model-profile'>
    setDefaultImageModelProfile: Invoke<'desktop:set-default-image-model-profile'>
    testImageModelProfile: Invoke<'desktop:test-image-model-profile'>
    listImageModelIds: Invoke<'desktop:list-image-model-ids'>
  }
  images: {
    /**
     * The verb fixes both types: 'list' takes `{ projectId?: string }` and resolves with `{ jobs:
     * LocalImageJob[] }`, while 'get' resolves with a single `LocalImageJob`.
     */
    jobAction: <Verb extends LocalImageJobVerb>(
      verb: Verb,
      input?: LocalImageJobAction[Verb]['input'],
    ) => Promise<LocalImageJobAction[Verb]['result']>
    onJobChanged: (listener: (job: LocalImageJob) => void) => Unsubscribe
    /**
     * Resolves with a flat list of saved images in `items`, whereas `jobAction('submit')` gives a
     * job whose `items` hold a status and results each.
     */
    generateLocal: Invoke<'desktop:generate-local-images'>
    reviseLocal: Invoke<'desktop:revise-local-image'>
    listLocal: Invoke<'desktop:list-local-generations'>
    revealLocalImage: Invoke<'desktop:reveal-local-image'>
    saveLocalImageAs: Invoke<'desktop:save-local-image-as'>
    saveAllImages: Invoke<'desktop:save-all-images'>
    saveRemoteImageAs: Invoke<'desktop:save-remote-image-as'>
  }
}
