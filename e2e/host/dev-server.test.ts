/*
 * Launches the application in development mode against a small local HTTP server that takes the
 * place of the dev server. The server answers each path with a page titled after it, so a title
 * tells which path was loaded. It must be listening before the launch, because its address goes
 * into the environment.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let pages: Server
let running: ApplicationWithService

beforeAll(async () => {
  pages = createServer((request, response) => {
    // `running` is read when the request comes in, by which time the launch has set it.
    if (request.url === '/away') {
      response.writeHead(302, { location: `${running.service.webUrl}/settings` }).end()
    } else {
      response.setHeader('Content-Type', 'text/html').end(`<title>${request.url}</title>`)
    }
  })
  // Port 0 lets the system choose a free port, which `address()` reports only once the server is
  // listening.
  await new Promise<void>((resolve) => pages.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(pages.address() as AddressInfo).port}`
  running = await launchWithService({
    environment: { NODE_ENV: 'development', ORVANTA_DESKTOP_RENDERER_URL: url },
  })
})
afterAll(async () => {
  await running?.close()
  // Open keep-alive connections would delay the end of the server.
  pages.closeAllConnections()
  pages.close()
})

test('pages from a dev server get the bridge and protected images', async () => {
  const { page } = running.application
  const seen = await page.evaluate(async () => {
    const { getEnvironment, assets } = window.orvantaDesktop!
    const canvas = document.createElement('canvas')
    // The unusual width identifies the uploaded image when it is read back through the protected
    // URL.
    canvas.width = 30
    const { asset } = (await assets.upload({
      fileName: 'a.png',
      mimeType: 'image/png',
      assetType: 'reference_image',
      base64: canvas.toDataURL().split(',')[1]!,
    })) as { asset: { id: string } }
    const image = new Image()
    image.src = `orvanta://api/assets/${asset.id}/content`
    await image.decode()
    return { mode: (await getEnvironment()).rendererMode, width: image.naturalWidth }
  })
  expect(seen).toEqual({ mode: 'development', width: 30 })
})

test('a redirect to a service page returns to the local pages', async () => {
  const { page } = running.application
  await page.evaluate(() => {
    document.title = 'left behind'
    location.href = '/away'
  })
  await expect.poll(() => page.title()).toBe('/index')
})
