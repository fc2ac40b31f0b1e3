import { readModelResponse } from '../../image-models/read-model-response'
import type { ImageArtifact } from '../../image-requests/model-response'

/** The image's bytes. A URL is fetched without the model's API key. */
export async function artifactToBuffer({ kind, value }: ImageArtifact): Promise<Buffer> {
  if (kind === 'base64') return Buffer.from(value, 'base64')
  const response = await fetch(value)
  if (!response.ok) {
    throw new Error(`无法下载本地模型返回的图片 URL（${response.status}）。`)
  }
  return readModelResponse(response)
}
