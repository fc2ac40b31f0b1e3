/*
 * Checks that only the application's own pages reach the desktop bridge, and that other pages and
 * frames can neither call it, receive its messages nor move the window. The tests share one
 * application and leave its window on various pages, so tests that depend on a certain page
 * navigate there first. Those with a service frame go through `openServiceFrame` and mostly
 * `clickToRun`, and then look at the output for the URLs opened externally. As that output also
 * covers earlier tests, they use distinct hosts or random ids.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

test('files outside the renderer folder are not served', async () => {
  const status = (path: string) =>
    running.application.page.evaluate(async (url) => (await fetch(url)).status, path)
  expect(await status('/index.html')).toBe(200)
  // The slash is encoded because the browser would resolve a plain `/../` before sending the
  // request. Decoded, the path leads out of the folder.
  expect(await status('/..%2fsrc%2fmain.ts')).toBe(404)
})

test('an untrusted page has no bridge and its forged call is rejected', async () => {
  const { page } = running.application
  await page.evaluate(() => {
    location.href = 'orvanta://local-image/none'
  })
  await page.waitForURL(/local-image/)
  const seen = await page.evaluate(
    () =>
      new Promise((resolve) => {
        // The page connects to its own host and sends a call in the form the bridge uses, so the
        // refusal comes as an answer to that call.
        const socket = new WebSocket(`ws://${location.host}/`)
        const call = { id: 1, channel: 'desktop:get-environment', args: [] }
        socket.onopen = () => socket.send(JSON.stringify(call))
        socket.onmessage = ({ data }) =>
          resolve({ bridge: typeof window.orvantaDesktop, response: JSON.parse(data) })
      }),
  )
  expect(seen).toEqual({
    bridge: 'undefined',
    response: { id: 1, error: 'Blocked untrusted desktop bridge caller.' },
  })
})

/** Opens /discover, whose frame shows a page of the service. */
async function openServiceFrame(): Promise<Frame> {
  const { page } = running.application
  await page.goto('http://app.orvanta.localhost/discover')
  const element = page.locator('iframe')
  // A visible button shows that the service's page has rendered inside the frame.
  await element.contentFrame().getByRole('button').first().waitFor()
  // The locator's `contentFrame()` can only find elements; the element handle gives the real
  // `Frame`, which can also run scripts.
  return (await (await element.elementHandle())!.contentFrame())!
}

/**
 * Lists all URLs since the launch, or an empty list if there are none yet.
 */
const externalUrls = () => running.application.output().match(/(?<=open-external )\S+/g) ?? []

/** Runs the script in the frame's click handler, then waits until the host has handled it. */
async function clickToRun(frame: Frame, script: string): Promise<void> {
  const marker = `https://example.com/${crypto.randomUUID()}`
  // Two clicks give two user gestures. The second opens a random marker URL, and once that is in
  // the output, the host has also dealt with the first click.
  for (const handler of [script, `JSON.stringify = stringify; open('${marker}')`]) {
    // Keeps the original `JSON.stringify` before a script can replace it. On the second round
    // `??=` leaves the saved one alone, and the handler puts it back so that the marker is
    // reported correctly.
    await frame.evaluate(
      `window.stringify ??= JSON.stringify; void (onclick = () => { ${handler} })`,
    )
    await frame.locator('h1').click()
  }
  await expect.poll(externalUrls).toContain(marker)
}

test('a framed service page cannot reach the bridge', async () => {
  const frame = await openServiceFrame()
  const seen = await frame.evaluate(async () => {
    const forged = new WebSocket('ws://app.orvanta.localhost/')
    return {
      bridge: typeof window.orvantaDesktop,
      connection: await new Promise((resolve) => {
        forged.onopen = () => resolve('accepted')
        forged.onerror = () => resolve('rejected')
      }),
    }
  })
  expect(seen).toEqual({ bridge: 'undefined', connection: 'rejected' })
})

test('a frame opens one external page per user gesture', async () => {
  const frame = await openServiceFrame()
  const openMany = (name: string) => `for (let n = 0; n < 50; n++) open('https://${name}.example/')`
  // Runs without a click, so none of these 50 calls may open anything. Of the 50 in the click
  // below, one does.
  await frame.evaluate(openMany('timer'))
  await clickToRun(frame, openMany('click'))
  expect(externalUrls().filter((url) => url.endsWith('.example/'))).toEqual([
    'https://click.example/',
  ])
})

/**
 * Both snippets expect a `url` constant in the scope they are pasted into.
 */
const SUBMIT_FORM = `const form = document.body.appendChild(document.createElement('form'))
  Object.assign(form, { action: url, method: 'post', target: '_blank' }).submit()`
const CLICK_LINK = `Object.assign(document.createElement('a'), { href: url, target: 'other' }).click()`

test.each([
  ['open() and a link with a target', ['open(url)', CLICK_LINK]],
  ['a form with a target and open()', [SUBMIT_FORM, 'open(url)']],
])('one click in a frame opens one external page with %s', async (_, steps) => {
  const site = `https://${crypto.randomUUID()}.test/`
  // Each step gets its own block, so the constants of two steps do not collide. The index ends the
  // URL, which shows that it was the first step, `0`, whose page opened.
  const script = steps.map((step, index) => `{ const url = '${site}${index}'; ${step} }`).join('')
  await clickToRun(await openServiceFrame(), script)
  expect(externalUrls().filter((url) => url.startsWith(site))).toEqual([`${site}0`])
})

// The forging scripts make `JSON.stringify` return a fixed message whatever it is given, and then
// call `open()` to cause a report.
test.each([
  [
    'forges a report',
    `JSON.stringify = () => '{"type":"new-window"}'; open('https://127.0.0.1:1/')`,
  ],
  [
    'forges a close report',
    `JSON.stringify = () => '{"type":"close"}'; open('https://127.0.0.1:1/')`,
  ],
  ['opens a protected file', `open('orvanta://api/assets/x/content')`],
  ['opens a local page', `open('http://app.orvanta.localhost/models')`],
])('a frame that %s leaves the window as it is', async (_, script) => {
  await clickToRun(await openServiceFrame(), script)
  expect(running.application.page.url()).toBe('http://app.orvanta.localhost/discover')
})

test('an SVG from the service runs no script when opened as a page', async () => {
  const { page } = running.application
  await page.goto('http://app.orvanta.localhost/index')
  const svg = '<svg xmlns="http://www.w3.org/2000/svg"><script>window.ran = true</script></svg>'
  const file = {
    fileName: 'a.svg',
    mimeType: 'image/svg+xml',
    assetType: 'reference_image',
    base64: btoa(svg),
  }
  const uploaded = await page.evaluate((file) => window.orvantaDesktop!.assets.upload(file), file)
  const { asset } = uploaded as { asset: { id: string } }
  await page.goto(`http://api.orvanta.localhost/assets/${asset.id}/content`)
  // The root element is `svg`, so the file itself is the document, and its script has not set the
  // variable.
  expect(await page.evaluate('[document.documentElement.tagName, window.ran]')).toEqual([
    'svg',
    undefined,
  ])
})

test('an untrusted page receives no pushes', async () => {
  const { application, service } = running
  const { page } = application
  await page.goto('http://app.orvanta.localhost/index')
  // The service holds back its answer, so the job is still running when the window moves to the
  // other page.
  const release = service.control.holdNext({ path: '/v1/images/generations' })
  await page.evaluate(async (baseUrl) => {
    const { models, images } = window.orvantaDesktop!
    const { id: profileId } = await models.saveImageModelProfile({
      baseUrl,
      modelId: 'poster-image-1',
      enabled: true,
    })
    await images.jobAction('submit', { profileId, prompts: ['a'], size: '64x64' })
  }, service.apiUrl)
  await page.goto('http://local-image.orvanta.localhost/none')
  const socket = await page.evaluateHandle(async () => {
    const socket = new WebSocket(`ws://${location.host}/`)
    // The handler is set before the connection opens, so that even the earliest message counts as
    // the first.
    const firstMessage = new Promise(
      (resolve) => (socket.onmessage = ({ data }) => resolve(JSON.parse(data))),
    )
    await new Promise((resolve) => (socket.onopen = resolve))
    // The promise is returned inside an object, because `evaluateHandle` would wait for a bare
    // one, and no message is due yet.
    return {
      firstMessage,
      call: () => socket.send('{"id":1,"channel":"desktop:logout","args":[]}'),
    }
  })

  // Released only now that the socket is open, so the job finishes while this page is listening.
  release()
  await expect
    .poll(() => readFileSync(join(application.userData, 'settled-image-jobs.jsonl'), 'utf8'))
    .toContain('succeeded')

  // Messages arrive in order, so a push about the finished job would precede this response.
  await socket.evaluate(({ call }) => call())
  expect(await socket.evaluate(({ firstMessage }) => firstMessage)).toMatchObject({ id: 1 })
})

test('the secret cookie reaches no other port', async () => {
  const { application, service } = running
  await application.page.goto('http://app.orvanta.localhost/index')
  const session = await application.page.context().newCDPSession(application.page)
  // Otherwise the page's content security policy could stop the request by itself. The bypass
  // applies from the next load, hence the reload.
  await session.send('Page.setBypassCSP', { enabled: true })
  await application.page.reload()
  // Cookies are not separated by port, so another port on the same host is where one could be sent
  // along.
  const url = `http://orvanta.localhost:${new URL(service.apiUrl).port}/leak`
  // Success and failure both become a string, so a refused request does not fail the test here;
  // what counts is what the service received.
  await application.page.evaluate(
    (url) => fetch(url, { mode: 'no-cors', credentials: 'include' }).then(String, String),
    url,
  )
  await session.detach()
  expect(service.control.requests({ path: '/leak' })).toEqual([])
})
