/*
 * Runs MainWindow on an in-memory runtime and reduces its reaction to a URL to one word, or to an
 * empty string if nothing happened. Going through MainWindow also covers the way it connects the
 * guards.
 */
import { expect, test } from 'vitest'
import { MemoryRuntime } from '../runtime/memory/memory-runtime'
import { MainWindow } from './main-window'

const settings = {
  environment: {
    ORVANTA_DESKTOP_API_BASE_URL: 'https://api.example',
    ORVANTA_DESKTOP_WEB_BASE_URL: 'https://web.example',
  },
  applicationFolder: '',
  isPackaged: true,
}

test.each([
  ['orvanta://app/models', 'stays', 'loads', ''],
  ['orvanta://auth/login', '', '', ''],
  ['https://web.example/register', 'external', 'external', ''],
  ['https://web.example/home', 'returns', 'returns', 'returns'],
  ['https://api.example/login', 'returns', 'returns', 'returns'],
  ['https://other.example/', 'external', 'external', ''],
  ['mailto:a@b.example', 'external', 'external', ''],
  ['http://other.example/', '', '', ''],
  ['file:///etc/passwd', '', '', ''],
  ['javascript:alert(1)', '', '', ''],
])('%s: navigate=%s, new-window=%s, did-navigate=%s', async (url, link, opened, shown) => {
  // Gives 'stays' only if navigate() returns a truthy value; otherwise outcome() looks at what the
  // guards did instead.
  expect(await outcome((window) => window.navigate(url) && 'stays')).toBe(link)
  expect(await outcome((window) => window.emit('new-window', { url, fromSubframe: false }))).toBe(
    opened,
  )
  // The page is already showing when these events fire, so the guard only acts on service pages
  // and leaves other sites alone.
  expect(await outcome((window) => window.emit('did-navigate', url))).toBe(shown)
  expect(await outcome((window) => window.emit('did-navigate-in-page', url))).toBe(shown)
})

test.each([
  ['orvanta://app/models', ''],
  ['orvanta://api/assets/a/content', ''],
  ['https://web.example/home', 'external'],
  ['https://other.example/', 'external'],
  ['file:///etc/passwd', ''],
])('a frame that opens %s never navigates the window', async (url, expected) => {
  // For a frame, even an allowed local page has no effect, and a service page opens externally
  // instead of returning the window.
  expect(await outcome((window) => window.emit('new-window', { url, fromSubframe: true }))).toBe(
    expected,
  )
})

async function outcome(act: (window: MemoryRuntime['window']) => unknown): Promise<string> {
  const runtime = new MemoryRuntime({ folder: '' })
  let hasReturned = false
  const mainWindow = new MainWindow({
    runtime,
    settings,
    urlForAuthState: async () => 'orvanta://app/index',
    returnToLocal: () => {
      hasReturned = true
    },
    onFocus: () => {},
  })
  // With no initial load, an entry in the loaded list can only come from the action under test.
  mainWindow.createMainWindow({ skipInitialLoad: true })
  const result = act(runtime.window)
  // Page loads and external opens run detached, so their effects show only after pending promises
  // have run.
  await new Promise(setImmediate)
  if (result === 'stays') return 'stays'
  if (hasReturned) return 'returns'
  if (runtime.externalUrls.length > 0) return 'external'
  return runtime.window.loaded.length > 0 ? 'loads' : ''
}
