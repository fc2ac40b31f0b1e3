/*
 * Starts a BrowserRuntime on a temporary user data folder, stores a session cookie once, then
 * opens and closes two windows in turn. After each load the cookie must still be readable, so it
 * cannot depend on the window that was open before. Quitting comes last, and the folder is removed
 * after the exit callback has run.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { expect, test, vi } from 'vitest'
import { BrowserRuntime } from '../../app/src/runtime/browser/browser-runtime'

test('a reopened window keeps the session cookies', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-reopen-'))
  const bridgeScript = join(folder, 'bridge.js')
  writeFileSync(bridgeScript, '')
  const onExit = vi.fn()
  const runtime = new BrowserRuntime({
    applicationFolder: resolve('app'),
    environment: {
      ...process.env,
      ORVANTA_RUNTIME_HEADLESS: '1',
      ORVANTA_RUNTIME_USER_DATA: folder,
    },
    launchArguments: [],
    onExit,
  })
  runtime.registerScheme('orvanta')
  await runtime.whenReady()
  runtime.handleScheme('orvanta', async ({ url }) => new Response(url))

  const site = 'http://127.0.0.1:9'
  // Holds just the two properties that the cookie lookup is expected to return; the exact
  // comparison also proves that the `__Host-` cookie was not stored.
  const session = { name: 'session', value: 'one' }
  const cookie = { ...session, url: site, path: '/', secure: false, httpOnly: true }
  await runtime.cookies.set(cookie)
  // The browser rejects a `__Host-` cookie on an HTTP URL; the window must still open.
  await runtime.cookies.set({ ...cookie, name: '__Host-session' })
  for (const path of ['first', 'second']) {
    const window = runtime.createWindow({
      title: 'OrvantaAI',
      width: 1200,
      height: 800,
      minWidth: 1000,
      minHeight: 700,
      backgroundColor: '#ffffff',
      icon: resolve('app/assets/icon.png'),
      bridgeScript,
      titleBar: 'system',
    })
    // The listener is attached before the load starts, because an event that fires during the load
    // would otherwise be missed and the test would hang.
    const finished = new Promise((done) => window.on('load-finished', () => done(path)))
    await window.loadUrl(`orvanta://app/${path}`)
    await finished
    expect(await runtime.cookies.get(site)).toEqual([session])
    expect(await window.requestClose()).toBe(true)
  }
  runtime.quit()
  // The runtime keeps its user data in the folder, so deletion waits until it has reported its
  // exit.
  await expect.poll(() => onExit.mock.calls).toHaveLength(1)
  rmSync(folder, { recursive: true })
})
