import { setTimeout as delay } from 'node:timers/promises'
import { readModelResponse } from '../../image-models/read-model-response'
import type { ImageArtifact } from '../../image-requests/model-response'

const MAX_DOWNLOADS = 3
const REPEAT_AFTER_MS = 1_000

/** The image's bytes. A URL is fetched without the model's API key. */
export async function artifactToBuffer({ kind, value }: ImageArtifact): Promise<Buffer> {
  if (kind === 'base64') return Buffer.from(value, 'base64')
  for (let downloads = 1; ; downloads += 1) {
    try {
      return await download(value)
    } catch (error) {
      // The model has already billed the image, and only this response links to it.
      if (downloads === MAX_DOWNLOADS) throw error
      await delay(REPEAT_AFTER_MS)
    }
  }
}

async function download(url: string): Promise<Buffer> {
  const response = await fetch(url)
  if (!response.ok) {
    throw new Error(`无法下载本地模型返回的图片 URL（${response.status}）。`)
  }
  return readModelResponse(response)
}
