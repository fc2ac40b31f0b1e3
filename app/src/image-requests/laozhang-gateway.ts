// This gateway uses the same API, but accepts a size for only one model and limits its edges.
const LAOZHANG_GPT_IMAGE_MAX_EDGE = 3840

export function isLaozhangGptImageModel(model: { baseUrl: string; modelId: string }): boolean {
  const { baseUrl, modelId } = model
  return baseUrl.toLowerCase().includes('laozhang') && modelId.toLowerCase().includes('gpt-image')
}

function laozhangGptImageSupportsSize(modelId: string): boolean {
  return modelId.toLowerCase().includes('gpt-image-2-vip')
}

/** Scales a "WxH" size down to the gateway's limit. Other values pass through. */
function laozhangGptImageRequestSize(size: string): string {
  const edges = /^(\d+)x(\d+)$/.exec(size)
  if (!edges) return size
  const [width, height] = [Number(edges[1]), Number(edges[2])]
  const scale = Math.min(1, LAOZHANG_GPT_IMAGE_MAX_EDGE / Math.max(width, height))
  const shrink = (edge: number) => (scale < 1 ? Math.max(1, Math.round(edge * scale)) : edge)
  return `${shrink(width)}x${shrink(height)}`
}

/** Updates the size mentioned in the prompt to the size actually requested. */
function laozhangGptImagePrompt(
  prompt: string,
  requestedSize: string,
  effectiveSize: string,
  workflowManifestSha256: string | undefined,
): string {
  if (workflowManifestSha256) return prompt
  if (!requestedSize || !effectiveSize || requestedSize === effectiveSize) return prompt
  return prompt.includes(requestedSize)
    ? prompt.replace(requestedSize, () => effectiveSize)
    : `${prompt} 按${effectiveSize}输出，保持原长宽比例。`
}

/** Adapts a request's size and prompt to the gateway. */
export function laozhangGptImageRequest(request: {
  modelId: string
  prompt: string
  size: string
  workflowManifestSha256?: string
}): { prompt: string; size: string } {
  const { modelId, prompt, workflowManifestSha256 } = request
  const size = laozhangGptImageSupportsSize(modelId)
    ? laozhangGptImageRequestSize(request.size)
    : ''
  return {
    size,
    prompt: laozhangGptImagePrompt(prompt, request.size, size, workflowManifestSha256),
  }
}
