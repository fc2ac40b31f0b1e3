import type { LocalImageKind, LocalImageRequest } from '../../../../contract/local-images'

/** Splits a request into item inputs: one per image, or one for a whole batch. */
export function itemInputs(
  request: LocalImageRequest,
  profileId: string,
  kind: LocalImageKind,
): LocalImageRequest[] {
  const base = { ...structuredClone(request), profileId }
  const prompts = base.prompts ?? []
  const assetsOfPlan = (index: number) => base.imagePlanAssets?.[index] ?? base.projectAssets
  const isBatch = kind !== 'revision' && isBatchMode(base)

  const count =
    kind === 'revision' || isBatch
      ? 1
      : Math.floor(Math.min(prompts.length, base.targetImageCount || prompts.length))
  if (!(count >= 1)) throw new Error('缺少服务器提案生成的图片提示词。')
  if (count === 1) {
    const sent = isBatch ? prompts.slice(0, 1) : base.prompts
    return [{ ...base, prompts: sent, projectAssets: assetsOfPlan(0) }]
  }
  return Array.from({ length: count }, (_, index) => ({
    ...base,
    prompts: prompts.slice(index, index + 1),
    projectAssets: assetsOfPlan(index),
    imagePlanSizes: [base.imagePlanSizes?.[index] ?? ''],
    targetImageCount: 1,
    planIndex: index + 1,
  }))
}

/** Whether the model generates all images from one prompt in a single request. */
export function isBatchMode({ regenerationMode }: LocalImageRequest): boolean {
  return regenerationMode === 'direct_batch' || regenerationMode === 'direct_auto_batch'
}
