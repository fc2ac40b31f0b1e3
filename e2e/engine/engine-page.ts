import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { build, type InlineConfig, preview } from 'vite'
import { findBrowser } from '../../app/src/runtime/browser/find-browser.mjs'
import { builtInFonts } from '../../engine/fonts/built-in/vite-plugin'
import { unifontWithoutNode } from '../../engine/fonts/web/vite-plugin'

export interface EnginePages {
  url: string
  /** A fresh test page whose canvas is ready. The previous one is closed. */
  open(options?: BrowserContextOptions, query?: string): Promise<Page>
  close(): Promise<void>
}

/**
 * Builds and serves the engine's test page and starts a browser; share the result within a file.
 */
export async function serveEnginePage(): Promise<EnginePages> {
  const outDir = mkdtempSync(join(tmpdir(), 'orvanta-engine-'))
  // The page is bundled, because the dev server would send each fresh page hundreds of modules.
  const config = {
    configFile: false,
    root: join(import.meta.dirname, 'page'),
    logLevel: 'error',
    plugins: [builtInFonts(), unifontWithoutNode()],
    build: { outDir, minify: false, reportCompressedSize: false },
    preview: { port: 0, host: '127.0.0.1' },
  } satisfies InlineConfig
  const [browser] = await Promise.all([
    chromium.launch({ executablePath: findBrowser() }),
    build(config),
  ])
  const server = await preview(config)
  const url = server.resolvedUrls!.local[0]!
  let page: Page | undefined
  return {
    url,
    async open(options, query = '') {
      await page?.close()
      page = await browser.newPage({ viewport: { width: 800, height: 600 }, ...options })
      page.on('pageerror', (error) => console.error(error))
      await page.goto(url + query)
      await page.waitForFunction(() => 'engine' in window)
      return page
    },
    async close() {
      await browser.close()
      await server.close()
      rmSync(outDir, { recursive: true, force: true })
    },
  }
}

export interface Screenshot {
  width: number
  height: number
  /** Red, green and blue from 0 to 255, at device pixel coordinates. */
  colorAt(x: number, y: number): number[]
}

/** What the window shows once the scheduled draws are done. */
export async function screenshot(page: Page): Promise<Screenshot> {
  await page.evaluate(() => engine.drawn())
  const { width, height, data } = PNG.sync.read(await page.screenshot())
  return {
    width,
    height,
    colorAt(x, y) {
      const offset = (y * width + x) * 4
      return [...data.subarray(offset, offset + 3)]
    },
  }
}
