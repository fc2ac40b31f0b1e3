import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import type { LocalService } from '../../local-service/start-local-service'
import { launchApplication } from '../launch-application'
import { launchWithService } from '../with-service'
import { openBareBrowser, startStaticPage } from './bare-browser'
import { compare } from './compare'

const START_RUNS = 7
/** Long after the first page is shown. */
const START_MS = 2000
const PICTURE_RUNS = 21
const CALL_RUNS = 9
const CALLS = 200
const PICTURE_BYTES = 20 * 1024 * 1024

/** Prints the application's times as multiples of the bare thing's, each pair measured side by side. */
export async function measure(): Promise<void> {
  const site = await startStaticPage()
  const { application, service, close } = await launchWithService()
  const bare = await openBareBrowser(site.address)
  const { page } = application
  try {
    const { apiUrl, webUrl, control } = service
    await compare('First local page / static page in the same browser', 1.3, START_RUNS, {
      ours: () =>
        timeStart(() => {
          const cookies = control.createSession()
          return launchApplication({ apiUrl, webUrl, cookies, attachAfterMs: START_MS })
        }),
      bare: () => timeStart(() => openBareBrowser(site.address, START_MS)),
    })
    await compare('Small bridge call / loopback HTTP call', 3, CALL_RUNS, {
      ours: () => timeCalls(page, 'orvantaDesktop.getEnvironment()'),
      bare: () => timeCalls(bare.page, "fetch('/call').then((answer) => answer.json())"),
    })
    const path = await uploadPicture(service, bare.page)
    await compare('20 MB protected picture / straight from the service', 1.2, PICTURE_RUNS, {
      ours: () => timePicture(page, `orvanta://api${path}`),
      bare: () => timePicture(bare.page, `${apiUrl}/api${path}`),
    })
  } finally {
    await Promise.all([close(), bare.close()])
    site.close()
  }
}

/** From the start of the process to the first thing that its page shows. */
async function timeStart(
  open: () => Promise<{ page: Page; close(): Promise<void> }>,
): Promise<number> {
  const started = Date.now()
  const { page, close } = await open()
  const shown = await page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((list) => {
          const paint = list.getEntriesByName('first-contentful-paint')[0]
          if (paint) resolve(performance.timeOrigin + paint.startTime)
        }).observe({ type: 'paint', buffered: true })
      }),
  )
  await close()
  return shown - started
}

async function uploadPicture({ apiUrl, control }: LocalService, page: Page): Promise<string> {
  const cookies = Object.entries(control.createSession())
  // The page loads it from the service itself as well, as no page of the application does.
  await page.context().addCookies(
    cookies.map(([name, value]) => ({
      name,
      value,
      url: apiUrl,
      sameSite: 'None',
      secure: true,
    })),
  )
  // Bytes behind the end of a picture must be loaded but cost no time to decode.
  const picture = PNG.sync.write(new PNG({ width: 16, height: 16 }))
  const file = new Blob([new Uint8Array(picture), new Uint8Array(PICTURE_BYTES - picture.length)])
  const form = new FormData()
  form.set('asset_type', 'reference_image')
  form.set('file', new File([file], 'large.png', { type: 'image/png' }))
  const reply = await fetch(`${apiUrl}/api/assets`, {
    method: 'POST',
    headers: { cookie: cookies.map(([name, value]) => `${name}=${value}`).join('; ') },
    body: form,
  })
  const { data } = (await reply.json()) as { data: { asset: { id: string } } }
  // The bare browser loads it on a page of the service, with the session as its cookie.
  await page.context().addCookies(cookies.map(([name, value]) => ({ name, value, url: apiUrl })))
  await page.goto(`${apiUrl}/api/me`)
  return `/assets/${data.asset.id}/content`
}

function timePicture(page: Page, address: string): Promise<number> {
  return page.evaluate(async (url) => {
    const picture = new Image()
    const started = performance.now()
    // Never the browser's own copy.
    picture.src = `${url}?${Math.random()}`
    await new Promise((resolve, reject) => {
      picture.onload = resolve
      picture.onerror = () => reject(new Error(`${url} did not load`))
    })
    return performance.now() - started
  }, address)
}

function timeCalls(page: Page, call: string): Promise<number> {
  return page.evaluate(`(async () => {
    const started = performance.now()
    for (let count = 0; count < ${CALLS}; count++) await ${call}
    return (performance.now() - started) / ${CALLS}
  })()`)
}
