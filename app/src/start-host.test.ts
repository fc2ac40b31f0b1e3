/*
 * Runs the host on an in-memory runtime and checks startup, quitting, sign-in links, updates and
 * bridge calls from the outside. Most tests begin with `start`, which serves a fake service and
 * returns once the window shows the login page. They then emit runtime events or call bridge
 * channels and compare what the runtime has recorded. Much of the host's work is detached from the
 * event that triggers it, so such results are polled with `vi.waitFor`.
 */
import dns from 'node:dns'
import { EventEmitter } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { MemoryRuntime, type MemoryRuntimeOptions } from './runtime/memory/memory-runtime'
import { startHost } from './start-host'
import { type ReceivedRequest, sendJson, serve } from './testing/serve'
import { temporaryFolder } from './testing/temporary-folder'

test('starts up in order and opens the login page for a signed-out user', async () => {
  const { runtime } = await start()
  // The entry "first instance" is pushed by the callback in `start`, which shows where
  // `onFirstInstance` falls among the runtime's own steps.
  expect(runtime.steps).toEqual([
    'register scheme orvanta',
    'request single instance',
    'first instance',
    'register protocol client orvanta',
    'handle scheme orvanta',
    'set permission handler',
    'set menu',
    'create window',
  ])
  expect(runtime.permissionHandler('notifications')).toBe(false)
})

test('the window opens even if a service fails to start', async () => {
  // The update service rejects an API URL without HTTPS.
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const nothing = () => {}
  const updater = {
    setFeed: nothing,
    checkForUpdates: nothing,
    quitAndInstall: nothing,
    on: nothing,
  }
  const { runtime } = await start({ isPackaged: true, platform: 'win32', updater }, enableUpdates)
  // The failure is logged rather than thrown; by now `start` has already seen the login page load.
  expect(error).toHaveBeenCalledWith(expect.stringContaining('update service'), expect.anything())
  expect(await runtime.call('desktop:get-update-state')).toMatchObject({ status: 'disabled' })
})

test('a second instance exits without a window', async () => {
  // There is no `becomeReady` here, because `startHost` returns before it waits for readiness.
  const runtime = new MemoryRuntime({ folder: temporaryFolder(), isFirstInstance: false })
  const onFirstInstance = vi.fn()
  await startHost({ runtime, environment: {}, applicationFolder: '', onFirstInstance })
  expect(onFirstInstance).not.toHaveBeenCalled()
  expect(runtime.hasExited).toBe(true)
  expect(runtime.windows).toHaveLength(0)
})

test('a quit is deferred until the image queue has drained', async () => {
  const { runtime } = await start()
  // Closing the last window requests a quit on platforms other than macOS. The quit guard cancels
  // that first request, drains the queue and then quits again, which gives the two steps below.
  runtime.emit('all-windows-closed')
  expect(runtime.hasExited).toBe(false)
  await vi.waitFor(() => expect(runtime.hasExited).toBe(true))
  expect(runtime.steps.slice(-2)).toEqual(['quit canceled', 'quit'])
})

test('reopening the application cancels a pending quit', async () => {
  const { runtime } = await start()
  // Signing in first makes the reopened window start on the index page instead of the login page.
  runtime.emit('open-link', await openLogin(runtime, '/models'))
  await waitForUrl(runtime, 'orvanta://app/models')
  runtime.window.close()
  runtime.emit('all-windows-closed')
  // Sent in the same tick as the quit, so the queue is still draining when the window is reopened.
  runtime.emit('second-instance', [])
  await waitForUrl(runtime, 'orvanta://app/index')
  // The queue accepts jobs again: this one fails only because no model is enabled.
  const job = { request: { projectId: '1', prompts: ['a'] } }
  await expect(runtime.call('desktop:image-jobs', ['submit', job])).rejects.toThrow('请先启用')
  // The closed window still counts, so two means that one was created anew.
  expect(runtime.windows).toHaveLength(2)
  expect(runtime.hasExited).toBe(false)
  // A canceled quit must not block a later one.
  runtime.quit()
  await vi.waitFor(() => expect(runtime.hasExited).toBe(true))
})

test('a quit that the page prevents lets the image queue accept jobs again', async () => {
  const { runtime } = await start()
  const submit = () => runtime.call('desktop:image-jobs', ['submit', { prompts: ['a'] }])
  runtime.emit('open-link', await openLogin(runtime, '/models'))
  await waitForUrl(runtime, 'orvanta://app/models')
  runtime.quit()
  // Another canceled close, such as a reload, does not affect a quit that is still draining.
  runtime.send('desktop:close-canceled', null)
  // The runtime has let the quit through, but the queue still refuses jobs: the message says that
  // the client is quitting.
  await vi.waitFor(() => expect(runtime.hasExited).toBe(true))
  await expect(submit()).rejects.toThrow('客户端正在退出')

  // The same message as before, but now the draining is over, so it applies to this quit and
  // reopens the queue.
  runtime.send('desktop:close-canceled', null)
  // This job fails only because no model is enabled.
  await expect(submit()).rejects.toThrow('请先启用')
})

test('a failed install lets the image queue accept jobs again', async () => {
  const apiUrl = 'https://api.example'
  const offer = { status: 'available', feed_url: `${apiUrl}/feed`, target_version: '1.3.0' }
  // Each request gets this one body, which serves both as the update offer and as the answer about
  // the signed-in user.
  vi.stubGlobal('fetch', async () => Response.json({ data: { ...offer, user: { id: 7 } } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  // Reports the download as finished within the check itself, so the update can be started right
  // after it.
  const updater = Object.assign(new EventEmitter(), {
    checksSignatures: true,
    setFeed() {},
    checkForUpdates: (): void => void updater.emit('update-downloaded', { version: '1.3.0' }),
    quitAndInstall: vi.fn(),
  })
  const folder = temporaryFolder()
  enableUpdates(folder)
  // Set up without `start`, whose API URL is the local fake service and not an HTTPS address.
  const runtime = new MemoryRuntime({ folder, isPackaged: true, platform: 'win32', updater })
  runtime.becomeReady()
  const environment = { ORVANTA_DESKTOP_API_BASE_URL: apiUrl }
  await startHost({ runtime, environment, applicationFolder: folder })
  // Without a window, the install does not wait for a page's recovery state.
  runtime.window.close()
  const submit = () => runtime.call('desktop:image-jobs', ['submit', { prompts: ['a'] }])

  await runtime.call('desktop:check-for-updates')
  await runtime.call('desktop:start-update')
  await vi.waitFor(() => expect(updater.quitAndInstall).toHaveBeenCalled())
  await expect(submit()).rejects.toThrow('客户端正在退出')

  // The updater reports the failure after it was told to install, when the queue has already been
  // closed for the quit.
  updater.emit('error', new Error('no permission'))
  // This job fails only because no model is enabled.
  await expect(submit()).rejects.toThrow('请先启用')
  expect(await runtime.call('desktop:get-update-state')).toMatchObject({
    status: 'error',
    errorMessage: 'no permission',
  })
})

test('signing in returns to the requested page', async () => {
  const { runtime } = await start()
  const link = await openLogin(runtime, '/agent?project_id=7')
  const login = 'orvanta://app/login?redirect=%2Fagent%3Fproject_id%3D7'
  // The window would cover the sign-in page.
  expect(runtime.window.calls).toEqual([])

  // A wrong state leads to the login page but keeps the pending one, so the real link still works
  // further down.
  runtime.emit('open-link', link.replace(/state=\w+/, 'state=0'))
  await waitForUrl(runtime, login)
  runtime.emit('open-link', link.replace(/&token=.*/, ''))
  // The URL stays the same, so the loads are counted: the initial page, the forged link and the
  // link without a token.
  await vi.waitFor(() => expect(runtime.window.loaded).toHaveLength(3))

  // Once signed in, repeated and forged links only focus the window, which keeps what was typed.
  const { loaded, calls } = runtime.window
  calls.length = 0
  // The sign-in link is found among the other arguments. It causes two of the four focus calls,
  // one from the finished sign-in and one from the second instance itself; the repeated link and
  // the forged link add one each.
  runtime.emit('second-instance', ['--flag', link])
  runtime.emit('open-link', link)
  runtime.emit('open-link', link.replace(/state=\w+/, 'state=0'))
  await vi.waitFor(() => expect(calls.filter((call) => call === 'focus')).toHaveLength(4))
  // Of the three links, just the first loads a page.
  expect(loaded.slice(3)).toEqual(['orvanta://app/agent?project_id=7'])
})

test('only the newest sign-in is accepted, and a rejected token leads to the login page', async () => {
  const { runtime, requests } = await start()
  const older = await openLogin(runtime, '/models')
  // This replaces the state of the older sign-in. The foreign address is not kept as a redirect
  // and becomes "/index".
  const newer = await openLogin(runtime, 'https://evil.example/')
  const exchanges = () => requests.filter(({ url }) => url.endsWith('/exchange'))

  runtime.emit('open-link', older)
  await waitForUrl(runtime, 'orvanta://app/login?redirect=%2Fmodels')
  // The older link fails the comparison of states, so its token is not sent to the service,
  // although its path is still used for the login page.
  expect(exchanges()).toHaveLength(0)
  vi.spyOn(console, 'error').mockReturnValue()
  runtime.emit('open-link', newer.replace('token=good', 'token=bad'))
  await waitForUrl(runtime, 'orvanta://app/login?redirect=%2Findex')
  expect(exchanges()).toHaveLength(1)
})

test('a deep link that arrives during startup is handled once the window exists', async () => {
  const folder = temporaryFolder()
  // A stored cookie makes startup call `cookies.set`, which the test holds open until it calls
  // `restore`.
  writeFileSync(join(folder, 'remote-api-cookies.json'), '{"sid":"1"}')
  const runtime = new MemoryRuntime({ folder })
  let restore = (): void => {}
  runtime.cookies.set = () => new Promise((resolve) => (restore = resolve))
  const started = startHost({ runtime, environment: {}, applicationFolder: '' })
  runtime.becomeReady()
  await vi.waitFor(() => expect(runtime.steps).toContain('register protocol client orvanta'))
  runtime.emit('open-link', 'orvanta://auth/login?redirect=/models')
  // The length of a function is its number of parameters: 0 for the placeholder, 1 for a promise's
  // resolve function. This therefore waits until startup is held in `cookies.set`.
  await vi.waitFor(() => expect(restore).not.toHaveLength(0))
  // During startup a second instance must not open a window of its own.
  runtime.emit('second-instance', [])
  expect(runtime.windows).toHaveLength(0)
  restore()
  await started
  await vi.waitFor(() =>
    expect(runtime.window.loaded).toContain('orvanta://app/login?redirect=%2Fmodels'),
  )
  // The queued link uses the window that startup has created instead of opening another.
  expect(runtime.windows).toHaveLength(1)
})

test('a slow connection succeeds although the host also has an unreachable address', async () => {
  const { runtime } = await start()
  const model = await serve((_, response) => sendJson(response, { data: [{ id: 'flux' }] }))
  // Offers the working IPv4 address first, then an IPv6 address on which the model server does not
  // listen. The 400 ms pause lies between the 250 ms default of Node.js and the host's 1,000 ms,
  // so with the default the good address would be given up.
  const lookup = (_host: string, _options: object, callback: (...result: unknown[]) => void) => {
    setImmediate(() => {
      callback(null, [
        { address: '127.0.0.1', family: 4 },
        { address: '::1', family: 6 },
      ])
      // After an immediate, timers run before Node.js notices that the connection is open.
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 400)
    })
  }
  vi.spyOn(dns, 'lookup').mockImplementationOnce(lookup as typeof dns.lookup)
  // A host name is needed here, since Node.js does not look up a literal IP address.
  const baseUrl = model.origin.replace('127.0.0.1', 'model.localhost')
  expect(await runtime.call('desktop:list-image-model-ids', [{ baseUrl }])).toEqual({
    models: ['flux'],
  })
})

test('only local pages may call the host', async () => {
  const { runtime } = await start()
  // Two of these URLs share the application's scheme but have another host, so comparing the
  // scheme alone would not be enough.
  for (const url of ['https://web.example/', 'orvanta://local-image/1', 'orvanta://api/', '']) {
    await expect(runtime.call('desktop:logout', [], url)).rejects.toThrow(
      'Blocked untrusted desktop bridge caller.',
    )
  }
  expect(await runtime.call('desktop:logout')).toEqual({ ok: true })
})

/**
 * Starts a signed-out host. `prepare` can write files to the folder before startup reads them, and
 * `options` can override the runtime's defaults.
 */
async function start(
  options: Partial<MemoryRuntimeOptions> = {},
  prepare: (folder: string) => void = () => {},
) {
  const folder = temporaryFolder()
  prepare(folder)
  const { origin, requests } = await serve(fakeService)
  const runtime = new MemoryRuntime({ folder, ...options })
  const environment = {
    ORVANTA_DESKTOP_API_BASE_URL: origin,
    ORVANTA_DESKTOP_WEB_BASE_URL: 'https://web.example',
  }
  const onFirstInstance = () => runtime.steps.push('first instance')
  // `startHost` waits for readiness, so this has to come before the awaited call.
  runtime.becomeReady()
  await startHost({ runtime, environment, applicationFolder: folder, onFirstInstance })
  // Tests that count page loads rely on the first one being over.
  await waitForUrl(runtime, 'orvanta://app/login?redirect=%2Findex')
  return { runtime, requests }
}

function enableUpdates(applicationFolder: string): void {
  // The folder must not have a "src" yet, or this throws.
  mkdirSync(join(applicationFolder, 'src'))
  writeFileSync(
    join(applicationFolder, 'src', 'build-env.local.json'),
    '{"autoUpdateEnabled":true}',
  )
}

/** A service that knows one token and one session. */
function fakeService({ url, headers, body }: ReceivedRequest, response: ServerResponse): void {
  // The token is not parsed: a body that contains "good" is accepted, while "bad" ends in the 401
  // below.
  if (url === '/api/auth/desktop-login/exchange' && body.includes('good')) {
    // Sets the cookie that the next branch requires.
    response.setHeader('Set-Cookie', 'sid=1')
    sendJson(response, { data: {} })
  } else if (url === '/api/me' && headers.cookie === 'sid=1') {
    sendJson(response, { data: { user: { id: 7 } } })
  } else {
    sendJson(response, { error: { code: 'UNAUTHORIZED', message: '请先登录' } }, 401)
  }
}

/** Starts a sign-in and returns the deep link that the service would open. */
async function openLogin(runtime: MemoryRuntime, path: string): Promise<string> {
  await runtime.call('desktop:open-remote-login', [path])
  const url = new URL(runtime.externalUrls.at(-1)!)
  expect(url.origin + url.pathname).toBe('https://web.example/login')
  // The deep link is nested two levels deep: the login URL redirects to a confirmation page, whose
  // own redirect is the link.
  const confirmPath = url.searchParams.get('redirect')!
  expect(confirmPath).toMatch(/^\/desktop-login\?redirect=/)
  const link = new URL(confirmPath, url).searchParams.get('redirect')!
  // The link already has a query, hence the "&". Tests cut off or replace the token at this end.
  return `${link}&token=good`
}

function waitForUrl(runtime: MemoryRuntime, url: string): Promise<void> {
  // `runtime.window` is read again on each attempt, so this also works while a window is being
  // reopened. It resolves at once if the URL already matches.
  return vi.waitFor(() => expect(runtime.window.url).toBe(url))
}
