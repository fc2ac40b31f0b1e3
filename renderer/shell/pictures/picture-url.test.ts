/*
 * Pins down how short paths, storage addresses and foreign addresses become picture addresses, and
 * which image style each receives. The table compares the three styling functions; the last test
 * covers the separate rules for avatars.
 */
import { expect, test } from 'vitest'
import { avatarImageUrl, resolveAvatarUrl, staticImageUrl, thumbnailImageUrl } from './picture-url'
import { STATIC_BASE_URL, STORAGE_ORIGIN } from './storage-address'

/**
 * Lies in the storage but outside the static folder, so avatar and thumbnail styles apply while
 * the static style does not. The capital extension shows that letter case does not matter.
 */
const UPLOAD = `${STORAGE_ORIGIN}/uploads/a.JPG`
const PUBLIC = `${STATIC_BASE_URL}/frontend/public`
const LOGO = `${PUBLIC}/logo_fire.png`

// Further rules in these rows: an SVG gets no style, a style already present is kept, and a new
// one goes after the existing query but before the fragment.
test.each([
  [staticImageUrl, '/logo_fire.png', `${LOGO}?x-oss-process=style/static_webp`],
  [staticImageUrl, '/ov-avatar.svg', `${PUBLIC}/ov-avatar.svg`],
  [
    staticImageUrl,
    '/ov-hero/night run.jpg',
    `${PUBLIC}/ov-hero/night%20run.jpg?x-oss-process=style/static_webp`,
  ],
  [staticImageUrl, UPLOAD, UPLOAD],
  [avatarImageUrl, `${UPLOAD}?v=1#top`, `${UPLOAD}?v=1&x-oss-process=style/avatar_webp#top`],
  [avatarImageUrl, `${UPLOAD}?x-oss-process=style/own`, `${UPLOAD}?x-oss-process=style/own`],
  [avatarImageUrl, 'https://elsewhere.example/a.png', 'https://elsewhere.example/a.png'],
  [thumbnailImageUrl, UPLOAD, `${UPLOAD}?x-oss-process=style/ismall_img`],
  [thumbnailImageUrl, LOGO, `${LOGO}?x-oss-process=style/static_webp`],
])('%o of %s', (address, value, expected) => {
  expect(address(value)).toBe(expected)
})

test('an avatar is the stored picture, one of the service, or the flame', () => {
  const of = (value: string | null, apiBaseUrl = '') => resolveAvatarUrl(value, { apiBaseUrl })
  // The slash that ends the base is dropped, so the joined address has no double slash.
  expect(of('/files/a.png', 'https://api.example.com/')).toBe('https://api.example.com/files/a.png')
  expect(of('/files/a.png')).toBe('')
  expect(of('/logo_fire.png')).toBe(`${LOGO}?x-oss-process=style/avatar_webp`)
  // The default logo already carries the static style, so it differs from the same logo given by
  // its short path above.
  expect(of(null)).toBe(`${LOGO}?x-oss-process=style/static_webp`)
})
