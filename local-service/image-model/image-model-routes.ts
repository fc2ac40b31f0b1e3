/*
 * Draws images for generation and edit requests and returns them as base64 or as links. The recipe
 * of each drawn image is stored under the digest of its bytes, which lets an edit recover the
 * poster, headline and version when a client sends the same file back. An image that was encoded
 * again has another digest and counts as unknown. Linked files stay in memory, so their links last
 * only as long as these routes.
 */
import { createHash } from 'node:crypto'
import { HttpError, notFound } from '../http/http-error'
import { jsonBody } from '../http/read-body'
import { readFormData } from '../http/read-form-data'
import type { Route, ServiceRequest, ServiceResponse } from '../http/route'
import type { ImageRecipe } from '../images/image-recipe'
import { readImageSize } from '../layers/read-image'
import type { Collection } from '../records/collection'
import { newId } from '../records/new-id'
import type { DrawImage } from '../variants/variant-image'
import { quotedHeadline } from '../workflow/headline'
import { posterPlan } from '../workflow/poster-plans'
import type { DrawnImage } from './drawn-image'
import { requestedSize, revisedSize } from './requested-size'

const MODELS = ['poster-image-1', 'poster-image-1-batch']
const MAX_BATCH = 9

/** A stand-in for a third-party image model API. Accepts any key. */
export function imageModelRoutes(
  draw: DrawImage,
  drawnImages: Collection<DrawnImage>,
  apiUrl: string,
): Route[] {
  /** The images that responses link to by URL, keyed by file id. */
  const files = new Map<string, Buffer>()
  // Counts drawn images, not HTTP calls: a batch of three adds three.
  let requests = 0

  return [
    {
      method: 'GET',
      pattern: '/v1/models',
      handle: () =>
        jsonResponse({ object: 'list', data: MODELS.map((id) => ({ id, object: 'model' })) }),
    },
    { method: 'POST', pattern: '/v1/images/generations', handle: generate },
    { method: 'POST', pattern: '/v1/images/edits', handle: edit },
    {
      method: 'GET',
      pattern: '/v1/files/:id',
      handle({ params }) {
        const body = files.get(params.id!)
        if (!body) throw notFound('这张图片')
        return { headers: { 'Content-Type': 'image/png' }, body }
      },
    },
  ]

  async function generate(request: ServiceRequest): Promise<ServiceResponse> {
    const body = jsonBody(request)
    const prompt = requirePrompt(body.model, body.prompt)
    const options = body.sequential_image_generation_options as { max_images?: number } | undefined
    const isBatch = body.sequential_image_generation === 'auto'
    // The batch option counts only in 'auto' mode; otherwise `n` does. A missing, zero or
    // non-numeric count becomes 1, and 12 is cut to 9.
    const count = Math.min(MAX_BATCH, Number(isBatch ? options?.max_images : body.n) || 1)
    // The counter picks the poster and the version: images 1 to 4 get version 1, and image 5 gets
    // 1 + floor(4 / 4) = 2. Each recipe is complete before drawing first waits, so numbers follow
    // the order in the batch.
    const drawn = Array.from({ length: count }, () => {
      requests += 1
      return drawAndRemember({
        ...requestedSize(body.size),
        poster: posterPlan(requests).poster,
        headline: quotedHeadline(prompt),
        version: 1 + Math.floor((requests - 1) / 4),
      })
    })
    return imagesResponse(await Promise.all(drawn), body.response_format)
  }

  // A body that is not a valid form leaves the fields undefined and so ends in the missing-model
  // error.
  async function edit({ headers, body }: ServiceRequest): Promise<ServiceResponse> {
    const form = await readFormData(headers, body)
    const field = (name: string) => form?.get(name)
    const source = field('image')
    const prompt = requirePrompt(field('model'), field('prompt'))
    if (!(source instanceof File)) throw new HttpError(400, 'image_missing', 'image is required.')

    const sourceBytes = Buffer.from(await source.arrayBuffer())
    const known = drawnImages.get(digest(sourceBytes))?.recipe
    // An unknown image starts from the first plan's poster and counts as version 1, so its edit is
    // version 2. A headline quoted in the new prompt wins over the remembered one.
    const image = await drawAndRemember({
      ...revisedSize(field('size'), readImageSize(sourceBytes)),
      poster: known?.poster ?? posterPlan(1).poster,
      headline: quotedHeadline(prompt) || known?.headline || '',
      version: (known?.version ?? 1) + 1,
    })
    return imagesResponse([image], field('response_format'))
  }

  // Stores the recipe before the image is returned, so a client can send the image back at once.
  async function drawAndRemember(recipe: ImageRecipe): Promise<Buffer> {
    const image = await draw(recipe)
    drawnImages.put({ id: digest(image), recipe })
    return image
  }

  // Any format other than 'url', including none, gives base64.
  function imagesResponse(images: Buffer[], format: unknown): ServiceResponse {
    const data = images.map((image) => {
      if (format !== 'url') return { b64_json: image.toString('base64'), mime_type: 'image/png' }
      const id = newId('file')
      files.set(id, image)
      return { url: `${apiUrl}/v1/files/${id}` }
    })
    return jsonResponse({ created: Math.floor(Date.now() / 1000), data })
  }
}

/**
 * Takes unknown values because they come from JSON or a form; a file sent as the prompt is refused
 * like a blank one. The prompt is returned untrimmed.
 */
function requirePrompt(model: unknown, prompt: unknown): string {
  if (!model) throw new HttpError(400, 'model_missing', 'model is required.')
  if (typeof prompt !== 'string' || !prompt.trim()) {
    throw new HttpError(400, 'prompt_missing', 'prompt is required.')
  }
  return prompt
}

function digest(bytes: Buffer): string {
  return createHash('sha256').update(bytes).digest('hex')
}

/**
 * Uses a raw body to keep the `{data, error}` envelope off these responses.
 */
function jsonResponse(value: unknown): ServiceResponse {
  return { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(value) }
}
