import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import type { Application } from '../support/launch-application'

const MENU_ITEMS = { png: '导出 PNG 图片', jpg: '导出 JPG 图片', psd: '导出 PSD 文件' }
const DOWNLOAD_TIMEOUT_MS = 20_000

/** Exports the image whose background is selected and returns the downloaded file. */
export async function exportFile(
  { page, downloads }: Application,
  format: keyof typeof MENU_ITEMS,
): Promise<{ name: string; bytes: Buffer }> {
  const earlier = readdirSync(downloads)
  const trigger = page.getByRole('button', { name: '导出', exact: true })
  await trigger.click()
  await page.getByRole('menuitem', { name: MENU_ITEMS[format] }).click()
  // The button reads "导出中…" until the export ends.
  await trigger.waitFor()

  // The browser finishes a download asynchronously, and only then gives the file its name.
  for (const deadline = Date.now() + DOWNLOAD_TIMEOUT_MS; Date.now() < deadline; await delay(50)) {
    const name = readdirSync(downloads).find(
      (file) => file.endsWith(`.${format}`) && !earlier.includes(file),
    )
    if (name) return { name, bytes: readFileSync(join(downloads, name)) }
  }
  const alerts = await page.getByRole('alert').allTextContents()
  throw new Error(`No ${format} file was downloaded. ${alerts.join(' ')}`)
}

/** Returns RGBA, as the browser decodes it. */
export async function decodeJpeg(page: Page, bytes: Buffer): Promise<Buffer> {
  const pngUrl = await page.evaluate(async (base64) => {
    const image = Object.assign(new Image(), { src: `data:image/jpeg;base64,${base64}` })
    await image.decode()
    const { width, height } = image
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    canvas.getContext('2d')!.drawImage(image, 0, 0)
    return canvas.toDataURL()
  }, bytes.toString('base64'))
  return PNG.sync.read(Buffer.from(pngUrl.split(',')[1]!, 'base64')).data
}
