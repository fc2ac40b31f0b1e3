import type { ProjectAsset } from './assets'

export type RegenerationMode = 'single' | 'direct_batch' | 'direct_auto_batch'
export type LocalImageKind = 'generation' | 'prompt_regeneration' | 'revision'

/** One generation or revision that the workspace asks of the host's own queue. */
export interface LocalImageRequest {
  projectId?: string
  /** Absent: the default profile. */
  profileId?: string
  projectAssets?: ProjectAsset[]
  /** The frozen reference images of each image plan, in plan order. */
  imagePlanAssets?: ProjectAsset[][]
  workflowManifestSha256?: string
  prompts?: string[]
  /** "WxH" or "W:H", aligned with `prompts`. */
  imagePlanSizes?: string[]
  targetImageCount?: number
  /** "WxH"; absent when the ratio is automatic. */
  size?: string
  resolutionTier?: string
  autoAspectRatio?: boolean
  kind?: LocalImageKind
  regenerationMode?: RegenerationMode
  regenerationBatchId?: string
  /** Counts from 1. */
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
  /** Takes the job over when its own model has been deleted. */
  profileId?: string
}

/** The verbs of the local job queue with their inputs and replies. */
export interface LocalImageJobAction {
  submit: { input: { request: LocalImageRequest; kind?: LocalImageKind }; reply: LocalImageJob }
  list: { input: { projectId?: string }; reply: { jobs: LocalImageJob[] } }
  get: { input: { jobId: string }; reply: LocalImageJob }
  cancel: { input: { jobId: string }; reply: LocalImageJob }
  resume: { input: ResumedImageJob; reply: LocalImageJob }
  retry: { input: ResumedImageJob & { imageSpec?: RetryImageSpec }; reply: LocalImageJob }
}
export type LocalImageJobVerb = keyof LocalImageJobAction
