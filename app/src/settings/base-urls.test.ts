/*
 * Checks how configured addresses become the service's base URLs and the URLs of local pages, and
 * what replaces a rejected value. Settings are passed in as plain objects, so no process variables
 * are touched. The API cases also write a build settings file, to show which source wins.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../testing/temporary-folder'
import { apiBaseUrl, webBaseUrl } from './base-urls'
import type { Environment } from './host-settings'
import { localStartUrl } from './local-pages'

const DEFAULT_API = 'http://127.0.0.1:5001'

test.each([
  ['', 'https://built.example'],
  ['https://a.example/base/?q=1#part', 'https://a.example/base'],
  ['http://[::1]:8080/', 'http://[::1]:8080'],
  ['http://dev.localhost:1', 'http://dev.localhost:1'],
  ['http://127.0.0.1.evil.example', DEFAULT_API],
  ['http://192.168.0.5:5001', DEFAULT_API],
  ['http://orvanta-dev.lan:5001/', 'http://orvanta-dev.lan:5001'],
  ['ftp://127.0.0.1', DEFAULT_API],
  ['nowhere', DEFAULT_API],
])('the API URL "%s" resolves to %s', (url, expected) => {
  const applicationFolder = temporaryFolder()
  mkdirSync(join(applicationFolder, 'src'))
  writeFileSync(
    join(applicationFolder, 'src', 'build-env.local.json'),
    JSON.stringify({ apiBaseUrl: 'https://built.example' }),
  )
  const environment = { ORVANTA_DESKTOP_API_BASE_URL: url }
  expect(apiBaseUrl({ environment, applicationFolder, isPackaged: true })).toBe(expected)
})

test('a rejected web URL falls back to the API URL', () => {
  const environment = {
    ORVANTA_DESKTOP_API_BASE_URL: 'https://a.example',
    ORVANTA_DESKTOP_WEB_BASE_URL: 'http://web.example',
  }
  expect(webBaseUrl({ environment, applicationFolder: '', isPackaged: true })).toBe(
    'https://a.example',
  )
})

/**
 * Just the origin of this URL is used; its path, query and fragment are dropped.
 */
const DEVELOPMENT = { ORVANTA_DESKTOP_RENDERER_URL: 'http://localhost:5173/base?x#y' }

// "//evil.example/index" resolves to another host under the application's scheme, so it becomes
// "/index". The dev server counts in development mode, and then just over plain HTTP on a loopback
// host.
test.each<[path: string, environment: Environment, isPackaged: boolean, expected: string]>([
  ['/models?a=1#part', {}, true, 'orvanta://app/models?a=1'],
  ['//evil.example/index', {}, true, 'orvanta://app/index'],
  ['https://evil.example/models', {}, true, 'orvanta://app/index'],
  ['/models?a=1', DEVELOPMENT, false, 'http://localhost:5173/models?a=1'],
  ['/models', DEVELOPMENT, true, 'orvanta://app/models'],
  ['/models', { ...DEVELOPMENT, NODE_ENV: 'development' }, true, 'http://localhost:5173/models'],
  ['/a', { ORVANTA_DESKTOP_RENDERER_URL: 'https://localhost' }, false, 'orvanta://app/a'],
  ['/a', { ORVANTA_DESKTOP_RENDERER_URL: 'http://a.example' }, false, 'orvanta://app/a'],
])('the page %s with %j, packaged: %s, is %s', (path, environment, isPackaged, expected) => {
  expect(localStartUrl({ environment, applicationFolder: '', isPackaged }, path)).toBe(expected)
})
