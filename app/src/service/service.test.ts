/*
 * Exercises the host's service channels from the outside. Each test starts a host on a
 * MemoryRuntime against a test HTTP server, calls `desktop:` channels, and checks the results, the
 * requests that the server received or the files left on disk. The shared `start` signs the host
 * in and answers the calls that the host makes on its own, so a test's handler sees only the
 * remaining requests. The dialogs are steered through the runtime, by setting `chosenPath` or
 * replacing `chooseSaveFile`.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { MemoryRuntime } from '../runtime/memory/memory-runtime'
import { startHost } from '../start-host'
import { type ReceivedRequest, sendJson, serve } from '../testing/serve'
import { temporaryFolder } from '../testing/temporary-folder'

const MEGABYTE = 1024 * 1024

// In the first case the `page` parameter replaces the one in the path, and the empty string and
// null are left out while 0 is kept. The second shows that a GET loses its body.
test.each([
  [
    { path: '/api/a?page=2', searchParams: { page: 3, q: '', n: null, z: 0 } },
    'GET /api/a?page=3&z=0',
    '',
  ],
  [{ path: '/api/a', body: { x: 1 } }, 'GET /api/a', ''],
  [{ path: '/api/a', method: 'delete', body: { x: 1 } }, 'DELETE /api/a', '{"x":1}'],
])('the call %j reaches the service as %s', async (request, line, body) => {
  const { runtime, requests } = await start((_, response) => sendJson(response, { data: 1 }))
  // Of these three only the idempotency key may pass. The service must see the session's cookie,
  // `sid=1`, and not `y`.
  const headers = { 'Idempotency-Key': 'k', Authorization: 'x', Cookie: 'y' }
  await runtime.call('desktop:api-request', [{ headers, ...request }])
  // The host also sends requests of its own, so the call is found by its path and not by its
  // position.
  const seen = requests.find(({ url }) => url.startsWith('/api/a'))!
  expect(`${seen.method} ${seen.url}`).toBe(line)
  expect(seen.body).toBe(body)
  expect(seen.headers['content-type']).toBe(body ? 'application/json' : undefined)
  expect(seen.headers).toMatchObject({ 'idempotency-key': 'k', cookie: 'sid=1' })
  expect(seen.headers).not.toHaveProperty('authorization')
})

// `/api/../admin` passes the first prefix check and is caught only after the URL parser has
// reduced it to `/admin`. The parser treats `%2e%2E` as `..` too.
test.each([
  ['/api/../admin', 'Invalid API path.'],
  ['/api/%2e%2E/admin', 'Invalid API path.'],
  ['/api/a\\b', 'Invalid API path.'],
  ['/other', 'Only /api/* paths can be proxied.'],
])('the path %s is rejected', async (path, message) => {
  const { runtime } = await start(() => {})
  await expect(runtime.call('desktop:api-request', [{ path }])).rejects.toThrow(message)
})

// The redirect is handed back and not followed. Its text is not JSON, so it arrives as the data of
// an envelope.
test.each([
  [302, 'Found', { data: 'Found', error: null }],
  [500, '', null],
  [200, '{"data":1}', { data: 1 }],
])('a %i response with "%s" is returned unchanged', async (status, text, body) => {
  const { runtime } = await start((_, response) =>
    response.writeHead(status, { Location: '/elsewhere' }).end(text),
  )
  const result = await runtime.call('desktop:api-request', [{ path: '/api/a' }])
  expect(result).toEqual({ ok: status === 200, status, body })
})

test("uploads up to 20 MB into the project and surfaces the service's error", async () => {
  const { runtime, requests } = await start(({ url }, response) =>
    url === '/api/assets'
      ? sendJson(response, { error: { message: '存储空间已满' } }, 413)
      : sendJson(response, { data: { asset: { id: 'a1' } } }),
  )
  const upload = (bytes: number, projectId?: string) => {
    const base64 = Buffer.alloc(bytes, 'x').toString('base64')
    const file = { fileName: 'dir/图.png', mimeType: 'image/png', assetType: 'reference_image' }
    return runtime.call('desktop:upload-asset', [{ ...file, base64, projectId }])
  }
  // The limit counts decoded bytes: exactly 20 MB passes, although its base64 text is a third
  // longer, and one more byte is refused below.
  expect(await upload(20 * MEGABYTE, 'p-1')).toEqual({ asset: { id: 'a1' } })
  const { headers, body } = requests.find(({ url }) => url === '/api/projects/p-1/assets')!
  expect(headers.cookie).toBe('sid=1')
  // The recorded body holds one character per byte, so it is turned back into bytes before the
  // UTF-8 file name can be compared. The folder part `dir/` must be gone.
  expect(Buffer.from(body.slice(0, 500), 'latin1').toString()).toContain('filename="图.png"')
  expect(body).toMatch(/name="asset_type"\r\n\r\nreference_image\r\n/)
  expect(body.length).toBeGreaterThan(20 * MEGABYTE)

  await expect(upload(20 * MEGABYTE + 1)).rejects.toThrow('单个素材不能超过 20MB。')
  await expect(upload(0)).rejects.toThrow('缺少上传文件内容。')
  await expect(upload(1, '../x')).rejects.toThrow('Invalid project id for upload.')
  // A blank project id counts as none, so this upload goes to `/api/assets`, where the handler
  // answers with 413.
  await expect(upload(1, ' ')).rejects.toThrow('存储空间已满')
})

// The last column is the path of the offending value. It starts with the argument's index, except
// for `desktop:image-jobs`, where it starts inside the payload.
test.each([
  ['desktop:api-request', [{ path: '/api/a', searchParams: 'q=1' }], '0.searchParams'],
  [
    'desktop:api-request',
    [{ path: '/api/a', searchParams: Array(101).fill('q') }],
    '0.searchParams',
  ],
  ['desktop:api-request', [{ path: '/api/a', headers: 'x' }], '0.headers'],
  ['desktop:upload-asset', [{ base64: { length: 9 } }], '0.base64'],
  ['desktop:save-image-model-profile', [{ name: 7 }], '0.name'],
  ['desktop:generate-local-images', [{ prompts: 'abc' }], '0.prompts'],
  ['desktop:image-jobs', ['get', { jobId: {} }], 'jobId'],
])('%s rejects an argument of the wrong type (%#)', async (channel, args, path) => {
  const { runtime } = await start((_, response) => response.end())
  await expect(runtime.call(channel, args)).rejects.toThrow(`Invalid argument: ${path}`)
})

test('an interrupted response and a disk error are reported in Chinese', async () => {
  // Announces 99 bytes, sends one and drops the connection, so the failure comes while the body is
  // being read and not while connecting.
  const { runtime, folder } = await start((_, response) =>
    response.writeHead(200, { 'Content-Length': 99 }).write('{', () => response.destroy()),
  )
  await expect(runtime.call('desktop:api-request', [{ path: '/api/a' }])).rejects.toThrow(
    '网络连接中断',
  )
  // This folder does not exist, so the very first write fails with ENOENT and the progress reads
  // 0/1.
  runtime.chosenPath = join(folder, 'missing')
  await expect(
    runtime.call('desktop:save-all-images', [[{ id: 'saved', kind: 'local' }]]),
  ).rejects.toThrow('已保存 0/1 张，无法读写本机文件（ENOENT）')
})

// Logging out through the generic API call must have the same effect as the dedicated channel.
test.each([
  ['desktop:logout', []],
  ['desktop:api-request', [{ path: '/api/auth/logout', method: 'POST' }]],
])('%s signs the image queue out', async (channel, args) => {
  const { runtime, folder } = await start((_, response) => sendJson(response, { data: {} }))
  // Reads the file afresh on each call, because the host records the actor in its own time after
  // starting. The poll below waits for that.
  const actor = () =>
    JSON.parse(readFileSync(join(folder, 'local-image-jobs.json'), 'utf8')).lastActor
  await expect.poll(actor).toMatchObject({ userId: 7 })
  await runtime.call(channel, args)
  // There is no polling here: the actor must already be cleared when the call resolves.
  expect(actor()).toBeNull()
})

test('a cross-origin redirect does not receive the session cookie', async () => {
  // A second server has a different origin, which is what makes fetch() drop the Cookie header on
  // the redirect.
  const stranger = await serve((_, response) => sendImage(response))
  const { runtime, requests } = await start((_, response) =>
    response.writeHead(302, { Location: `${stranger.origin}/image` }).end(),
  )
  const image = await runtime.call('desktop:image-to-data-url', ['orvanta://api/variants/v1/image'])
  // The body from sendImage is the three bytes `png`, which are `cG5n` in base64.
  expect(image).toEqual({
    dataUrl: 'data:image/png;base64,cG5n',
    mimeType: 'image/png',
    byteLength: 3,
  })
  // The first hop still needs the cookie, so this rules out passing the test by never sending it.
  expect(requests.at(-1)?.headers.cookie).toBe('sid=1')
  expect(stranger.requests).toHaveLength(1)
  expect(stranger.requests[0]?.headers).not.toHaveProperty('cookie')
})

test.each([
  ['/api/variants/v1/image', 'image/png'],
  ['orvanta://local-image/saved', 'image/webp'],
  ['data:image/HEIC;base64,cG\nVu', 'image/heic'],
  ['data:image/svg+xml;base64,cG5n', '只支持 PNG、JPEG、WebP 或 GIF 图片生成批注截图。'],
  ['/api/empty', '图片内容为空。'],
  ['/api/huge', '图片过大，不能生成批注截图。'],
  ['orvanta://api/variants/large/image', 'image/png'],
  ['/api/missing', '无法读取批注原图（404）。'],
  ['orvanta://local-image/unknown', '本地图片不存在。'],
  ['orvanta://api/projects', '图片来源不在桌面端允许的范围内。'],
  ['http://169.254.169.254/latest', '图片来源不在桌面端允许的范围内。'],
  ['file:///etc/passwd', '图片来源不在桌面端允许的范围内。'],
  [' ', '缺少图片地址。'],
])('reading the image %j results in %s', async (url, expected) => {
  // The 64 MiB reply must be accepted, and the one a byte over 128 MiB refused. Neither has a
  // Content-Type, so the accepted one is reported as PNG by default.
  const { runtime } = await start(({ url }, response) => {
    if (url === '/api/missing') response.writeHead(404).end()
    else if (url === '/api/empty') response.end()
    else if (url.includes('large')) response.end(Buffer.alloc(64 * MEGABYTE))
    else if (url === '/api/huge') response.end(Buffer.alloc(128 * MEGABYTE + 1))
    else sendImage(response)
  })
  // Success and failure are folded into one string, so a case can expect either a MIME type or an
  // error message.
  const result = await runtime
    .call('desktop:image-to-data-url', [url])
    .then((image) => (image as { mimeType: string }).mimeType)
    .catch((error: Error) => error.message)
  expect(result).toBe(expected)
})

test("a delivered image and a layer export are saved under the service's file names", async () => {
  const { runtime, folder } = await start(({ url }, response) => {
    if (url.includes('broken')) return sendJson(response, { error: { message: '图片已删除' } }, 410)
    // The variant's header carries both name forms, and `filename*` must win, giving `图.png`. The
    // layer export's header names no file, so its name comes from the preferred one or the id.
    const name = url.includes('variants') ? `filename=x.png; filename*=UTF-8''%E5%9B%BE.png` : ''
    response.setHeader('Content-Disposition', `attachment; ${name}`)
    sendImage(response, 'image/jpeg')
  })
  // A null path plays the user canceling. That dialog is recorded all the same, and the padded id
  // ` v1 ` is trimmed before use.
  runtime.chosenPath = null
  expect(await runtime.call('desktop:save-remote-image-as', [' v1 '])).toBe(false)
  runtime.chosenPath = join(folder, 'chosen.png')
  expect(await runtime.call('desktop:save-remote-image-as', ['v1'])).toBe(true)
  expect(readFileSync(runtime.chosenPath, 'utf8')).toBe('png')
  await runtime.call('desktop:save-layer-export-as', ['e1', 'v1:b.png'])
  await runtime.call('desktop:save-layer-export-as', ['e1', ''])
  // Four calls give four dialogs, the canceled one included. The colon in `v1:b.png` has become a
  // hyphen.
  expect(runtime.dialogs.map(({ defaultPath }) => defaultPath)).toEqual(
    ['图.png', '图.png', 'v1-b.png', 'orvanta-layer-e1.jpg'].map((name) => join(folder, name)),
  )
  await expect(runtime.call('desktop:save-remote-image-as', ['broken'])).rejects.toThrow(
    '图片已删除',
  )
  await expect(runtime.call('desktop:save-remote-image-as', ['../x'])).rejects.toThrow(
    '候选图 ID 无效。',
  )
  // Still four: a failed download and an invalid id both throw before a dialog opens.
  expect(runtime.dialogs).toHaveLength(4)
})

test('an image is downloaded while the save dialog is open', async () => {
  const content = Buffer.alloc(8 * MEGABYTE, 'png')
  let sent: ServerResponse | undefined
  const { runtime, folder } = await start((_, response) => {
    sent = response.end(content)
  })
  const path = join(folder, 'chosen.png')
  // The dialog answers only after the server has sent its whole body, so a download that waited
  // for the user's choice would make this test fail.
  runtime.chooseSaveFile = async () => {
    await vi.waitFor(() => expect(sent?.writableFinished).toBe(true))
    return path
  }
  expect(await runtime.call('desktop:save-remote-image-as', ['v1'])).toBe(true)
  expect(readFileSync(path).equals(content)).toBe(true)
})

test('downloads that end together become separate files, and only a chosen file is replaced', async () => {
  // Keeps the responses open, by URL, until all four downloads are under way, so that they can end
  // together.
  const pending = new Map<string, ServerResponse>()
  const { runtime } = await start(({ url }, response) => {
    response.setHeader('Content-Disposition', `filename*=UTF-8''${'%E5%9B%BE'.repeat(100)}.png`)
    response.flushHeaders()
    pending.set(url, response)
  })
  const folder = temporaryFolder()
  const chosen = join(folder, 'chosen.png')
  writeFileSync(chosen, 'older')
  // The folder dialog answers with this folder, while the replaced save dialog gives both single
  // downloads the same file.
  runtime.chosenPath = folder
  runtime.chooseSaveFile = vi.fn(async () => chosen)
  const downloads = [
    runtime.call('desktop:save-remote-image-as', ['v1']),
    runtime.call('desktop:save-remote-image-as', ['v2']),
    runtime.call('desktop:save-all-images', [[{ id: 'v3', kind: 'remote' }]]),
    runtime.call('desktop:save-all-images', [[{ id: 'v4', kind: 'remote' }]]),
  ]
  await vi.waitFor(() => expect(pending.size).toBe(4))
  // Both dialogs must have answered before a body ends. Each save then notes the modification time
  // of the older file, and the second to write finds it changed and moves to `chosen-1.png`.
  await vi.waitFor(() => expect(runtime.chooseSaveFile).toHaveBeenCalledTimes(2))
  // Each body is its own URL, so the contents show below that no download overwrote another.
  for (const [url, response] of pending) response.end(url)
  await Promise.all(downloads)

  // The service offers 100 characters, which are 300 bytes in UTF-8. The saved name keeps 78 of
  // them, or 234 bytes, before the extension.
  const name = '图'.repeat(78)
  const names = readdirSync(folder).sort()
  expect(names).toEqual(['chosen-1.png', 'chosen.png', `${name}-1.png`, `${name}.png`])
  const contents = names.map((file) => readFileSync(join(folder, file), 'utf8'))
  expect(contents.sort()).toEqual([...pending.keys()].sort())
})

test('canceling the save dialog aborts the download', async () => {
  let isClosed = false
  const { runtime } = await start((_, response) => {
    response.on('close', () => {
      isClosed = true
    })
    // Headers arrive but the body never ends, so the download is still running when the dialog is
    // canceled and only an abort can close the connection.
    response.flushHeaders()
  })
  runtime.chosenPath = null
  expect(await runtime.call('desktop:save-remote-image-as', ['v1'])).toBe(false)
  await vi.waitFor(() => expect(isClosed).toBe(true))
})

test('saving all stops at the first failure, reports its progress and overwrites nothing', async () => {
  const { runtime } = await start(({ url }, response) => {
    if (url.includes('broken')) response.writeHead(500).end('oops')
    else if (url.includes('offline')) response.destroy()
    else sendImage(response)
  })
  const target = temporaryFolder()
  // This file has the saved image's name, so the copy must be written as `cat-1.webp`.
  writeFileSync(join(target, 'cat.webp'), 'older')
  runtime.chosenPath = target
  const items = [
    { id: 'saved', kind: 'local' },
    { id: 'v1', kind: 'remote' },
    { id: 'broken', kind: 'remote' },
    { id: 'v2', kind: 'remote' },
  ]
  const save = (list: unknown) => runtime.call('desktop:save-all-images', [list])
  await expect(save(items)).rejects.toThrow('已保存 2/4 张，候选图下载失败（500）。')
  // `v2` comes after the failing item and must not appear, while the two files saved before the
  // failure stay.
  expect(readdirSync(target).sort()).toEqual(['cat-1.webp', 'cat.webp', 'orvanta_v1.png'])
  expect(readFileSync(join(target, 'cat.webp'), 'utf8')).toBe('older')
  // The dropped connection is reported in Chinese even though the progress count stands in front
  // of the message.
  await expect(save([{ id: 'offline', kind: 'remote' }])).rejects.toThrow('张，网络连接失败')
  expect(await save([items[0]])).toBe(true)
  // `cat.webp` and `cat-1.webp` are taken by now, so the next free number is 2.
  expect(existsSync(join(target, 'cat-2.webp'))).toBe(true)
  await expect(save([{ id: '../x', kind: 'local' }])).rejects.toThrow('作品列表无效。')
})

/** A signed-in host with one saved local image, and the service that it talks to. */
async function start(handler: (request: ReceivedRequest, response: ServerResponse) => unknown) {
  const folder = temporaryFolder()
  const filePath = join(folder, 'cat.webp')
  writeFileSync(filePath, 'webp')
  const items = [{ id: 'saved', filePath, fileName: 'cat.webp' }]
  // The files are written before startHost runs, so that the host finds the saved image and the
  // cookie when it starts.
  writeFileSync(join(folder, 'local-generations.json'), JSON.stringify({ items }))
  writeFileSync(join(folder, 'remote-api-cookies.json'), '{"sid":"1"}')
  // Requests that the host makes by itself are answered with user 7, whatever the test's handler
  // does, even if it drops connections. The queue test relies on that id.
  const isOwnCall = ({ url }: ReceivedRequest) => /^\/api\/(me|generation-capabilities)$/.test(url)
  const { origin, requests } = await serve((request, response) =>
    isOwnCall(request)
      ? sendJson(response, { data: { user: { id: 7 } } })
      : handler(request, response),
  )
  const runtime = new MemoryRuntime({ folder })
  runtime.becomeReady()
  const environment = { ORVANTA_DESKTOP_API_BASE_URL: origin }
  await startHost({ runtime, environment, applicationFolder: folder })
  return { runtime, folder, requests }
}

function sendImage(response: ServerResponse, type = 'image/png'): void {
  response.setHeader('Content-Type', type).end('png')
}
