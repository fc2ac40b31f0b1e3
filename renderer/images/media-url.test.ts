/*
 * Checks which image URLs are routed through the host's protected scheme, which go to storage or
 * the API, and which stay unchanged.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { resolveMediaUrl } from './media-url'
import { STATIC_BASE_URL } from './storage-url'

/**
 * The base has a path and a trailing slash: "/x.png" must keep "/v9" without a double slash,
 * whereas protected URLs are matched by origin alone.
 */
const API = 'https://api.example.com/v9/'

afterEach(() => vi.unstubAllGlobals())

// A relative protected URL keeps its fragment, but an absolute one is rebuilt from path and query
// and loses it.
test.each([
  ['/api/variants/a_b-1/image?w=2', 'orvanta://api/variants/a_b-1/image?w=2'],
  ['/API/assets/7/content#x', 'orvanta://api/assets/7/content#x'],
  [
    'https://api.example.com/api/variants/7/download?x=1#y',
    'orvanta://api/variants/7/download?x=1',
  ],
  [
    'https://elsewhere.example/api/assets/7/content',
    'https://elsewhere.example/api/assets/7/content',
  ],
  ['/api/variants/a.b/image', 'https://api.example.com/v9/api/variants/a.b/image'],
  [
    '/mock-images/a b.png',
    `${STATIC_BASE_URL}/designs/images/a b.png?x-oss-process=style/avatar_webp`,
  ],
  [' /x.png ', 'https://api.example.com/v9/x.png'],
  ['foo.png', 'foo.png'],
  ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
  ['', ''],
])('resolves %s to %s', (url, expected) => {
  // The bridge object's presence selects the orvanta scheme.
  vi.stubGlobal('window', { orvantaDesktop: {} })
  expect(resolveMediaUrl(url, API)).toBe(expected)
})

test('uses the development server without a host, and returns "" without an API base URL', () => {
  vi.stubGlobal('window', {})
  expect(resolveMediaUrl('/api/variants/7/image', '')).toBe(
    '/__desktop-dev/protected-api/variants/7/image',
  )
  expect(resolveMediaUrl('/x.png', '')).toBe('')
})
