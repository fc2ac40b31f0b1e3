/*
 * Takes a delivered project through the whole editor: separating its image, changing one text, and
 * exporting in three formats. The service advances the separation only as the test steps it, and
 * the document from the last step supplies the URLs, canvas size and names that are checked later.
 * An export made before the edit is the baseline for the stray ink check and for proving that the
 * edit shows. The PNG made after the edit is then the reference for the JPG and the PSD, so the
 * order of the exports matters.
 */
import { imageSize } from 'image-size'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  composePsdLayers,
  differingShare,
  psdLayer,
  readPsd,
} from '../../layer-editor/testing/read-psd'
import { countStrayInk } from '../../layer-editor/testing/stray-ink'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { EditorDriver, navigateInPage } from './editor-driver'
import { decodeJpeg, exportFile } from './export-driver'

const RECOGNIZED = '自然晾晒'
const EDITED = '手工削皮 Nine Wishes'
/** Edges differ a little between the formats. The tolerance is in 8-bit channel levels. */
const TOLERANCE = 24
/** The service renders the poster on demand, which is slow on a busy machine. */
const STEP_TIMEOUT_MS = 60_000

let running: ApplicationWithService

beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

async function fetchPng(path: string): Promise<PNG> {
  const { apiUrl, control } = running.service
  // This request does not come from the page, so it carries a session of its own. The entries
  // become one header of `name=value` pairs joined by semicolons.
  const cookie = Object.entries(control.createSession())
    .map(([name, value]) => `${name}=${value}`)
    .join('; ')
  const response = await fetch(new URL(path, apiUrl), { headers: { cookie } })
  return PNG.sync.read(Buffer.from(await response.arrayBuffer()))
}

test('a delivered image is separated, edited and exported as PNG, JPG and PSD', {
  timeout: 3 * STEP_TIMEOUT_MS,
}, async () => {
  const { application, service } = running
  const { page } = application
  page.setDefaultTimeout(STEP_TIMEOUT_MS)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const { project } = service.control.seedProject({ state: 'delivered', imageCount: 1 })
  await navigateInPage(page, `/agent?project_id=${project.id}`)
  await page.getByRole('button', { name: '图层编辑', exact: true }).click()

  await page.getByRole('button', { name: 'AI 图层分离' }).click()
  await page.getByText('正在分离文字和背景图层').waitFor()
  const documentId = new URL(page.url()).pathname.split('/').at(-1)!
  await service.control.stepSeparation(documentId)
  // The separation takes two steps. The result of the first is dropped, and the editor driver gets
  // the document that the second returns.
  const editor = new EditorDriver(running, await service.control.stepSeparation(documentId))
  await page.getByRole('button', { name: '重新分离' }).waitFor()
  await editor.waitUntilReady()
  const untouched = PNG.sync.read((await exportFile(application, 'png')).bytes)
  const source = await fetchPng(editor.document.source_url)
  const background = await fetchPng(editor.document.clean_background_url!)
  // Each text is checked by itself, so a failure names the layer that left ink behind.
  for (const text of editor.document.document.nodes.filter(({ type }) => type === 'text')) {
    expect(countStrayInk(source.data, untouched.data, background, text), text.name).toBe(0)
  }

  await editor.selectRow(RECOGNIZED)
  await editor.properties.getByLabel('文字', { exact: true }).fill(EDITED)
  await editor.selectRow('无字背景')

  const png = PNG.sync.read((await exportFile(application, 'png')).bytes)
  // The node is looked up by its new text, so this also shows that the edit was saved. Its name
  // and position lead to the PSD layer below.
  const saved = editor.lastSavedNodes().find(({ text }) => text === EDITED)!
  expect(png).toMatchObject(editor.document.canvas)
  // Without this check, the format comparisons below would also pass if all exports had missed the
  // edit.
  expect(differingShare(png.data, untouched.data, TOLERANCE)).toBeGreaterThan(0)

  const jpg = await exportFile(application, 'jpg')
  expect(imageSize(jpg.bytes).type).toBe('jpg')
  // JPG is lossy, so a share below 0.005 may differ by more than the tolerance. The PSD
  // comparisons below allow none.
  expect(differingShare(await decodeJpeg(page, jpg.bytes), png.data, TOLERANCE)).toBeLessThan(0.005)

  const file = await exportFile(application, 'psd')
  expect(file.name).toBe(`${editor.document.project_name}.psd`)
  const psd = readPsd(file.bytes)
  const { text, left, top } = psdLayer(psd, saved.name)
  expect(text).toBe(EDITED)
  // The layer also holds what glyphs paint beyond their box.
  expect(Math.hypot(left - saved.x, top - saved.y)).toBeLessThan(4)
  // The layers are put together here and compared with both the composite stored in the PSD and
  // the PNG. A layer that is misplaced or missing would show even if the stored composite were
  // right.
  const composed = await composePsdLayers(psd)
  expect(differingShare(composed, await psd.composite(), TOLERANCE)).toBe(0)
  expect(differingShare(composed, png.data, TOLERANCE)).toBe(0)
})
