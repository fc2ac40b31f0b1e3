import type { ProjectAsset } from './assets'

export type RegenerationMode = 'single' | 'direct_batch' | 'direct_auto_batch'
export type LocalImageKind = 'generation' | 'prompt_regeneration' | 'revision'

/** A generation or revision to run in the host's image queue. */
export interface LocalImageRequest {
  projectId?: string
  /** Defaults to the default profile. */
  profileId?: string
  projectAssets?: ProjectAsset[]
  /** The frozen reference images of each image plan, in plan order. */
  imagePlanAssets?: ProjectAsset[][]
  workflowManifestSha256?: string
  prompts?: string[]
  /** Each prompt's size as "WxH" or "W:H", in the order of `prompts`. */
  imagePlanSizes?: string[]
  targetImageCount?: number
  /** "WxH"; absent when the ratio is automatic. */
  size?: string
  resolutionTier?: string
  autoAspectRatio?: boolean
  kind?: LocalImageKind
  regenerationMode?: RegenerationMode
  regenerationBatchId?: string
  /** The image plan's 1-based number. */
  planIndex?: number
  sourceImageId?: string
  sourceImageUrl?: string
  sourceImageDataUrl?: string
  sourceImageFileName?: string
  sourceImageMimeType?: string
  prompt?: string
  displayPrompt?: string
  feedback?: string
  annotationSnapshot?: { data_url: string; [field: string]: unknown }
  sourceVariantId?: string
}

export type ImageSizeSource =
  | 'image_plan_pixels'
  | 'image_plan_ratio'
  | 'resolution_tier_fallback'
  | 'project_explicit'
  | 'omitted'

/** One image saved on this machine, as the pages see it. */
export interface LocalGeneration {
  taskExpectedResultCount: number
  id: string
  projectId: string
  profileId: string
  profileName: string
  modelId: string
  prompt: string
  displayPrompt: string
  kind: LocalImageKind
  sourceImageId: string
  regenerationBatchId: string
  regenerationMode: RegenerationMode | ''
  planIndex: number
  imagePlanSize: string
  resolvedImageSize: string
  imageSizeSource: ImageSizeSource
  returnedImageSize: string
  fileName: string
  imageUrl: string
  createdAt: string
}

export type LocalImageItemStatus =
  'queued' | 'running' | 'succeeded' | 'failed' | 'canceled' | 'outcome_unknown' | 'paused'

export interface LocalImageJobItemView {
  id: string
  planIndex: number
  status: LocalImageItemStatus
  results: LocalGeneration[]
  error?: string
}

/** The pages' view of a queued job. */
export interface LocalImageJob {
  id: string
  projectId: string
  profileId: string
  kind: LocalImageKind
  workflowManifestSha256?: string
  /** The size that the images were requested with. */
  imageSpec?: RetryImageSpec
  createdAt: string
  updatedAt: string
  status: LocalImageItemStatus
  counts: Record<LocalImageItemStatus, number>
  items: LocalImageJobItemView[]
}

/** A settled job with the flat list of everything that it saved. */
export interface LocalImageJobResult extends Omit<LocalImageJob, 'items'> {
  items: LocalGeneration[]
}

/** Replaces the size of an item's request when it is queued again. */
export interface RetryImageSpec {
  size?: string
  resolutionTier?: string
  autoAspectRatio?: boolean
}

export interface ResumedImageJob {
  jobId: string
  /** The model to continue with; by default the job's own. */
  profileId?: string
  /** The project's current prompts, which replace those of the missing images. */
  request?: LocalImageRequest
}

/** The job queue's actions with their inputs and results. */
export interface LocalImageJobAction {
  submit: {
    input: { request: LocalImageRequest; kind?: LocalImageKind } | LocalImageRequest
    result: LocalImageJob
  }
  list: { input: { projectId?: string }; result: { jobs: LocalImageJob[] } }
  get: { input: { jobId: string }; result: LocalImageJob }
  cancel: { input: { jobId: string }; result: LocalImageJob }
  resume: { input: ResumedImageJob; result: LocalImageJob }
  retry: { input: ResumedImageJob & { imageSpec?: RetryImageSpec }; result: LocalImageJob }
}
export type LocalImageJobVerb = keyof LocalImageJobAction
