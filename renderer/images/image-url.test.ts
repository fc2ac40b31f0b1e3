/*
 * Checks how image URLs are resolved and which style parameter they receive. The table covers the
 * static, avatar and thumbnail mappings, and the last test covers avatars that depend on the API
 * base URL.
 */
import { expect, test } from 'vitest'
import { avatarImageUrl, resolveAvatarUrl, staticImageUrl, thumbnailImageUrl } from './image-url'
import { STATIC_BASE_URL, STORAGE_ORIGIN } from './storage-url'

/**
 * The uppercase extension also checks that image types are matched regardless of case.
 */
const UPLOAD = `${STORAGE_ORIGIN}/uploads/a.JPG`
const PUBLIC = `${STATIC_BASE_URL}/frontend/public`
const LOGO = `${PUBLIC}/logo_fire.png`

// The LOGO thumbnail keeps static_webp because the static style is applied first and an existing
// style is not replaced.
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
])('%o maps the image URL %s', (toUrl, value, expected) => {
  expect(toUrl(value)).toBe(expected)
})

test('resolveAvatarUrl handles service paths, aliases and a missing avatar', () => {
  const avatarUrl = (value: string | null, apiBaseUrl = '') =>
    resolveAvatarUrl(value, { apiBaseUrl })
  expect(avatarUrl('/files/a.png', 'https://api.example.com/')).toBe(
    'https://api.example.com/files/a.png',
  )
  // A service path without a base URL cannot be loaded, so the result is empty.
  expect(avatarUrl('/files/a.png')).toBe('')
  expect(avatarUrl('/logo_fire.png')).toBe(`${LOGO}?x-oss-process=style/avatar_webp`)
  // The default logo already carries static_webp, unlike the alias above, which gets avatar_webp.
  expect(avatarUrl(null)).toBe(`${LOGO}?x-oss-process=style/static_webp`)
})
