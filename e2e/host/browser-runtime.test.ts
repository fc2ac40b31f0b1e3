/*
 * Runs the browser runtime inside the test process and watches it from outside, without a driver
 * that could look into the page. The pages report their progress by fetching URLs: the scheme
 * handler records each one in `requested`, and the tests poll that list. `startRuntime` also
 * registers the cleanup, which quits the runtime and waits for its exit, so a page served by a
 * test must in the end let itself be closed.
 */
import { writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { BrowserRuntime } from '../../app/src/runtime/browser/browser-runtime'
import { temporaryFolder } from '../../app/src/testing/temporary-folder'

/** A runtime without the host and without a test driver. Every path serves the same page. */
async function startRuntime(html = '') {
  const folder = temporaryFolder()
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
  // Registered before any window opens, so a test that fails later still ends the browser.
  // `waitFor` repeats the callback until `onExit` has been called, for up to 20 seconds.
  onTestFinished(() =>
    vi.waitFor(() => {
      // Again, because the page may have blocked the last quit.
      runtime.quit()
      expect(onExit).toHaveBeenCalledOnce()
    }, 20_000),
  )
  const requested: string[] = []
  runtime.handleScheme('orvanta', async ({ url }) => {
    requested.push(url)
    return new Response(html, { headers: { 'Content-Type': 'text/html' } })
  })

  async function openWindow(url: string) {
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
    // The listener is attached before the load starts, as the event could otherwise fire before
    // anyone waits for it.
    const finished = new Promise((done) => window.on('load-finished', () => done(url)))
    await window.loadUrl(url)
    await finished
    return window
  }
  return { runtime, requested, openWindow }
}

test('a reopened window keeps the session cookies', async () => {
  const { runtime, openWindow } = await startRuntime()
  const site = 'http://127.0.0.1:9'
  const session = { name: 'session', value: 'one' }
  const cookie = { ...session, url: site, path: '/', secure: false, httpOnly: true }
  await runtime.cookies.set(cookie)
  // The browser rejects a `__Host-` cookie on an HTTP URL; the window must still open.
  await runtime.cookies.set({ ...cookie, name: '__Host-session' })
  // The first window is closed before the second opens, so the second round shows that the cookie
  // outlives its window.
  for (const path of ['first', 'second']) {
    const window = await openWindow(`orvanta://app/${path}`)
    expect(await runtime.cookies.get(site)).toEqual([session])
    expect(await window.requestClose()).toBe(true)
  }
})

// A test driver would resume the popup itself and so hide a freeze.
test('a page keeps running after a link with a named target', async () => {
  // The script waits for a user activation, follows the link and sends `/running` 100 ms later. A
  // page frozen by the popup would never send it.
  const { requested, openWindow } = await startRuntime(`<a href="/popup" target="other"></a>
    <script type="module">
      while (!navigator.userActivation.isActive) await new Promise((done) => setTimeout(done, 20))
      document.links[0].click()
      setTimeout(() => fetch('/running'), 100)
    </script>`)
  await openWindow('orvanta://app/page')
  await expect.poll(() => requested).toContain('orvanta://app/running')
})

test('a page that has blocked a quit is asked again by the next one', async () => {
  // `preventDefault` has to run before the first `await`, while the event is still being
  // dispatched. Attempts 1 to 9 are blocked; the ninth sets `mayClose` after its request, so the
  // next attempt succeeds and the cleanup can finish.
  const { runtime, requested, openWindow } = await startRuntime(`<script>
    let closes = 0
    let mayClose = false
    addEventListener('orvanta:forced-quit', () => fetch('/forced'))
    addEventListener('beforeunload', async (event) => {
      if (!mayClose) event.preventDefault()
      const close = ++closes
      // Closing the page would cancel the request.
      await fetch('/close/' + close)
      if (close === 9) mayClose = true
    })
  </script>`)
  await openWindow('orvanta://app/page')
  runtime.forceQuit()
  await expect.poll(() => requested).toContain('orvanta://app/close/1')
  runtime.cancelQuit()
  // A quit does nothing until the runtime has noticed that the page blocked the last one.
  const quit = () => {
    // Each poll asks to quit once more and then returns the same growing list.
    runtime.quit()
    return requested
  }
  await expect.poll(quit, { interval: 1 }).toContain('orvanta://app/close/9')
  // Only the forced quit sends the event; the ordinary quits that follow it must not repeat it.
  expect(requested.filter((url) => url.endsWith('/forced'))).toHaveLength(1)
})

test('a page that is busy after it has blocked a quit stays open', async () => {
  // The alert opens just after the handler has returned, so the page can answer nothing while the
  // runtime decides whether the close was refused.
  const { openWindow } = await startRuntime(`<script>
    addEventListener('beforeunload', (event) => {
      event.preventDefault()
      // Blocks the page's thread.
      setTimeout(alert)
    })
  </script>`)
  const window = await openWindow('orvanta://app/page')
  expect(await window.requestClose()).toBe(false)
})
