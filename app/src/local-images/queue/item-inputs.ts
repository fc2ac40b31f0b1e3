import type { LocalImageKind, LocalImageRequest } from '../../../../contract/local-images'

const INPUT_FIELDS = [
  'projectId',
  'profileId',
  'projectAssets',
  'imagePlanAssets',
  'workflowManifestSha256',
  'prompts',
  'imagePlanSizes',
  'targetImageCount',
  'size',
  'resolutionTier',
  'autoAspectRatio',
  'kind',
  'regenerationMode',
  'regenerationBatchId',
  'planIndex',
  'sourceImageId',
  'sourceImageUrl',
  'sourceImageDataUrl',
  'sourceImageFileName',
  'sourceImageMimeType',
  'prompt',
  'displayPrompt',
  'feedback',
  'annotationSnapshot',
  'sourceVariantId',
] as const satisfies readonly (keyof LocalImageRequest)[]

/** Splits a request into item inputs: one per image, or one for a whole batch. */
export function itemInputs(
  request: LocalImageRequest,
  profileId: string,
  kind: LocalImageKind,
): LocalImageRequest[] {
  const kept = { ...keepInputFields(request), profileId }
  const prompts = Array.isArray(kept.prompts) ? kept.prompts : []
  const assetsOfPlan = (index: number) => kept.imagePlanAssets?.[index] ?? kept.projectAssets
  const isBatch = kind !== 'revision' && isBatchMode(kept)

  const count =
    kind === 'revision' || isBatch
      ? 1
      : Math.floor(Math.min(prompts.length, kept.targetImageCount || prompts.length))
  if (!(count >= 1)) throw new Error('缺少服务器提案生成的图片提示词。')
  if (count === 1) {
    const sent = isBatch ? prompts.slice(0, 1) : kept.prompts
    return [{ ...kept, prompts: sent, projectAssets: assetsOfPlan(0) }]
  }
  return Array.from({ length: count }, (_, index) => ({
    ...kept,
    prompts: prompts.slice(index, index + 1),
    projectAssets: assetsOfPlan(index),
    imagePlanSizes: [kept.imagePlanSizes?.[index] ?? ''],
    targetImageCount: 1,
    planIndex: index + 1,
  }))
}

/** Whether the model generates all images from one prompt in a single request. */
export function isBatchMode({ regenerationMode }: LocalImageRequest): boolean {
  return regenerationMode === 'direct_batch' || regenerationMode === 'direct_auto_batch'
}

function keepInputFields(request: LocalImageRequest): LocalImageRequest {
  const present = INPUT_FIELDS.filter((field) => request[field] !== undefined)
  return structuredClone(Object.fromEntries(present.map((field) => [field, request[field]])))
}
