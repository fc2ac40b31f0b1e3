import { join } from 'node:path'
import type { BrowserContextOptions, Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { builtInFonts } from '../../engine/fonts/built-in/vite-plugin'
import { serveFixture } from '../support/serve-fixture'

export interface EnginePages {
  /** A fresh test page whose canvas is ready. The previous one is closed. */
  open(options?: BrowserContextOptions): Promise<Page>
  close(): Promise<void>
}

/** Serves the engine's test page and starts a browser; share the result within a test file. */
export async function serveEnginePage(): Promise<EnginePages> {
  const fixture = await serveFixture(join(import.meta.dirname, 'page/engine-page.tsx'), [
    builtInFonts(),
  ])
  let page: Page | undefined
  return {
    async open(options) {
      await page?.close()
      page = await fixture.browser.newPage({ viewport: { width: 800, height: 600 }, ...options })
      page.on('pageerror', (error) => console.error(error))
      await page.goto(fixture.url)
      await page.waitForFunction(() => 'engine' in window)
      return page
    },
    close: () => fixture.close(),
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
