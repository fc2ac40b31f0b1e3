/*
 * Exercises the image endpoints over HTTP against one service that the tests share, and uses its
 * control object to inspect, hold and step the work. Recorded requests are shared as well, so a
 * test that counts calls to a path depends on which tests ran before it.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type LocalService, startLocalService } from '../start-local-service'

let service: LocalService

beforeAll(async () => {
  service = await startLocalService({ apiPort: 0, webPort: 0 })
})

afterAll(() => service.close())

/**
 * Sends no session cookie. A form goes out unchanged so that `fetch` sets the multipart boundary
 * itself.
 */
async function post(path: string, body: unknown) {
  const isForm = body instanceof FormData
  const response = await fetch(service.apiUrl + path, {
    method: 'POST',
    body: isForm ? body : JSON.stringify(body),
  })
  return response.json()
}

/**
 * A PNG stores width and height as big-endian integers at bytes 16 and 20, after the 8-byte
 * signature and the header chunk's length and type.
 */
const sizeOf = (png: Buffer) => [png.readUInt32BE(16), png.readUInt32BE(20)]

it('generates images of the requested size, and edits keep their proportions', async () => {
  const request = { model: 'poster-image-1', prompt: '标题“春茶”', size: '96x128' }
  const single = await post('/v1/images/generations', { ...request, response_format: 'b64_json' })
  const image = Buffer.from(single.data[0].b64_json, 'base64')
  expect(sizeOf(image)).toEqual([96, 128])

  const batch = await post('/v1/images/generations', {
    ...request,
    response_format: 'url',
    sequential_image_generation: 'auto',
    sequential_image_generation_options: { max_images: 2 },
  })
  expect(batch.data).toHaveLength(2)
  // Fetches the second link, which shows that each image of a batch has its own file.
  const file = await fetch(batch.data[1].url)
  expect(sizeOf(Buffer.from(await file.arrayBuffer()))).toEqual([96, 128])

  const form = new FormData()
  form.append('model', request.model)
  form.append('prompt', request.prompt)
  form.append('image', new Blob([image], { type: 'image/png' }), '候选图.png')
  // The form has no size, so the edit must take 96 by 128 from the uploaded image.
  const edited = await post('/v1/images/edits', form)
  expect(edited.data[0].b64_json).not.toBe(single.data[0].b64_json)
  expect(sizeOf(Buffer.from(edited.data[0].b64_json, 'base64'))).toEqual([96, 128])
  // The recorded body lists form parts, and the Chinese file name checks that it is decoded as
  // UTF-8.
  expect(service.control.requests({ path: '/v1/images/edits' })[0]?.body).toContainEqual({
    name: 'image',
    fileName: '候选图.png',
    mimeType: 'image/png',
    base64: image.toString('base64'),
  })
})

it('finds the texts of a generated image that is uploaded', async () => {
  const { control, apiUrl } = service
  const request = { model: 'poster-image-1', prompt: '标题“春茶”', size: '432x576' }
  const { data } = await post('/v1/images/generations', request)
  const form = new FormData()
  form.append('asset_type', 'desktop_local_generation')
  // The bytes are uploaded exactly as received, because the recipe is found by their digest.
  form.append('file', new Blob([Buffer.from(data[0].b64_json, 'base64')], { type: 'image/png' }))
  const Cookie = Object.entries(control.createSession())
    .map((cookie) => cookie.join('='))
    .join('; ')
  const send = async (path: string, body: BodyInit) => {
    const response = await fetch(apiUrl + path, { method: 'POST', headers: { Cookie }, body })
    return (await response.json()).data
  }
  const { asset } = await send('/api/assets', form)
  const source = { kind: 'asset', id: asset.id }
  const { document } = await send('/api/v2/layer-documents', JSON.stringify({ source }))
  await send(`/api/v2/layer-documents/${document.id}/separation`, '{}')
  // The separation advances only when stepped here; the text is expected after the second step.
  await control.stepSeparation(document.id)
  const separated = await control.stepSeparation(document.id)
  expect(separated.document.nodes.map(({ text }) => text)).toContain('春茶')
})

it('holds a response until it is released', async () => {
  const { control, apiUrl } = service
  const release = control.holdNext({ path: '/v1/models' })
  const completed: string[] = []
  const held = fetch(`${apiUrl}/v1/models?held`).then(() => completed.push('held'))
  // Waits until the held request has arrived, or the free one could be caught by `holdNext`
  // instead. The count of one requires that no earlier test called this path.
  await vi.waitFor(() => expect(control.requests({ path: '/v1/models' })).toHaveLength(1))
  await fetch(`${apiUrl}/v1/models`).then(() => completed.push('free'))
  release()
  await held
  // The second request finishes first, which shows that the hold applies to a single request and
  // does not block others on the path.
  expect(completed).toEqual(['free', 'held'])
})
