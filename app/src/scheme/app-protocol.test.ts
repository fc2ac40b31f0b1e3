/*
 * Checks how `handleAppRequest` answers the application's URLs, from local files and from a remote
 * service. The first test builds a small application folder for each row and compares body, status
 * and caching. The second runs a real local HTTP server and inspects both what it received and
 * what came back. Both go through `request`, which fills in the sources that a test leaves out.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import type { FileSources } from '../service/protected-file'
import { serve } from '../testing/serve'
import { temporaryFolder } from '../testing/temporary-folder'
import { handleAppRequest } from './app-protocol'

// Columns are the URL, the expected body and, optionally, the Cache-Control value. The body also
// decides the status: "Not found" means 404, anything else 200.
test.each([
  // An update replaces the pages but not their URLs.
  ['orvanta://app/', 'index', 'no-cache'],
  ['orvanta://app/agent/layer-editor/project/p_1?x=1', 'index', 'no-cache'],
  ['orvanta://app/assets/main.js', 'script', 'max-age=31536000, immutable'],
  ['orvanta://local-image/cat%201', 'cat'],
  ['orvanta://local-image/dog', 'Not found'],
  ['orvanta://app/agent/layer-editor/a/b', 'Not found'],
  ['orvanta://app/assets', 'Not found'],
  ['orvanta://app/..%2fsecret.txt', 'Not found'],
  ['orvanta://app//..%2f..%2fetc/passwd', 'Not found'],
  ['orvanta://app/%00', 'Not found'],
  ['orvanta://auth/login', 'Not found'],
  ['orvanta://api/projects', 'Not found'],
  ['orvanta://api/assets/a%2Fb/content', 'Not found'],
])('%s serves %s', async (url, text, cacheControl?: string) => {
  const applicationFolder = temporaryFolder()
  const pages = join(applicationFolder, 'renderer-dist')
  mkdirSync(join(pages, 'assets'), { recursive: true })
  writeFileSync(join(pages, 'index.html'), 'index')
  writeFileSync(join(pages, 'assets', 'main.js'), 'script')
  // Lies beside the pages folder, where `..%2fsecret.txt` would lead once decoded; that row must
  // give "Not found" and not "secret".
  writeFileSync(join(applicationFolder, 'secret.txt'), 'secret')
  writeFileSync(join(applicationFolder, 'cat.png'), 'cat')
  const response = await request(url, {
    settings: { environment: {}, applicationFolder, isPackaged: true },
    // Matches the decoded id: `cat%201` in the URL arrives as "cat 1". For `dog` it returns
    // undefined, which must end in a 404.
    savedImage: (id) =>
      id === 'cat 1' ? { filePath: join(applicationFolder, 'cat.png'), fileName: '' } : undefined,
  })
  expect(await response.text()).toBe(text)
  expect(response.status).toBe(text === 'Not found' ? 404 : 200)
  // Rows without a third column leave the header unchecked.
  if (cacheControl) expect(response.headers.get('cache-control')).toBe(cacheControl)
})

test('a protected file is proxied with its query, its status and only the allowed headers', async () => {
  const image = 'image'.repeat(1000)
  const { origin, requests } = await serve((_, response) =>
    // This service compresses regardless of Accept-Encoding.
    response
      .writeHead(203, {
        'Content-Type': 'image/png',
        'Content-Encoding': 'gzip',
        'Content-Length': gzipSync(image).length,
        'Set-Cookie': 'sid=2',
        ETag: '"1"',
      })
      .end(gzipSync(image)),
  )
  // The repeated `w` shows that both values reach the service in order.
  const response = await request('orvanta://api/variants/v1/image?w=1&w=2', {
    settings: {
      environment: { ORVANTA_DESKTOP_API_BASE_URL: `${origin}/base` },
      applicationFolder: '',
      isPackaged: true,
    },
  })
  // The `/base` path of the configured address is not part of the requested URL.
  expect(requests[0]).toMatchObject({
    url: '/api/variants/v1/image?w=1&w=2',
    headers: { cookie: 'sid=1', 'accept-encoding': 'identity', accept: 'image/webp' },
  })
  expect(response.status).toBe(203)
  // `toEqual` rejects extra headers, so the cookie must be gone, and also the encoding and length,
  // which describe the gzip bytes and not the unpacked body checked below.
  expect(Object.fromEntries(response.headers)).toEqual({
    'content-type': 'image/png',
    etag: '"1"',
    'content-security-policy': expect.stringContaining('sandbox'),
  })
  expect(await response.text()).toBe(image)
})

function request(
  url: string,
  sources: Pick<FileSources, 'settings'> & Partial<FileSources>,
): Promise<Response> {
  // `sources` is spread last, so a test's own entries replace these defaults.
  return handleAppRequest(
    { remoteCookieHeader: async () => 'sid=1', savedImage: () => undefined, ...sources },
    {
      url,
      method: 'GET',
      headers: new Headers({ accept: 'image/webp' }),
      signal: new AbortController().signal,
    },
  )
}
