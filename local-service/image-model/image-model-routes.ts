import { createHash } from 'node:crypto'
import { jsonBody } from '../http/read-body'
import { readMultipart } from '../http/read-multipart'
import { notFound, Refusal } from '../http/refusal'
import type { Route, ServiceAnswer, ServiceRequest } from '../http/route'
import type { PictureRecipe } from '../picture'
import { newId } from '../records/new-id'
import type { DrawPicture } from '../variants/variant-picture'
import { quotedHeadline } from '../workflow/headline'
import { posterPlan } from '../workflow/poster-plans'
import { requestedSize } from './requested-size'

const MODELS = ['poster-image-1', 'poster-image-1-batch']
const MAX_BATCH = 9

/** An image model as other services offer it too; any key will do. */
export function imageModelRoutes(draw: DrawPicture, apiUrl: string): Route[] {
  /** Pictures behind an address, and what the model's own pictures were drawn from. */
  const files = new Map<string, Buffer>()
  const recipes = new Map<string, PictureRecipe>()
  let requests = 0

  return [
    {
      method: 'GET',
      pattern: '/v1/models',
      handle: () =>
        plainJson({ object: 'list', data: MODELS.map((id) => ({ id, object: 'model' })) }),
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

  async function generate(request: ServiceRequest): Promise<ServiceAnswer> {
    const body = jsonBody(request)
    const prompt = checkedPrompt(body.model, body.prompt)
    const options = body.sequential_image_generation_options as { max_images?: number } | undefined
    const isBatch = body.sequential_image_generation === 'auto'
    const count = Math.min(MAX_BATCH, Number(isBatch ? options?.max_images : body.n) || 1)
    const drawn = Array.from({ length: count }, () => {
      requests += 1
      return drawKnown({
        ...requestedSize(body.size),
        poster: posterPlan(requests).poster,
        headline: quotedHeadline(prompt),
        version: 1 + Math.floor((requests - 1) / 4),
      })
    })
    return answerWith(await Promise.all(drawn), body.response_format)
  }

  async function edit({ headers, body }: ServiceRequest): Promise<ServiceAnswer> {
    const parts = readMultipart(headers['content-type'], body) ?? []
    const field = (name: string) => parts.find((part) => part.name === name)?.bytes.toString('utf8')
    const source = parts.find((part) => part.name === 'image')
    const prompt = checkedPrompt(field('model'), field('prompt'))
    if (!source) throw new Refusal(400, 'image_missing', 'image is required.')

    const known = recipes.get(digest(source.bytes))
    const picture = await drawKnown({
      ...requestedSize(field('size')),
      poster: known?.poster ?? posterPlan(1).poster,
      headline: quotedHeadline(prompt) || known?.headline || '',
      version: (known?.version ?? 1) + 1,
    })
    return answerWith([picture], field('response_format'))
  }

  async function drawKnown(recipe: PictureRecipe): Promise<Buffer> {
    const picture = await draw(recipe)
    recipes.set(digest(picture), recipe)
    return picture
  }

  function answerWith(pictures: Buffer[], format: unknown): ServiceAnswer {
    const data = pictures.map((picture) => {
      if (format !== 'url') return { b64_json: picture.toString('base64'), mime_type: 'image/png' }
      const id = newId('file')
      files.set(id, picture)
      return { url: `${apiUrl}/v1/files/${id}` }
    })
    return plainJson({ created: Math.floor(Date.now() / 1000), data })
  }
}

function checkedPrompt(model: unknown, prompt: unknown): string {
  if (!model) throw new Refusal(400, 'model_missing', 'model is required.')
  if (typeof prompt !== 'string' || !prompt.trim()) {
    throw new Refusal(400, 'prompt_missing', 'prompt is required.')
  }
  return prompt
}

function digest(bytes: Buffer): string {
  return createHash('sha256').update(bytes).digest('hex')
}

function plainJson(value: unknown): ServiceAnswer {
  return { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(value) }
}
