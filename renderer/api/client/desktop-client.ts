/*
 * Gives the pages one set of calls that works both in the desktop host and in a plain browser.
 * Each member asks `getTransport` for the current transport when it is called, so no state is kept
 * here and a bridge that appears or is replaced later is still found. Most members only forward,
 * some renaming the call or packing arguments into the object that the bridge expects.
 * `apiRequest` and `assets.upload` do more: the first sends, unwraps and checks the status, the
 * second validates the result against a schema.
 */
import type { DesktopApiRequest } from '../../../contract/api'
import type { AssetUploadRequest, SaveAllImagesItem } from '../../../contract/assets'
import type { ImageModelProfileInput } from '../../../contract/image-models'
import type { LayerFontRequest } from '../../../contract/layer-fonts'
import type {
  LocalImageJob,
  LocalImageJobAction,
  LocalImageKind,
  LocalImageRequest,
} from '../../../contract/local-images'
import type { DesktopUpdateState, UpdateRecoveryState } from '../../../contract/updates'
import { AssetResponseSchema } from '../records/project-asset'
import { DesktopApiError } from './desktop-api-error'
import { parseResponse } from './parse-response'
import { sendApiRequest } from './send-api-request'
import { getTransport } from './transport'
import { unwrapApiEnvelope } from './unwrap-api-envelope'

/** The pages' only access to the host and, through it, to the service. */
export const desktopClient = {
  getEnvironment: () => getTransport().getEnvironment(),

  /** Returns the response's data; an error response rejects with `DesktopApiError`. */
  async apiRequest(request: DesktopApiRequest): Promise<unknown> {
    const response = await sendApiRequest(request)
    // Unwrapping comes before the status check so that an error in the body wins: a 409 carrying
    // the code CONFLICT rejects with that code. The generic HTTP_ERROR below is left for error
    // responses without one, such as a 500 with a null body.
    const data = unwrapApiEnvelope(response)
    if (!response.ok) {
      throw new DesktopApiError('HTTP_ERROR', `请求失败（${response.status}）。`, response.status)
    }
    return data
  },

  auth: {
    openRemoteLogin: (redirectPath = '/index') => getTransport().auth.openRemoteLogin(redirectPath),
    openWebPath: (path: string) => getTransport().auth.openWebPath(path),
    logoutDesktop: () => getTransport().auth.logoutDesktop(),
  },

  window: {
    setTrafficLightVisible: (visible: boolean) =>
      getTransport().window.setTrafficLightVisible(visible),
    setPreviewOverlayActive: (active: boolean) =>
      getTransport().window.setPreviewOverlayActive(active),
    reportCloseCanceled: () => getTransport().window.reportCloseCanceled(),
  },

  updates: {
    getState: () => getTransport().updates.getState(),
    check: () => getTransport().updates.check(),
    start: (resumePath: string) => getTransport().updates.start({ resumePath }),
    quit: () => getTransport().updates.quit(),
    consumeRecovery: () => getTransport().updates.consumeRecovery(),
    // `prepare` returns the state to be recovered after the update, or null if there is none;
    // `consumeRecovery` is the call that reads such a state back.
    subscribePrepareInstall: (prepare: () => UpdateRecoveryState | null) =>
      getTransport().updates.onPrepareInstall(prepare),
    subscribe: (listener: (state: DesktopUpdateState) => void) =>
      getTransport().updates.onStateChange(listener),
  },

  assets: {
    // The bridge's answer is checked at run time. Data that does not match the schema rejects with
    // INVALID_RESPONSE, even though the upload itself succeeded.
    upload: async (request: AssetUploadRequest) =>
      parseResponse(AssetResponseSchema, await getTransport().assets.upload(request)),
    saveLayerExportAs: (assetId: string, fileName: string) =>
      getTransport().assets.saveLayerExportAs(assetId, fileName),
  },

  media: {
    imageToDataUrl: (url: string, signal?: AbortSignal) =>
      getTransport().media.imageToDataUrl(url, signal),
  },

  fonts: {
    readLayerFont: (request: LayerFontRequest) => getTransport().fonts.readLayerFont(request),
  },

  models: {
    list: () => getTransport().models.listImageModelProfiles(),
    save: (input: ImageModelProfileInput) => getTransport().models.saveImageModelProfile(input),
    delete: (profileId: string) => getTransport().models.deleteImageModelProfile(profileId),
    setDefault: (profileId: string) => getTransport().models.setDefaultImageModelProfile(profileId),
    // Testing and fetching ids take the whole input instead of a profile id, so they work on
    // values that have not been saved.
    test: (input: ImageModelProfileInput) => getTransport().models.testImageModelProfile(input),
    fetchIds: (input: ImageModelProfileInput) => getTransport().models.listImageModelIds(input),
  },

  /** The job queue of the user's own image models, and the images saved on this machine. */
  images: {
    // Without a project id the list is not narrowed to a project. An older host without a job
    // queue yields an empty list here, not an error.
    listJobs: (projectId?: string) => getTransport().images.jobAction('list', { projectId }),
    // Submitting and listing have their own methods because their inputs differ; these four
    // actions share one input type.
    jobAction: (
      action: 'get' | 'cancel' | 'resume' | 'retry',
      input: LocalImageJobAction['retry']['input'],
    ) => getTransport().images.jobAction(action, input),
    submitJob: (request: LocalImageRequest, kind: LocalImageKind = 'generation') =>
      getTransport().images.jobAction('submit', { request, kind }),
    // Returns the function that unsubscribes. In a plain browser the jobs are polled, so the
    // listener also receives jobs that have not changed.
    subscribeJobs: (listener: (job: LocalImageJob) => void) =>
      getTransport().images.onJobChanged(listener),
    generateLocal: (request: LocalImageRequest) => getTransport().images.generateLocal(request),
    reviseLocal: (request: LocalImageRequest) => getTransport().images.reviseLocal(request),
    listLocal: (projectId: string) => getTransport().images.listLocal(projectId),
    revealLocalImage: (generationId: string) =>
      getTransport().images.revealLocalImage(generationId),
    // Takes the id of an image saved on this machine, whereas `saveRemoteImageAs` takes a variant
    // id of the service. The two are not interchangeable.
    saveLocalImageAs: (generationId: string) =>
      getTransport().images.saveLocalImageAs(generationId),
    saveAllImages: (items: SaveAllImagesItem[]) => getTransport().images.saveAllImages(items),
    saveRemoteImageAs: (variantId: string) => getTransport().images.saveRemoteImageAs(variantId),
  },
}
