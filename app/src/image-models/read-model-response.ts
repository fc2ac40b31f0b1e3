import { readLimited } from '../service/response-body'

/** A 4096 × 4096 image takes at most 86 MB in base64, and a response may hold several. */
const MAX_RESPONSE_BYTES = 256 * 1024 * 1024

/** Reads the body of a response from a model service or of an image that it links to. */
export async function readModelResponse(response: Response): Promise<Buffer> {
  const bytes = await readLimited(response, MAX_RESPONSE_BYTES)
  if (bytes.length > MAX_RESPONSE_BYTES)
    throw new Error('模型服务返回的内容超过 256 MB，无法读取。')
  return bytes
}
