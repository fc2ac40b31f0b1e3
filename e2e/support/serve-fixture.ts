import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { createServer } from 'vite'
import { findBrowser } from '../../app/src/runtime/browser/find-browser.mjs'

export interface FixtureServer {
  browser: Browser
  url: string
  close(): Promise<void>
}

/** Serves a module that renders into `#root` as a page, without the host, and starts a browser. */
export async function serveFixture(modulePath: string): Promise<FixtureServer> {
  const cacheDir = mkdtempSync(join(tmpdir(), 'orvanta-fixture-'))
  const html = `<!doctype html><meta charset="utf-8"><div id="root"></div><div id="toasts"></div>
    <script type="module" src="/${basename(modulePath)}"></script>`
  const server = await createServer({
    configFile: false,
    root: dirname(modulePath),
    cacheDir,
    appType: 'custom',
    logLevel: 'error',
    // Dependencies discovered later would reload the page in the middle of a test.
    optimizeDeps: { entries: [basename(modulePath)] },
    server: { port: 0, host: '127.0.0.1', watch: null },
  })
  server.middlewares.use('/page', (_, response) => {
    response.setHeader('Content-Type', 'text/html').end(html)
  })
  await server.listen()
  const browser = await chromium.launch({ executablePath: findBrowser() })
  return {
    browser,
    url: `${server.resolvedUrls?.local[0]}page`,
    async close() {
      await browser.close()
      await server.close()
      rmSync(cacheDir, { recursive: true, force: true })
    },
  }
}
