/** The service's public API URL, used when no configured URL parses. */
export const PUBLIC_API_BASE_URL = 'https://api.orvanta.example'

export const DEFAULT_TEST_API_BASE_URL = 'http://127.0.0.1:5001'
export const DEFAULT_TEST_WEB_BASE_URL = 'http://127.0.0.1:5173'

/** Non-loopback URLs that may use plain HTTP. */
export const DEFAULT_ALLOWED_API_BASE_URLS: readonly string[] = ['http://orvanta-dev.lan:5001']

/** The object storage domains that serve the service's images. */
export const TRUSTED_STORAGE_DOMAINS: readonly string[] = [
  'storage.orvanta.example',
  'storage-cn.orvanta.example',
]
