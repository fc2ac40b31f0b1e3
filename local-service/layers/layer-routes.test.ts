/*
 * Tests the layer service through its route handlers, without an HTTP server. `call` finds the
 * route, runs its handler and turns thrown errors into responses. Each test works in its own
 * temporary folder, and opening the service again on that folder shows what was persisted.
 * Separations are moved on by hand: one step takes them from queued to running, a second one
 * finishes them.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PNG } from 'pngjs'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { findRoute } from '../http/find-route'
import type { Route } from '../http/route'
import { errorResponse } from '../http/send-response'
import { drawImage } from '../images/draw-image'
import type { ImageRecipe } from '../images/image-recipe'
import { openCollection } from '../records/collection'
import { createLayerService, type LayerService } from './layer-routes'

/**
 * With an empty headline the poster shows its own text, which the tests below look for.
 */
const recipe: ImageRecipe = {
  poster: 'persimmon-cover',
  width: 432,
  height: 576,
  headline: '',
  version: 1,
}
const source = { kind: 'variant', id: 'variant-1' }

let folder: string
let service: LayerService

beforeEach(() => {
  // The tests open the same source as the same user, so a shared folder would hand one test the
  // document of another.
  folder = mkdtempSync(join(tmpdir(), 'orvanta-layers-'))
  service = open()
})

afterEach(() => rmSync(folder, { recursive: true, force: true }))

function open(): LayerService {
  return createLayerService({
    folder,
    projects: openCollection(join(folder, 'projects.json')),
    // Answers any owner, kind and id with the same image. The recipe marks it as rendered by the
    // service, and without a project id no project gets linked.
    findSourceImage: async () => ({
      bytes: await drawImage(recipe),
      mimeType: 'image/png',
      projectId: null,
      recipe,
    }),
  })
}

async function call(method: Route['method'], url: string, body: object = {}) {
  // `URL` needs an absolute address; the host is a dummy and is dropped.
  const { pathname: path, searchParams: query } = new URL(url, 'http://service')
  // Lies outside the caught call below, so a mistyped path fails the test instead of turning into
  // an error response.
  const { route, params } = findRoute(service.routes, method, path)!
  const request = { method, path, params, query, headers: {}, userId: 'lin' }
  // Some handlers throw directly instead of returning a promise. The async wrapper turns both into
  // rejections, which `catch` then handles.
  const work = async () => route.handle({ ...request, body: Buffer.from(JSON.stringify(body)) })
  // biome-ignore lint/suspicious/noExplicitAny: responses are untyped JSON, as a client sees them.
  return (await work().catch(errorResponse)) as any
}

/**
 * Opens the same document on repeated calls. In the result, `document` is the body with its nodes,
 * while `revision` and `id` belong to the record.
 */
async function openDocument() {
  const { data } = await call('POST', '/api/v2/layer-documents', { source })
  return { ...data.document, path: `/api/v2/layer-documents/${data.document.id}` }
}

function pngUrl(bytes: Buffer): string {
  return `data:image/png;base64,${bytes.toString('base64')}`
}

it('persists a save and rejects one based on an older revision', async () => {
  const { path, revision, document } = await openDocument()
  const renamed = {
    ...document,
    nodes: document.nodes.map((node: object) => ({ ...node, name: '改过' })),
  }
  const saved = await call('PATCH', path, { base_revision: revision, document: renamed })
  expect(saved.data.document.revision).toBe(revision + 1)
  // Sends the revision that the first save has already replaced.
  expect(await call('PATCH', path, { base_revision: revision, document })).toMatchObject({
    status: 409,
  })

  // A second service on the same folder has to read the name from disk, not from the first one's
  // memory.
  service = open()
  expect((await openDocument()).document.nodes[0].name).toBe('改过')
})

it('seeds a separated document with the given layers and their images', async () => {
  // The canvas expected below takes its size from this image.
  const image = pngUrl(PNG.sync.write(new PNG({ width: 4, height: 3 })))
  const { id } = await service.seedDocument(
    { ownerId: 'lin', projectId: 'project' },
    {
      image,
      separated: true,
      nodes: [
        { id: 'photo', type: 'image', image },
        { id: 'title', type: 'text', recognition: { source: 'vision' } },
      ],
    },
  )
  const { document } = (await call('GET', `/api/v2/layer-documents/${id}`)).data
  expect(document).toMatchObject({
    canvas: { width: 4, height: 3 },
    stable_separation_id: expect.any(String),
  })
  // The first three nodes are the background and the two groups; the seeded layers follow in the
  // order given.
  const [photo, title] = document.document.nodes.slice(3)
  expect([photo.parent_id, title.parent_id]).toEqual(['group-user-overlay', 'group-ai-text'])
  expect(await call('GET', `/api/v2/layer-assets/${photo.asset_id}/content`)).not.toHaveProperty(
    'error',
  )
})

it('separates a rendered image into texts and background', async () => {
  const { path, id, revision } = await openDocument()
  const started = await call('POST', `${path}/separation`)
  // Starting a separation leaves the revision alone. Its result raises it by one, as checked after
  // the second step.
  expect(started.data.document).toMatchObject({ status: 'separating', revision })
  expect((await service.stepSeparation(id)).active_separation?.status).toBe('running')
  await service.stepSeparation(id)

  const { data } = await call('GET', path)
  const { document, clean_background_url, stable_separation_id } = data.document
  expect(data.document).toMatchObject({ status: 'ready', revision: revision + 1 })
  // The stable id is that of the run whose result the document now holds.
  expect(stable_separation_id).toBe(started.data.document.active_separation.id)
  expect(document.nodes.filter((node: { type: string }) => node.type === 'text')).toMatchObject([
    { text: '柿柿如意', font: { family: 'Noto Serif SC', weight: 900, size: 64 }, fill: '#F4E6C6' },
    { text: '秋日限定礼盒', writing_mode: 'vertical_columns' },
    { text: '自然晾晒', needs_review: true, text_fit: 'pending' },
    { text: '四十天' },
  ])
  const background = PNG.sync.read((await call('GET', clean_background_url)).body)
  expect(background).toMatchObject({ width: recipe.width, height: recipe.height })
})

it('applies injected flaws to one result; retrying a partial failure yields a new result id', async () => {
  const { path, id } = await openDocument()
  // Runs a started separation to its end and picks one text, so that both results can be compared
  // on the same layer.
  const finish = async () => {
    await service.stepSeparation(id)
    const result = await service.stepSeparation(id)
    return { ...result, text: result.document.nodes.find(({ text }) => text === '四十天') }
  }
  service.spoilNextSeparation({
    fill: '#0000ff',
    sizeFactor: 2,
    recognitionSource: 'ocr',
    needsReview: false,
    partialFailure: true,
  })
  await call('POST', `${path}/separation`)
  const spoiled = await finish()
  // The flaws were used up by the first result, so this run gives the reference values, such as
  // the font size that the spoiled text doubles.
  await call('POST', `/api/v2/layer-separations/${spoiled.active_separation!.id}/retry`)
  const sound = await finish()

  expect(spoiled.active_separation?.status).toBe('partial_failed')
  expect(spoiled.text).toMatchObject({
    fill: '#0000FF',
    color_check: { original_fill: '#0000FF' },
    font: { size: 2 * sound.text!.font!.size! },
    recognition: { source: 'ocr' },
    needs_review: false,
  })
  expect(sound.active_separation).toMatchObject({ status: 'succeeded', attempt_count: 2 })
  expect(sound.stable_separation_id).not.toBe(spoiled.stable_separation_id)
})

it('keeps a painted-over text in the background and rejects a retry after the source changed', async () => {
  const { path, id, revision } = await openDocument()
  await call('POST', `${path}/separation`)
  // A failed run no longer counts as separating, so the source change below is accepted. The
  // revision from the start is still current, too.
  const failed = service.failSeparation(id).active_separation!

  const painted = PNG.sync.read(await drawImage(recipe))
  const white = PNG.sync.read(await drawImage(recipe))
  // Fills the alpha channel as well, so the patch is opaque white.
  white.data.fill(255)
  // Paint over the two short lines at the top left.
  PNG.bitblt(white, painted, 0, 0, 150, 110, 0, 0)
  const change = { base_revision: revision, data_url: pngUrl(PNG.sync.write(painted)) }
  expect(
    (await call('POST', `${path}/source-applications`, change)).data.application,
  ).toMatchObject({ is_current: true })
  // A retry is bound to the image its run began with, so it is refused, while the new separation
  // below is allowed.
  expect(await call('POST', `/api/v2/layer-separations/${failed.id}/retry`)).toMatchObject({
    status: 409,
    error: { code: 'CONFLICT', message: '模型、提示词或原图已变化，请重新发起完整分离。' },
  })

  await call('POST', `${path}/separation`)
  await service.stepSeparation(id)
  const { document, clean_background_url } = await service.stepSeparation(id)
  const texts = document.nodes.filter((node) => node.type === 'text')
  // The two lines under the white patch are no longer reported as texts.
  expect(texts.map((node) => node.text)).toEqual(['柿柿如意', '秋日限定礼盒'])
  const background = PNG.sync.read((await call('GET', clean_background_url!)).body)
  // The red, green and blue of the top left pixel, which lies in the patch. White shows that the
  // background was made from the painted image, not from the recipe.
  expect([...background.data.subarray(0, 3)]).toEqual([255, 255, 255])
})

it('offers an export as a download', async () => {
  const { path } = await openDocument()
  const image = await drawImage(recipe)
  const { data } = await call('POST', `${path}/exports`, {
    format: 'png',
    data_url: pngUrl(image),
  })
  // The URL carries `download=1`, which is what makes the response an attachment.
  const file = await call('GET', data.export.download_url)
  // Compares bytes, so the export must be stored as sent, without encoding it again.
  expect(file.body.equals(image)).toBe(true)
  expect(file.headers['Content-Disposition']).toBe(
    `attachment; filename="orvanta-layer-${data.export.id}.png"`,
  )
})
