/*
 * Measures what the desktop application adds to a plain browser: at start, for a small bridge call
 * and for a large image. One application with its service, one bare browser and one static site
 * stay open throughout, while each start-up run opens and closes a process of its own. The upload
 * must come after the timing of the calls, because it moves the bare page from the static site to
 * the service's origin, where the relative URL '/call' would no longer reach the static server.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import type { LocalService } from '../../local-service/start-local-service'
import { connectToPage, launchApplication, waitForFirstPage } from '../support/launch-application'
import { launchWithService } from '../support/launch-with-service'
import { openBareBrowser, startStaticPage } from './bare-browser'
import { compare } from './compare'

/**
 * An odd number of runs gives the median a true middle: of 7 sorted times it takes index 3.
 */
const START_RUNS = 7
/** Long enough for the first page to paint before Playwright attaches. */
const ATTACH_DELAY_MS = 2000
const IMAGE_RUNS = 21
const CALL_RUNS = 9
/**
 * A single call is short for a page's coarse clock, so each run reports the average of this many.
 */
const CALLS = 200
const IMAGE_BYTES = 20 * 1024 * 1024

/** Prints each timing as a multiple of the same work in a bare browser. */
export async function measure(): Promise<void> {
  // Node parses these certificates at every launch, but users' machines rarely set the variable.
  delete process.env.NODE_EXTRA_CA_CERTS
  const site = await startStaticPage()
  const { application, service, close } = await launchWithService()
  const bare = await openBareBrowser(site.url)
  const { page } = application
  try {
    const { apiUrl, webUrl, control } = service
    await compare('First local page / static page in the same browser', 1.7, START_RUNS, {
      ours: () =>
        timeStart(() => {
          // The clock in timeStart is already running, so creating the session counts towards the
          // start.
          const cookies = control.createSession()
          return launchApplication({ apiUrl, webUrl, cookies, attachAfterMs: ATTACH_DELAY_MS })
        }),
      bare: () => timeStart(() => openBareBrowser(site.url, ATTACH_DELAY_MS)),
    })
    await compare('npm start / static page in the same browser', 2.8, START_RUNS, {
      ours: () => timeStart(runNpmStart),
      bare: () => timeStart(() => openBareBrowser(site.url, ATTACH_DELAY_MS)),
    })

    await compare('Small bridge call / loopback HTTP call', 3, CALL_RUNS, {
      ours: () => timeCalls(page, 'orvantaDesktop.getEnvironment()'),
      bare: () => timeCalls(bare.page, "fetch('/call').then((response) => response.json())"),
    })
    const path = await uploadImage(service, bare.page)
    await compare('20 MB protected image / straight from the service', 1.2, IMAGE_RUNS, {
      ours: () => timeImage(page, `orvanta://api${path}`),
      bare: () => timeImage(bare.page, `${apiUrl}/api${path}`),
    })
  } finally {
    await Promise.all([close(), bare.close()])
    site.close()
  }
}

/** Runs `npm start` with nothing to build, on its own local service and an empty profile. */
async function runNpmStart() {
  const userData = mkdtempSync(join(tmpdir(), 'orvanta-bench-'))
  // npm sets npm_execpath for the scripts that it runs, so this benchmark must itself be started
  // through npm.
  const npm = spawn(process.execPath, [process.env.npm_execpath!, 'start'], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      ORVANTA_RUNTIME_HEADLESS: '1',
      ORVANTA_RUNTIME_DEBUG_PORT: '0',
      ORVANTA_RUNTIME_USER_DATA: userData,
    },
  })
  const { page } = await connectToPage(npm, ATTACH_DELAY_MS)
  await waitForFirstPage(page)
  return {
    page,
    async close() {
      // Listening starts before the request to quit, or a fast exit could go unnoticed and the
      // wait would never end.
      const exited = once(npm, 'exit')
      await page.evaluate(() => window.orvantaDesktop!.updates.quit())
      await exited
      rmSync(userData, { recursive: true, force: true })
    },
  }
}

/** Milliseconds from process start to first contentful paint. */
async function timeStart(
  open: () => Promise<{ page: Page; close(): Promise<void> }>,
): Promise<number> {
  // Wall-clock time, because the paint is timed in another process. There, timeOrigin + startTime
  // also counts from the epoch: a start at 1,000, an origin of 1,400 and a paint at 300 give 1,700
  // - 1,000 = 700 ms.
  const started = Date.now()
  const { page, close } = await open()
  const shown = await page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // The page has usually painted long before this script runs, and `buffered` delivers that
        // earlier entry too. Without it the promise could wait forever.
        new PerformanceObserver((list) => {
          const paint = list.getEntriesByName('first-contentful-paint')[0]
          if (paint) resolve(performance.timeOrigin + paint.startTime)
        }).observe({ type: 'paint', buffered: true })
      }),
  )
  // The paint time is already known, so closing does not count.
  await close()
  return shown - started
}

async function uploadImage({ apiUrl, control }: LocalService, page: Page): Promise<string> {
  const cookies = Object.entries(control.createSession())
  // Trailing bytes must be transferred but take no time to decode.
  const image = PNG.sync.write(new PNG({ width: 16, height: 16 }))
  // The padding is shortened by the size of the PNG, so that the file has exactly 20,971,520
  // bytes.
  const file = new Blob([new Uint8Array(image), new Uint8Array(IMAGE_BYTES - image.length)])
  const form = new FormData()
  form.set('asset_type', 'reference_image')
  form.set('file', new File([file], 'large.png', { type: 'image/png' }))
  const response = await fetch(`${apiUrl}/api/assets`, {
    method: 'POST',
    headers: { cookie: cookies.map(([name, value]) => `${name}=${value}`).join('; ') },
    body: form,
  })
  const { data } = (await response.json()) as { data: { asset: { id: string } } }
  // The bare browser fetches the image from the service's own origin, with the session cookie.
  await page.context().addCookies(cookies.map(([name, value]) => ({ name, value, url: apiUrl })))
  await page.goto(`${apiUrl}/api/me`)
  return `/assets/${data.asset.id}/content`
}

function timeImage(page: Page, url: string): Promise<number> {
  return page.evaluate(async (url) => {
    const image = new Image()
    const started = performance.now()
    // Bypass the HTTP cache.
    image.src = `${url}?${Math.random()}`
    // Setting the handlers after `src` is in time, since load and error events arrive in a later
    // task.
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = () => reject(new Error(`${url} did not load`))
    })
    return performance.now() - started
  }, url)
}

function timeCalls(page: Page, call: string): Promise<number> {
  // The call is pasted into the script as source text, so it must be an expression. Each one is
  // awaited before the next starts, which measures latency and not throughput.
  return page.evaluate(`(async () => {
    const started = performance.now()
    for (let count = 0; count < ${CALLS}; count++) await ${call}
    return (performance.now() - started) / ${CALLS}
  })()`)
}
