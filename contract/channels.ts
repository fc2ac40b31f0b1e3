import type { DesktopApiRequest, DesktopApiResponse } from './api'
import type { AssetUploadRequest, ImageDataUrlPayload, SaveAllImagesItem } from './assets'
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

type JobActionInput = LocalImageJobAction[LocalImageJobVerb]['input']
type JobActionReply = LocalImageJobAction[LocalImageJobVerb]['reply']

/**
 * Every call that a page may make to the host. The host's handlers, the bridge object and the
 * pages' client all take their types from here.
 */
export interface InvokeChannels {
  'desktop:get-environment': { args: []; reply: DesktopEnvironment }
  'desktop:open-remote-login': { args: [redirectPath: string]; reply: { ok: true } }
  'desktop:open-web-path': { args: [path: string]; reply: { ok: boolean } }
  'desktop:logout': { args: []; reply: { ok: true } }
  'desktop:set-window-button-visibility': { args: [visible: boolean]; reply: { ok: true } }
  'desktop:set-preview-overlay-active': { args: [active: boolean]; reply: { ok: true } }
  'desktop:get-update-state': { args: []; reply: DesktopUpdateState }
  'desktop:check-for-updates': { args: []; reply: DesktopUpdateState | undefined }
  'desktop:start-update': {
    args: [request: UpdateStartRequest]
    reply: DesktopUpdateState | undefined
  }
  'desktop:quit-for-update': { args: []; reply: { ok: true } }
  'desktop:consume-update-recovery': { args: []; reply: UpdateRecoveryState | null }
  'desktop:api-request': { args: [request: DesktopApiRequest]; reply: DesktopApiResponse }
  'desktop:upload-asset': { args: [request: AssetUploadRequest]; reply: unknown }
  'desktop:save-layer-export-as': { args: [assetId: string, fileName: string]; reply: boolean }
  'desktop:image-to-data-url': { args: [url: string]; reply: ImageDataUrlPayload }
  'desktop:read-layer-font': { args: [request: LayerFontRequest]; reply: Uint8Array }
  'desktop:list-image-model-profiles': { args: []; reply: ImageModelProfileList }
  'desktop:save-image-model-profile': {
    args: [input: ImageModelProfileInput]
    reply: ImageModelProfile
  }
  'desktop:delete-image-model-profile': { args: [profileId: string]; reply: ImageModelProfileList }
  'desktop:set-default-image-model-profile': {
    args: [profileId: string]
    reply: ImageModelProfileList
  }
  'desktop:test-image-model-profile': {
    args: [input: ImageModelProfileInput]
    reply: ImageModelProfileTestResult
  }
  'desktop:list-image-model-ids': { args: [input: ImageModelProfileInput]; reply: ImageModelIdList }
  'desktop:image-jobs': {
    args: [verb: LocalImageJobVerb, input: JobActionInput]
    reply: JobActionReply
  }
  'desktop:generate-local-images': {
    args: [request: LocalImageRequest]
    reply: LocalImageJobResult
  }
  'desktop:revise-local-image': { args: [request: LocalImageRequest]; reply: LocalImageJobResult }
  'desktop:list-local-generations': {
    args: [projectId: string]
    reply: { items: LocalGeneration[] }
  }
  'desktop:reveal-local-image': { args: [generationId: string]; reply: boolean }
  'desktop:save-local-image-as': { args: [generationId: string]; reply: boolean }
  'desktop:save-all-images': { args: [items: SaveAllImagesItem[]]; reply: boolean }
  'desktop:save-remote-image-as': { args: [variantId: string]; reply: boolean }
}

/** Messages from a page that expect no reply. */
export interface SendChannels {
  'desktop:update-install-prepared': UpdatePreparationReply
}

/** Messages from the host to its pages. */
export interface PushChannels {
  'desktop:prepare-update-install': string
  'desktop:update-state': DesktopUpdateState
  'desktop:image-job-changed': LocalImageJob
}

export type InvokeChannel = keyof InvokeChannels

export type Invoke<Channel extends InvokeChannel> = (
  ...args: InvokeChannels[Channel]['args']
) => Promise<InvokeChannels[Channel]['reply']>
