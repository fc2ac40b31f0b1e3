/*
 * Starts a worker after the test driver has disconnected, and takes a downloaded file, named by
 * the worker's message, as proof that it ran.
 */
import { readdirSync } from 'node:fs'
import { expect, onTestFinished, test } from 'vitest'
import { launchWithService } from '../support/launch-with-service'

// Playwright resumes every paused worker itself, so this test has to disconnect it.
test("a page's worker runs without a test driver", async () => {
  const { application, service, close } = await launchWithService()
  onTestFinished(close)
  const { page, downloads } = application
  const path = '/api/v2/layer-fonts/manifest'
  // The held answer is the page's cue: the worker is created when it arrives, which is after the
  // disconnection.
  const release = service.control.holdNext({ path })

  await page.evaluate((path) => {
    const toUrl = (text: string) => URL.createObjectURL(new Blob([text]))
    // The promise is not returned, since evaluate would then wait for an answer that is released
    // later.
    void window.orvantaDesktop?.api.request({ path }).then(() => {
      new Worker(toUrl('postMessage("worker.txt")')).onmessage = ({ data }) =>
        Object.assign(document.createElement('a'), { href: toUrl('ran'), download: data }).click()
    })
  }, path)
  await page.context().browser()?.close()
  release()

  await expect.poll(() => readdirSync(downloads)).toEqual(['worker.txt'])
})
