/*
 * Runs a generation job from its prompts to the saved images. The checks, reference images and
 * folder come before the first model request, because `runImageTask` turns a failure up to that
 * point into a `DefiniteFailure`. After that, either one request asks for a whole batch from the
 * first prompt, or the prompts are sent one by one until enough images are there. Both ways save
 * through the same `SaveImage` function.
 */
import { randomUUID } from 'node:crypto'
import type { LocalGeneration, LocalImageRequest } from '../../../../contract/local-images'
import { DefiniteFailure } from '../../image-models/definite-failure'
import type { ImageArtifact } from '../../image-requests/model-response'
import {
  type ImageRequestEntry,
  imageGenerationRequestEntries,
  normalizeImageRequestCount,
} from '../../image-requests/request-entries'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'
import { isBatchMode } from '../queue/item-inputs'
import type { ExecutionDeps } from './execution-deps'
import { batchRequest, type GenerationInput, singleRequest } from './generation-request'
import { expectImageArtifacts } from './image-task'
import { readReferenceImages } from './reference-images'
import { requestImages } from './request-images'
import { saveArtifacts } from './save-artifacts'
import type { SavedImageStore } from './saved-images'
import { usableModel } from './usable-model'

/** Saves one image immediately, so that a later crash cannot lose it. */
type SaveImage = (
  artifact: ImageArtifact,
  entry: ImageRequestEntry,
  planIndex: number,
) => Promise<LocalGeneration>

/** Runs one queued generation or prompt regeneration. */
export async function executeLocalGeneration(
  request: LocalImageRequest,
  profile: ImageModelProfileRecord,
  deps: ExecutionDeps,
): Promise<{ items: LocalGeneration[] }> {
  const model = usableModel(profile, deps.models)
  const isBatch = isBatchMode(request)
  if (isBatch && !profile.supportsSequentialImageGeneration) {
    throw new Error('当前本地图片模型不支持组图生成，请切换到支持组图生成的模型。')
  }
  const entries = imageGenerationRequestEntries(request, profile)
  if (entries.length === 0) throw new Error('缺少服务器提案生成的图片提示词。')
  const maxImages = normalizeImageRequestCount(request.targetImageCount, entries.length)
  const input = {
    model,
    referenceImages: await readReferenceImages(request, deps.service),
    workflowManifestSha256: request.workflowManifestSha256,
  }
  // Done before any request goes out, so that an unusable folder fails the job before the model
  // has made an image.
  await deps.savedImages.prepareFolder(request.projectId ?? '')
  const save = imageSaver(request, profile, deps.savedImages)
  return {
    items: isBatch
      ? await generateBatch(request, { ...input, entry: entries[0]! }, maxImages, save)
      : await generateOneByOne(request, input, entries.slice(0, maxImages), maxImages, save),
  }
}

async function generateBatch(
  request: LocalImageRequest,
  input: GenerationInput,
  maxImages: number,
  save: SaveImage,
): Promise<LocalGeneration[]> {
  // Asks for all images at once and caps the answer at `maxImages`.
  const artifacts = await requestImages(batchRequest(input, maxImages), maxImages)
  if (artifacts.length === 0) throw new Error('本地模型没有返回可保存的组图。')
  // Only "direct_auto_batch" leaves the number of images to the model.
  const expected = request.regenerationMode === 'direct_batch' ? maxImages : artifacts.length
  // Replaces the count that `requestImages` has just set from the answer. It must precede the
  // saves, so that the metadata copied for an image carries the final count.
  expectImageArtifacts(expected)
  const isRegeneration = request.kind === 'prompt_regeneration'
  // Regenerated images all keep the plan index of the request; the images of a new batch are
  // numbered from 1 in the order they arrived.
  const saved = await saveArtifacts(artifacts, (artifact, index) =>
    save(artifact, input.entry, isRegeneration ? planIndexOf(request) : index + 1),
  )
  // If `direct_batch` wants 4 images and 3 arrive, the 3 are saved first and only then does this
  // throw, so they are kept.
  if (saved.length < expected) {
    throw new Error(`本地模型返回 ${saved.length} 张图片，预期 ${expected} 张。`)
  }
  return saved
}

/**
 * Sends the requests in turn, because one answer may hold several images and so lowers what the
 * next may add. With `maxImages` 3 and three entries, a first answer of 2 images leaves 1 for the
 * second entry, and the third is not sent.
 */
async function generateOneByOne(
  request: LocalImageRequest,
  input: Omit<GenerationInput, 'entry'>,
  entries: readonly ImageRequestEntry[],
  maxImages: number,
  save: SaveImage,
): Promise<LocalGeneration[]> {
  const planIndex = planIndexOf(request)
  const saved: LocalGeneration[] = []
  for (const entry of entries) {
    const remaining = maxImages - saved.length
    if (remaining === 0) break
    const artifacts = await requestImages(singleRequest({ ...input, entry }), remaining)
    // Thrown as a `DefiniteFailure` here because `runImageTask` no longer converts errors once a
    // request has started.
    if (artifacts.length === 0) throw new DefiniteFailure('本地模型没有返回可保存的图片。')
    saved.push(...(await saveArtifacts(artifacts, (artifact) => save(artifact, entry, planIndex))))
  }
  return saved
}

/**
 * Called once per job, so that its images share one `regenerationBatchId`: the one in the request,
 * or a new UUID if that is missing or empty. Plain generations store an empty id.
 */
function imageSaver(
  request: LocalImageRequest,
  profile: ImageModelProfileRecord,
  savedImages: SavedImageStore,
): SaveImage {
  const kind = request.kind === 'prompt_regeneration' ? request.kind : 'generation'
  const regenerationBatchId =
    kind === 'prompt_regeneration' ? request.regenerationBatchId || randomUUID() : ''
  return (artifact, entry, planIndex) =>
    savedImages.saveArtifact(artifact, {
      projectId: request.projectId ?? '',
      profileId: profile.id,
      profileName: profile.name,
      modelId: profile.modelId,
      prompt: entry.prompt,
      displayPrompt: entry.prompt,
      kind,
      sourceImageId: '',
      regenerationBatchId,
      regenerationMode: request.regenerationMode ?? 'single',
      planIndex,
      imagePlanSize: entry.imagePlanSize,
      resolvedImageSize: entry.resolvedImageSize,
      imageSizeSource: entry.imageSizeSource,
    })
}

/**
 * A missing, zero or negative index becomes 1, while 3 stays 3.
 */
function planIndexOf({ planIndex }: LocalImageRequest): number {
  return Math.max(1, planIndex ?? 1)
}
