/*
 * Sends the image to revise, the user's prompt and the optional screenshot to the model's edits
 * endpoint, and saves what comes back. The source, texts, screenshot and folder are settled before
 * the request, so that a problem in one of them ends the job without calling the model.
 */
import type { LocalGeneration, LocalImageRequest } from '../../../../contract/local-images'
import { imageRequestSize } from '../../image-requests/image-size-resolution'
import {
  isLaozhangGptImageModel,
  laozhangGptImageRequest,
} from '../../image-requests/laozhang-gateway'
import { modelEndpoint } from '../../image-requests/model-endpoint'
import { promptText } from '../../image-requests/request-entries'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'
import { annotationSnapshotFile } from './annotation-snapshot'
import type { ExecutionDeps } from './execution-deps'
import { imageForm } from './image-form'
import { requestImages } from './request-images'
import { localRevisionSource } from './revision-source'
import { saveArtifacts } from './save-artifacts'
import { usableModel } from './usable-model'

/** Revises one image from the user's prompt and optional annotated screenshot. */
export async function executeLocalRevision(
  request: LocalImageRequest,
  profile: ImageModelProfileRecord,
  deps: ExecutionDeps,
): Promise<{ items: LocalGeneration[] }> {
  const { apiKey } = usableModel(profile, deps.models)
  const source = await localRevisionSource(request, deps)
  const texts = requestTexts(request, profile)
  const snapshot = annotationSnapshotFile(request.annotationSnapshot)
  // An empty project id falls back as well: to the project of the saved source, or to `local` when
  // the source came as a data URL.
  const projectId = request.projectId || source.projectId
  await deps.savedImages.prepareFolder(projectId)

  // Both files go under the form field `image`, the source ahead of the screenshot.
  const artifacts = await requestImages({
    url: modelEndpoint(profile.baseUrl, '/v1/images/edits'),
    apiKey,
    body: imageForm(texts, snapshot ? [source, snapshot] : [source]),
  })
  if (artifacts.length === 0) throw new Error('本地模型没有返回可保存的修改图。')

  // No maximum was passed to `requestImages`, so each image that it returns is saved, with the
  // same source id and plan index.
  const items = await saveArtifacts(artifacts, (artifact) =>
    deps.savedImages.saveArtifact(artifact, {
      projectId,
      profileId: profile.id,
      profileName: profile.name,
      modelId: profile.modelId,
      prompt: texts.prompt,
      displayPrompt: request.displayPrompt?.trim() || texts.prompt,
      kind: 'revision',
      sourceImageId: source.sourceImageId,
      regenerationBatchId: '',
      regenerationMode: '',
      planIndex: source.planIndex,
      imagePlanSize: '',
      resolvedImageSize: '',
      imageSizeSource: 'omitted',
    }),
  )
  return { items }
}

/**
 * Builds the text fields of the form. `imageForm` drops empty ones, so an empty size is not sent.
 * The prompt returned here is also the one stored with the saved images.
 */
function requestTexts(
  request: LocalImageRequest,
  profile: ImageModelProfileRecord,
): { prompt: string } & Record<string, string> {
  const { workflowManifestSha256 } = request
  const { modelId } = profile
  const prompt = promptText(request.prompt, workflowManifestSha256)
  if (!prompt.trim()) throw new Error('请输入图片修改提示词。')
  const size = imageRequestSize(request, profile)
  // This gateway gets its own prompt and size, and neither `n` nor `response_format`.
  if (isLaozhangGptImageModel(profile)) {
    const sent = laozhangGptImageRequest({ modelId, prompt, size, workflowManifestSha256 })
    return { model: modelId, prompt: sent.prompt, size: sent.size }
  }
  return { model: modelId, prompt, size, n: '1', response_format: 'b64_json' }
}
