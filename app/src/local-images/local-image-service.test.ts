/*
 * Runs the local image service against an HTTP server that plays the model, and checks what is
 * sent, what ends up on disk and which status the queue gives an item. `openImages` builds a
 * service on temporary folders with a stubbed account service; passing in folders that were used
 * before imitates a restart. Tests hold, break or delay the model's responses to steer the order
 * of events. The width of a generated PNG comes back in `returnedImageSize`, which tells the
 * images apart.
 */
import {
  appendFileSync,
  cpSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'
import { PNG } from 'pngjs'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ImageModelProfileInput } from '../../../contract/image-models'
import type { LocalImageRequest, RegenerationMode } from '../../../contract/local-images'
import { createImageModels } from '../image-models/create-image-models'
import { type ReceivedRequest, sendJson, serve } from '../testing/serve'
import { temporaryFolder } from '../testing/temporary-folder'
import { createLocalImageService } from './local-image-service'

/**
 * The width serves as a label: `image(5)` is reported as `5x1`.
 */
const image = (width: number) => PNG.sync.write(new PNG({ width, height: 1 })).toString('base64')
const dataUrl = (width: number) => `data:image/png;base64,${image(width)}`
const ANNA = { ok: true, status: 200, body: { data: { user: { id: 7 } } } }
const CAPABILITIES = { ok: true, status: 200, body: { data: { max_concurrent_image_requests: 4 } } }

interface Setup {
  baseUrl?: string
  profile?: ImageModelProfileInput
  userDataFolder?: string
  picturesFolder?: string
}

/** A local image service with a signed-in user and one model. */
function openImages(setup: Setup = {}) {
  const userDataFolder = setup.userDataFolder ?? temporaryFolder()
  const picturesFolder = setup.picturesFolder ?? temporaryFolder()
  // Encryption keeps the text as it is: `String` turns the stored buffer back into what was passed
  // in.
  const encryption = {
    isAvailable: () => true,
    encrypt: (text: string) => Buffer.from(text),
    decrypt: String,
  }
  const models = createImageModels({ userDataFolder, encryption, wakeQueue: () => {} })
  const { baseUrl = 'http://127.0.0.1:9', profile } = setup
  // The spread comes last, so a test's own profile replaces these values, such as `modelId`.
  models.saveProfile({ id: 'mine', modelId: 'flux', enabled: true, baseUrl, ...profile })
  models.setDefaultProfile('mine')
  const images = createLocalImageService({
    userDataFolder,
    picturesFolder: Promise.resolve(picturesFolder),
    models,
    service: {
      apiBaseUrl: () => 'https://api.example',
      // Any path but `/api/me` gets the capabilities, whose limit of 4 leaves room for items to
      // run side by side.
      request: async ({ path }) => (path === '/api/me' ? ANNA : CAPABILITIES),
      imageToDataUrl: async (url) => ({ dataUrl: url, mimeType: 'image/png', byteLength: 1 }),
    },
    onJobChanged: () => {},
  })
  onTestFinished(() => images.drain())
  return { images, models, userDataFolder, picturesFolder }
}

/** The URL followed by the JSON text or by the form's fields in order. */
function sent({ url, headers, body }: ReceivedRequest): unknown[] {
  // The body holds one character per byte; going back to bytes and decoding them as UTF-8 makes
  // prompts such as 海报 readable again. JSON is then compared as text, so the order of its keys
  // matters too.
  const text = Buffer.from(body, 'latin1').toString()
  if (headers['content-type'] === 'application/json') return [url, text]
  // A text part yields `name: value`. A part with a file name yields that name and its type in
  // place of the binary content. The last group stops at the end of the line, because `.` matches
  // no line break.
  const parts = text.matchAll(
    /name="(\w+)"(?:; filename="(.+)"\r\nContent-Type: (.+))?\r\n\r\n(.*)/g,
  )
  return [
    url,
    ...[...parts].map(
      ([, name, file, type, value]) => `${name}: ${file ? `${file}, ${type}` : value}`,
    ),
  ]
}

/**
 * The first file is PNG data under a `.HEIC` name and states no `mime_type`, yet it must be sent
 * as `image/png`. The PDF must not be sent to the model, so the expected requests contain one
 * reference image.
 */
const references = [
  { id: '1', url: dataUrl(1), file_name: '参考.HEIC' },
  { id: '2', url: 'https://files.example/brief.pdf', mime_type: 'application/pdf' },
]
/**
 * The spaces around the prompt must be gone from the request, as in the prompt of `revision`.
 */
const plan = { prompts: [' 海报 '], autoAspectRatio: true, imagePlanSizes: ['16:9'] }
const revision: LocalImageRequest = {
  kind: 'revision',
  prompt: ' 换成 4096x2304 ',
  sourceImageDataUrl: dataUrl(1),
  annotationSnapshot: { data_url: dataUrl(2) },
}
const json = (texts: string) => `{"model":"flux","prompt":"海报","watermark":false,${texts}}`

// Each row gives a title, a path added to the server's origin, profile changes, the request, and
// the expected URL and body. A base path that ends in `/v1` does not get a second one: `/api/v1/`
// leads to `/api/v1/images/generations`, but `/openai` to `/openai/v1/images/generations`. A 16:9
// plan at 2K becomes 2560x1440, and a request that names no size gets 1440x2560. Through the
// gateway, `gpt-image-2-vip` has 4096x2304 replaced by 3840x2160 in the prompt as well as in the
// size.
test.each<[string, string, ImageModelProfileInput, LocalImageRequest, unknown[]]>([
  [
    "the plan's size and the reference images",
    '',
    {},
    { ...plan, resolutionTier: '2K', projectAssets: references },
    [
      '/v1/images/generations',
      json(`"size":"2560x1440","n":1,"response_format":"b64_json","image":["${dataUrl(1)}"]`),
    ],
  ],
  [
    'the tier instead of a size, with batching disabled',
    '/api/v1/',
    {
      supportsSequentialImageGeneration: true,
      parseAutoSizeFromImagePlan: false,
      sendAutoAspectResolutionAsSize: true,
    },
    { ...plan, resolutionTier: '4k' },
    [
      '/api/v1/images/generations',
      json(
        '"size":"4K","n":1,"response_format":"b64_json","sequential_image_generation":"disabled"',
      ),
    ],
  ],
  [
    'a batch',
    '/openai',
    { supportsSequentialImageGeneration: true },
    { prompts: ['海报', '二'], regenerationMode: 'direct_auto_batch', targetImageCount: 4 },
    [
      '/openai/v1/images/generations',
      json(
        '"size":"1440x2560","output_format":"png","response_format":"url",' +
          '"sequential_image_generation":"auto","sequential_image_generation_options":{"max_images":4}',
      ),
    ],
  ],
  [
    "a single image for the service's other modes",
    '',
    {},
    // The page passes the plan's mode through.
    { prompts: ['海报'], regenerationMode: 'direct_single' as RegenerationMode },
    ['/v1/images/generations', json('"size":"1440x2560","n":1,"response_format":"b64_json"')],
  ],
  [
    'the size through the gateway',
    '/laozhang/v1',
    { modelId: 'gpt-image-2-vip' },
    { prompts: ['4096x2304 海报'], size: '4096x2304' },
    [
      '/laozhang/v1/images/generations',
      '{"model":"gpt-image-2-vip","prompt":"3840x2160 海报","size":"3840x2160"}',
    ],
  ],
  [
    'reference images through the gateway',
    '/laozhang/v1',
    { modelId: 'gpt-image-1' },
    { prompts: ['海报'], size: '4096x2304', projectAssets: references },
    [
      '/laozhang/v1/images/edits',
      'model: gpt-image-1',
      'prompt: 海报',
      'image: 参考.HEIC, image/png',
    ],
  ],
  [
    'a revision',
    '',
    {},
    revision,
    [
      '/v1/images/edits',
      'model: flux',
      'prompt: 换成 4096x2304',
      'size: 1440x2560',
      'n: 1',
      'response_format: b64_json',
      'image: source.png, image/png',
      'image: annotation.png, image/png',
    ],
  ],
  [
    'a revision through the gateway',
    '/laozhang',
    { modelId: 'gpt-image-2-vip' },
    { ...revision, size: '4096x2304', annotationSnapshot: undefined },
    [
      '/laozhang/v1/images/edits',
      'model: gpt-image-2-vip',
      'prompt: 换成 3840x2160',
      'size: 3840x2160',
      'image: source.png, image/png',
    ],
  ],
])('the model receives %s', async (_, path, profile, request, expected) => {
  // One image answers the automatic batch too, although it allows up to 4. That still succeeds,
  // unlike a `direct_batch` that falls short of its count.
  const model = await serve((_, response) => sendJson(response, { data: [{ b64_json: image(5) }] }))
  const { images } = openImages({ baseUrl: model.origin + path, profile })
  const { items } = await images.generate(request)
  expect(items).toMatchObject([{ returnedImageSize: '5x1' }])
  // Comparing the whole list also proves that the model was asked exactly once.
  expect(model.requests.map(sent)).toEqual([expected])
})

test('items that finish out of order keep their own images', async () => {
  // The requested size is the key, so the test can pick which item to answer.
  const responses = new Map<string, ServerResponse>()
  const model = await serve(({ body }, response) => responses.set(JSON.parse(body).size, response))
  const { images } = openImages({ baseUrl: model.origin })
  const plans = { prompts: ['a', 'b'], imagePlanSizes: ['10x1', '20x1'], autoAspectRatio: true }
  const result = images.generate({ projectId: 'p/1', ...plans })
  // Both requests must be open before the first answer; otherwise the second item could not finish
  // first.
  await vi.waitFor(() => expect(responses.size).toBe(2))
  // The second item is answered first. The list is sorted newest first, so the image just saved
  // has to be at index 0: 20x1 in the first round, 10x1 in the second.
  for (const width of [20, 10]) {
    sendJson(responses.get(`${width}x1`)!, { images: [{ base64: image(width) }] })
    await vi.waitFor(() =>
      expect(images.listLocalGenerations('p/1').items[0]).toMatchObject({
        returnedImageSize: `${width}x1`,
      }),
    )
  }
  const { items } = await result
  // The result follows the plan, counted from 1, and not the order in which the images arrived.
  expect(items.map(({ planIndex, returnedImageSize }) => [planIndex, returnedImageSize])).toEqual([
    [1, '10x1'],
    [2, '20x1'],
  ])
  // Metadata could be right while the files were swapped, so the bytes on disk are compared as
  // well.
  const { filePath } = images.imageFile(items[0]!.id)!
  expect(readFileSync(filePath).toString('base64')).toBe(image(10))
})

test('a request that was in flight when the host died is never resent', async () => {
  const held: ServerResponse[] = []
  const model = await serve((_, response) => held.push(response))
  // With one request at a time, "b" is still waiting while "a" is with the model.
  const setup = { baseUrl: model.origin, profile: { maxConcurrentRequests: 1 } }
  const before = openImages(setup)
  await before.images.action('submit', { request: { projectId: 'p', prompts: ['a', 'b'] } })
  await vi.waitFor(() => expect(held).toHaveLength(1))
  const userDataFolder = temporaryFolder()
  // The copy freezes the queue as a host that died at this moment would have left it.
  cpSync(before.userDataFolder, userDataFolder, { recursive: true })
  // This is not awaited, because the answer to "a" is still being held back.
  void before.images.drain()

  const { images } = openImages({ ...setup, userDataFolder })
  const { jobs } = await images.action('list', {})
  // The model may have made "a" before the host died, so its outcome is unknown. The request for
  // "b" was never sent, so that item is merely paused.
  expect(jobs[0]!.items).toMatchObject([{ status: 'outcome_unknown' }, { status: 'paused' }])
  // The retry sends "b", which is the second held response, and leaves "a" alone.
  await images.action('retry', { jobId: jobs[0]!.id })
  await vi.waitFor(() => expect(held).toHaveLength(2))
  sendJson(held[1]!, { data: [{ b64_json: image(5) }] })
  // Asking for "a" once more fails instead of sending a request that might be paid for twice; the
  // list of prompts below shows that the model did not hear of it.
  await expect(images.generate({ projectId: 'p', prompts: ['a'] })).rejects.toThrow(
    '部分图片未完成',
  )
  expect(model.requests.map(({ body }) => JSON.parse(body).prompt)).toEqual(['a', 'b'])
  // Ends the request that the first service still has open.
  held[0]!.destroy()
})

// Each row gives a title, the expected status, the expected error and the model's behaviour. An
// item has `failed` if the model refused or its answer contained nothing usable. The outcome is
// unknown if the connection broke or the answer linked to a file that turned out to be useless,
// since an image may have been made then. The same HTML therefore leads to `failed` when sent
// inline as base64, but to `outcome_unknown` behind a link.
test.each<[string, string, string, (response: ServerResponse, origin: string) => unknown]>([
  [
    'rejects the request',
    'failed',
    'Slow down',
    (response) => sendJson(response, { error: { message: 'Slow down' } }, 429),
  ],
  [
    'returns no image',
    'failed',
    '本地模型没有返回可保存的图片。',
    (response) => response.end('done'),
  ],
  [
    'returns an empty image',
    'failed',
    '本地模型没有返回可保存的图片。',
    (response) => sendJson(response, { data: [{ b64_json: '====' }] }),
  ],
  [
    'returns HTML as its image',
    'failed',
    '本地模型没有返回可保存的图片。',
    (response) => sendJson(response, { data: [{ b64_json: btoa('<html>502</html>') }] }),
  ],
  [
    'links to an HTML page',
    'outcome_unknown',
    '本地模型返回的内容不是图片。',
    (response, origin) => sendJson(response, { data: [{ url: `${origin}/html` }] }),
  ],
  [
    'stops mid-response',
    'outcome_unknown',
    '网络连接中断，请检查网络后重试。',
    (response) => response.writeHead(200).write('{', () => response.destroy()),
  ],
  ['drops the connection', 'outcome_unknown', 'fetch failed', (response) => response.destroy()],
  [
    'links to an empty file',
    'outcome_unknown',
    '本地模型返回的图片没有内容。',
    (response, origin) => sendJson(response, { data: [{ url: `${origin}/empty` }] }),
  ],
])('a model that %s leaves the item %s', async (_, status, error, handler) => {
  const files: Record<string, string> = { '/empty': '', '/html': '<html>502</html>' }
  // The same server also hosts the linked files. Other URLs go to the row's handler, which needs
  // the origin to build absolute links.
  const model = await serve(({ url, headers }, response) =>
    url in files ? response.end(files[url]) : handler(response, `http://${headers.host}`),
  )
  const { images, picturesFolder } = openImages({ baseUrl: model.origin })
  // The caller gets a general message; the specific reason is kept on the job's item.
  await expect(images.generate({ prompts: ['a'] })).rejects.toThrow('部分图片未完成')
  const { jobs } = await images.action('list', {})
  expect(jobs).toMatchObject([{ status, items: [{ error }] }])
  // A request without a project saves to `local-project`. The folder is created before the model
  // is asked, so it exists here, but neither an image nor a temporary file may be left in it.
  expect(readdirSync(join(picturesFolder, 'OrvantaAI', 'local-project'))).toEqual([])
})

test.each([
  ['.jpg', '\xff\xd8\xff\xe0'],
  ['.webp', 'RIFF\x04\0\0\0WEBP'],
])('an image without a stated type is saved as %s by its content', async (extension, content) => {
  // The content is just a signature and not a complete picture, which is enough to choose the
  // extension. `btoa` turns each character of the string into one byte.
  const model = await serve((_, response) =>
    sendJson(response, { data: [{ b64_json: btoa(content) }] }),
  )
  const { images } = openImages({ baseUrl: model.origin })
  const { items } = await images.generate({ prompts: ['a'] })
  expect(extname(items[0]!.fileName)).toBe(extension)
})

test('failed downloads are repeated, and an invalid link costs no other image', async () => {
  // The first link cannot be parsed as a URL. The other two are relative and have to be resolved
  // against the model's address; each fails on its first download and works on the next.
  const links = ['http://[', '/lost', '/missing']
  const model = await serve(({ url }, response) => {
    const isRepeated = model.requests.filter((request) => request.url === url).length > 1
    // A URL that is not one of the links is the generation request itself, which is answered with
    // all three.
    if (!links.includes(url)) sendJson(response, { data: links.map((link) => ({ url: link })) })
    else if (isRepeated) response.end(Buffer.from(image(5), 'base64'))
    else if (url === '/missing') response.writeHead(404).end()
    else response.writeHead(200).write('\x89PNG', () => response.destroy())
  })
  const profile = { supportsSequentialImageGeneration: true }
  const { images } = openImages({ baseUrl: model.origin, profile })
  const batch = { regenerationMode: 'direct_batch', targetImageCount: 3 } as const
  // The invalid link leaves the batch one image short, so the call rejects even though two images
  // are saved.
  await expect(images.generate({ ...batch, prompts: ['a'] })).rejects.toThrow('部分图片未完成')
  // The images keep the positions of their links: 2 and 3 are listed, newest first, and neither
  // moves up to fill the gap at 1.
  expect(images.listLocalGenerations('').items).toMatchObject([
    { planIndex: 3, returnedImageSize: '5x1' },
    { planIndex: 2, returnedImageSize: '5x1' },
  ])
})

test('a batch with fewer images than requested is saved, with an unknown outcome', async () => {
  const data = [{ b64_json: image(5) }, { b64_json: image(6) }]
  const model = await serve((_, response) => sendJson(response, { data }))
  const profile = { supportsSequentialImageGeneration: true }
  const { images } = openImages({ baseUrl: model.origin, profile })
  const batch = { regenerationMode: 'direct_batch', targetImageCount: 3 } as const
  await expect(images.generate({ ...batch, prompts: ['a'] })).rejects.toThrow('部分图片未完成')
  const error = '本地模型返回 2 张图片，预期 3 张。'
  // Both images stay attached to the item, although its error reports 2 of 3.
  expect((await images.action('list', {})).jobs).toMatchObject([
    { status: 'outcome_unknown', items: [{ error, results: { length: 2 } }] },
  ])
})

test('a data URL in b64_json is decoded without its prefix', async () => {
  // The letters of the prefix are valid base64 themselves, so decoding them too would put stray
  // bytes in front of the PNG signature.
  const model = await serve((_, response) =>
    sendJson(response, { data: [{ b64_json: dataUrl(5) }] }),
  )
  const { images } = openImages({ baseUrl: model.origin })
  expect((await images.generate({ prompts: ['a'] })).items).toMatchObject([
    { returnedImageSize: '5x1' },
  ])
})

test('an image is written under a temporary name, and stale temporary files are removed', async () => {
  const picturesFolder = temporaryFolder()
  const folder = join(picturesFolder, 'OrvantaAI', 'p')
  mkdirSync(folder, { recursive: true })
  // This name has the form of an unfinished image, so it must be removed. `notes.tmp` shares the
  // ending but not the form, and must stay.
  writeFileSync(join(folder, '2026-01-02T03-04-05-678Z-0123abcd.png.tmp'), 'partial')
  writeFileSync(join(folder, 'notes.tmp'), 'not ours')
  // The temporary file is gone once the image is complete, so a look at the folder afterwards
  // could not show that it was ever used.
  const touched: string[] = []
  const watcher = watch(folder, (_, name) => touched.push(String(name)))
  onTestFinished(() => watcher.close())
  const model = await serve((_, response) => sendJson(response, { data: [{ b64_json: image(5) }] }))
  const { images } = openImages({ baseUrl: model.origin, picturesFolder })

  const { fileName } = (await images.generate({ projectId: 'p', prompts: ['a'] })).items[0]!

  // Watch events can arrive after `generate` has resolved, hence the polling.
  await expect.poll(() => touched).toContain(`${fileName}.tmp`)
  await expect.poll(() => readdirSync(folder).sort()).toEqual([fileName, 'notes.tmp'])
})

test('an image whose record could not be saved at once is listed after a restart', async () => {
  const model = await serve((_, response) => sendJson(response, { data: [{ b64_json: image(5) }] }))
  const { images, ...folders } = openImages({ baseUrl: model.origin })
  const log = join(folders.userDataFolder, 'local-generations.jsonl')
  // A folder in place of the log makes the append fail. It is created after the service was
  // opened, so reading the log at the start is not affected.
  mkdirSync(log)
  vi.spyOn(console, 'error').mockReturnValue()
  // The image is on disk and its record in memory, so the call succeeds despite the failed append.
  const { items } = await images.generate({ prompts: ['a'] })
  rmSync(log, { recursive: true })
  // With the path free again, the record that was held back gets written while draining.
  await images.drain()

  // An append that fails late has already written the record.
  appendFileSync(log, readFileSync(log))
  // The log now contains the record twice. Records are keyed by their id when they are loaded, so
  // the image is listed once.
  expect(openImages(folders).images.listLocalGenerations('').items).toEqual(items)
})

// A new image and a revision are requested in different ways, so both are checked.
test.each([{ prompts: ['a'] }, revision])(
  'images that could not be saved are not requested',
  async (request) => {
    const model = await serve((_, response) =>
      sendJson(response, { data: [{ b64_json: image(5) }] }),
    )
    const picturesFolder = join(temporaryFolder(), 'file')
    // A plain file stands where the pictures folder should be, so no project folder can be created
    // inside it.
    writeFileSync(picturesFolder, '')
    const { images } = openImages({ baseUrl: model.origin, picturesFolder })
    await expect(images.generate(request)).rejects.toThrow('部分图片未完成')
    // The status is `failed` and not `outcome_unknown`, because the error came before the model
    // was contacted.
    expect(await images.action('list', {})).toMatchObject({ jobs: [{ status: 'failed' }] })
    expect(model.requests).toEqual([])
  },
)

test('"submit" accepts a bare request and "list" needs no input', async () => {
  const { images } = openImages()
  // `kind` sits beside the prompts here and must still reach the job.
  const { id } = await images.action('submit', { prompts: ['a'], kind: 'prompt_regeneration' })
  expect(await images.action('list')).toMatchObject({ jobs: [{ id, kind: 'prompt_regeneration' }] })
})

test('an unreachable model fails definitely and can be retried', async () => {
  // A plain server is used because the test has to close it and later open it again on the same
  // port.
  const model = createServer((_, response) =>
    sendJson(response, { data: [{ b64_json: image(5) }] }),
  )
  const listen = (port: number) => new Promise<void>((resolve) => model.listen(port, resolve))
  // Port 0 lets the system pick a free port, which is then known to be closed after `close`.
  await listen(0)
  const { port } = model.address() as AddressInfo
  await new Promise((resolve) => model.close(resolve))

  const { images } = openImages({ baseUrl: `http://localhost:${port}` })
  const { id } = await images.action('submit', { request: { prompts: ['a'] } })
  const status = async () => (await images.action('get', { jobId: id })).status
  // A refused connection proves that the model received nothing, so this is a definite failure. A
  // connection that drops after the request was sent leaves the outcome unknown instead.
  await vi.waitFor(async () => expect(await status()).toBe('failed'))
  await listen(port)
  onTestFinished(() => void model.close())
  // The profile still points to the same port, so the retry reaches the model without any change
  // to the settings.
  await images.action('retry', { jobId: id })
  await vi.waitFor(async () => expect(await status()).toBe('succeeded'))
})
