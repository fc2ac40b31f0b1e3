/*
 * Checks the profiler from outside: its display by a pixel, its draw call count by the renderer's
 * stats, and its saved frame by reading the downloaded file.
 */
import { readFile } from 'node:fs/promises'
import { afterAll, expect, test } from 'vitest'
import { screenshot, serveEnginePage } from './engine-page'

const pages = await serveEnginePage()
afterAll(() => pages.close())

test('the profiler shows its display, counts WebGL draw calls and saves a frame', async () => {
  const page = await pages.open()
  await page.evaluate(() => {
    const fills = [engine.solidFill({ r: 1, g: 0, b: 0, a: 1 })]
    engine.add('ELLIPSE', { x: 350, y: 200, width: 200, height: 200, fills })
    engine.mountProfilerPanel()
  })
  // The empty page is light at this point and the ellipse does not reach it, so a dark red channel
  // means that the display is there.
  const isPanelShown = async () => (await screenshot(page)).colorAt(310, 30)[0]! < 100
  const toggle = () => page.getByRole('button', { name: 'Toggle profiler' }).click()

  await toggle()
  expect(await isPanelShown()).toBe(true)
  const drawCalls = await page.evaluate(() => engine.editor.renderer!.profiler.stats.drawCalls)
  expect(drawCalls).toBeGreaterThan(0)

  // The wait is set up before the click, so the download cannot be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Save profile' }).click(),
  ])
  expect(download.suggestedFilename()).toMatch(/^tessaline-frame-\d+\.speedscope\.json$/)
  const { profiles } = JSON.parse(await readFile(await download.path(), 'utf8'))
  // Exactly two events may be present: one span that opens and closes.
  expect(profiles[0].events).toMatchObject([{ type: 'O' }, { type: 'C' }])

  await toggle()
  expect(await isPanelShown()).toBe(false)
})
