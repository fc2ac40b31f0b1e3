import { hasImageSignature } from '../../files/image-signature'
import { fetchModelJson, type ModelRequest } from '../../image-models/fetch-model-json'
import { extractImageArtifacts, type ImageArtifact } from '../../image-requests/model-response'
import { parseUrl } from '../../settings/parse-url'
import { expectImageArtifacts, markImageRequestStarted } from './image-task'

const LOCAL_IMAGE_GENERATION_TIMEOUT_MS = 300_000
const LOCAL_IMAGE_GENERATION_TIMEOUT_MESSAGE =
  '本机图片模型生成超时（5 分钟）。请检查模型服务或网络代理后重试。'
/** Enough base64 characters for any image signature. */
const HEAD_LENGTH = 64
const HAS_SCHEME = /^[a-z][a-z\d+.-]*:/i

/** Sends a model request for the current item and returns up to `maxImages` images. */
export async function requestImages(
  request: ModelRequest,
  maxImages = Number.POSITIVE_INFINITY,
): Promise<ImageArtifact[]> {
  markImageRequestStarted()
  const result = await fetchModelJson(request, {
    timeoutMs: LOCAL_IMAGE_GENERATION_TIMEOUT_MS,
    timeoutMessage: LOCAL_IMAGE_GENERATION_TIMEOUT_MESSAGE,
  })
  const artifacts = extractImageArtifacts(result).filter(mayBeImage).slice(0, maxImages)
  expectImageArtifacts(artifacts.length)
  return artifacts.map((artifact) => resolveLink(artifact, request.url))
}

/** Some services link to an image by its path only. An invalid link fails when it is downloaded. */
function resolveLink(artifact: ImageArtifact, requestUrl: string): ImageArtifact {
  // An absolute URL may be a data URL of many megabytes, which is slow to parse.
  if (artifact.kind === 'base64' || HAS_SCHEME.test(artifact.value)) return artifact
  const url = parseUrl(artifact.value, requestUrl)
  return url ? { ...artifact, value: url.href } : artifact
}

/** A URL's content is checked later, when it is downloaded. */
function mayBeImage({ kind, value }: ImageArtifact): boolean {
  return kind === 'url' || hasImageSignature(Buffer.from(value.slice(0, HEAD_LENGTH), 'base64'))
}
