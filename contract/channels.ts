/*
 * Holds the message tables between pages and host, keyed by channel name. They exist only for the
 * type checker, so nothing here validates a message at run time. An invoke entry pairs an argument
 * tuple with a result, and `Invoke` turns that pair into the function type that the bridge uses;
 * send and push entries name a single payload. An exchange can span tables: the host pushes
 * 'desktop:prepare-update-install', and a page sends its answer on
 * 'desktop:update-install-prepared'.
 */
import type { DesktopApiRequest, DesktopApiResponse } from './api'
import type { AssetUploadRequest, ImageDataUrlPayload, SaveAllImagesItem } from './assets'
import type { DownloadResult } from './downloads'
import type { DesktopEnvironment } from './environment'
import type {
  ImageModelIdList,
  ImageModelProfile,
  ImageModelProfileInput,
  ImageModelProfileList,
  ImageModelProfileTestResult,
} from './image-models'
import type { LayerFontRequest } from './layer-fonts'
import type {
  LocalGeneration,
  LocalImageJob,
  LocalImageJobAction,
  LocalImageJobResult,
  LocalImageJobVerb,
  LocalImageRequest,
} from './local-images'
import type {
  DesktopUpdateState,
  UpdatePreparationReply,
  UpdateRecoveryState,
  UpdateStartRequest,
} from './updates'

/**
 * Indexing with the whole verb union gives the union of the inputs, so the link between a verb and
 * its own input is lost here. `jobAction` in the bridge restores it.
 */
type JobActionInput = LocalImageJobAction[LocalImageJobVerb]['input']
/**
 * Comes down to `LocalImageJob | { jobs: LocalImageJob[] }`, since 'list' is the only verb that
 * doesn't return a single job.
 */
type JobActionResult = LocalImageJobAction[LocalImageJobVerb]['result']

/**
 * Every call that a page may make to the host. The host's handlers, the bridge object and the
 * pages' client all take their types from here.
 */
export interface InvokeChannels {
  'desktop:get-environment': { args: []; result: DesktopEnvironment }
  'desktop:open-remote-login': { args: [redirectPath: string]; result: { ok: true } }
  'desktop:open-web-path': { args: [path: string]; result: { ok: boolean } }
  'desktop:logout': { args: []; result: { ok: true } }
  'desktop:set-window-button-visibility': { args: [visible: boolean]; result: { ok: true } }
  'desktop:set-preview-overlay-active': { args: [active: boolean]; result: { ok: true } }
  'desktop:get-update-state': { args: []; result: DesktopUpdateState }
  'desktop:check-for-updates': { args: []; result: DesktopUpdateState | undefined }
  'desktop:start-update': {
    args: [request: UpdateStartRequest]
    result: DesktopUpdateState | undefined
  }
  'desktop:quit-for-update': { args: []; result: { ok: true } }
  'desktop:consume-update-recovery': { args: []; result: UpdateRecoveryState | null }
  'desktop:api-request': { args: [request: DesktopApiRequest]; result: DesktopApiResponse }
  'desktop:upload-asset': { args: [request: AssetUploadRequest]; result: unknown }
  'desktop:save-layer-export-as': { args: [assetId: string, fileName: string]; result: boolean }
  'desktop:image-to-data-url': { args: [url: string]; result: ImageDataUrlPayload }
  'desktop:read-layer-font': { args: [request: LayerFontRequest]; result: Uint8Array }
  'desktop:list-image-model-profiles': { args: []; result: ImageModelProfileList }
  'desktop:save-image-model-profile': {
    /**
     * Each field is optional, `id` included, so the type accepts a partial profile. The key
     * travels one way: the returned profile has only `hasApiKey` and `apiKeyPreview`.
     */
    args: [input: ImageModelProfileInput]
    result: ImageModelProfile
  }
  'desktop:delete-image-model-profile': { args: [profileId: string]; result: ImageModelProfileList }
  'desktop:set-default-image-model-profile': {
    args: [profileId: string]
    /**
     * Returns the whole list because a new default affects `defaultProfileId` as well as the
     * `isDefault` flags of the profiles.
     */
    result: ImageModelProfileList
  }
  'desktop:test-image-model-profile': {
    /**
     * Takes the field values rather than a profile id, so the type lets a page test settings that
     * it hasn't saved.
     */
    args: [input: ImageModelProfileInput]
    result: ImageModelProfileTestResult
  }
  'desktop:list-image-model-ids': {
    args: [input: ImageModelProfileInput]
    result: ImageModelIdList
  }
  'desktop:image-jobs': {
    /**
     * One channel serves all the job verbs, and the first argument selects the action. Both
     * `['list']` and `['get', { jobId }]` fit this tuple.
     */
    args: [verb: LocalImageJobVerb, input?: JobActionInput]
    result: JobActionResult
  }
  'desktop:generate-local-images': {
    args: [request: LocalImageRequest]
    result: LocalImageJobResult
  }
  'desktop:revise-local-image': { args: [request: LocalImageRequest]; result: LocalImageJobResult }
  'desktop:list-local-generations': {
    args: [projectId: string]
    result: { items: LocalGeneration[] }
  }
  'desktop:reveal-local-image': { args: [generationId: string]; result: boolean }
  'desktop:save-local-image-as': { args: [generationId: string]; result: boolean }
  'desktop:save-all-images': { args: [items: SaveAllImagesItem[]]; result: boolean }
  'desktop:save-remote-image-as': { args: [variantId: string]; result: boolean }
}

/** One-way messages from a page to the host. */
export interface SendChannels {
  'desktop:update-install-prepared': UpdatePreparationReply
  'desktop:close-canceled': null
}

/** Messages from the host to its pages. */
export interface PushChannels {
  'desktop:prepare-update-install': string
  'desktop:update-state': DesktopUpdateState
  'desktop:image-job-changed': LocalImageJob
  'desktop:download-finished': DownloadResult
}

export type InvokeChannel = keyof InvokeChannels

/**
 * Spreads the argument tuple into parameters and wraps the result in a promise. For example,
 * `Invoke<'desktop:save-layer-export-as'>` is `(assetId: string, fileName: string) =>
 * Promise<boolean>`.
 */
export type Invoke<Channel extends InvokeChannel> = (
  ...args: InvokeChannels[Channel]['args']
) => Promise<InvokeChannels[Channel]['result']>
