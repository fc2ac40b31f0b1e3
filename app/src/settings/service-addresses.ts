/** The public address of the service's API; the last resort when no configured address parses. */
export const PUBLIC_API_BASE_URL = 'https://api.orvanta.example'

export const DEFAULT_TEST_API_BASE_URL = 'http://127.0.0.1:5001'
export const DEFAULT_TEST_WEB_BASE_URL = 'http://127.0.0.1:5173'

/** Plain-http addresses accepted although they are not on this machine. */
export const DEFAULT_ALLOWED_API_BASE_URLS: readonly string[] = ['http://orvanta-dev.lan:5001']

/** The object storage that serves the service's pictures. */
export const TRUSTED_STORAGE_DOMAINS: readonly string[] = [
  'storage.orvanta.example',
  'storage-cn.orvanta.example',
]
