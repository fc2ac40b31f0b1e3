/*
 * Follows the routes into and out of the layer editor in one running application: opening an image
 * from a project, leaving by navigation, resizing, reloading or closing, and coming back. Much of
 * it checks that edits survive on the way. Before each test a new project is seeded, the record of
 * requests is cleared and the project is opened in the shared page. The tests control timing by
 * holding or failing the next matching request in the service, then judge by what the page shows
 * and what the service received.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { FontManifest, LayerFont } from '../../contract/font-manifest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { navigateInPage, saveDocument } from './editor-driver'

const DOCUMENTS = '/api/v2/layer-documents'
const DOCUMENT = '/api/v2/layer-documents/:id'
const IMAGE = '/api/v2/layer-assets/:id/content'

let running: ApplicationWithService
let page: Page
let projectId: string

beforeAll(async () => {
  running = await launchWithService()
  page = running.application.page
})
afterAll(() => running?.close())

beforeEach(async () => {
  const { control } = running.service
  projectId = control.seedProject({ state: 'delivered' }).project!.id
  // `received` reads this record, so requests of earlier tests would spoil the counts.
  control.clearRequests()
  await openProject()
})

async function openProject(): Promise<void> {
  await navigateInPage(page, `/agent?project_id=${projectId}`)
  await editButton().waitFor()
}

const editButton = () => page.getByRole('button', { name: '图层编辑' })
const saveButton = () => page.getByRole('button', { name: '保存', exact: true })
const projectCrumb = () => page.getByTitle('回到项目对话')
/** The eye of a row in the layer list, which is displayed on hover or while the layer is hidden. */
const eye = (action: '隐藏' | '显示', name = '文字图层') =>
  page.locator(`.layer-editor-host:not([inert]) button[aria-label="${action}${name}"]`)
/**
 * The eye is hidden until its row is hovered, so this waits for `attached` instead of visibility.
 * The selector also requires a host that is not inert.
 */
const editorShown = () => eye('隐藏').waitFor({ state: 'attached' })
const resize = (width: number) => page.setViewportSize({ width, height: 900 })

async function openEditor(): Promise<void> {
  // The double click also checks that a second click starts no second request: the first test
  // expects three in all, two that fail and one from here.
  await editButton().dblclick()
  await editorShown()
}

async function hideLayer(name = '文字图层'): Promise<void> {
  // The eye can be clicked only while it is displayed, so the pointer goes to the row first.
  await page.getByRole('list', { name: '图层树' }).getByText(name, { exact: true }).hover()
  await eye('隐藏', name).click()
}

/** Leaves one edit in a running save and another one unsaved. */
async function editDuringSave(): Promise<void> {
  await hideLayer()
  await saveButton().click()
  // Callers hold the save request in the service beforehand. Without that, the first save could
  // end before this edit, and nothing would overlap.
  await hideLayer('原图用户图层')
}

async function leaveWithFailingSave(leave: () => Promise<unknown>, layer?: string): Promise<void> {
  // Set before the edit, because the autosave may send the change before `leave` does. Failures
  // queue up: one that a caller has set earlier is used first.
  running.service.control.failNext({ method: 'PATCH', path: DOCUMENT, status: 503 })
  await hideLayer(layer)
  await leave()
  await page.getByText('最后的修改未能保存').waitFor()
}

function received(method: string, path: string) {
  return running.service.control.requests({ method, path })
}

test('opening a delivered image reuses its idempotency key; Back leads to the project', async () => {
  // The two failures are used in this order, the first by the opening click and the second by the
  // retry.
  for (const message of ['服务繁忙。', '仍然繁忙。']) {
    running.service.control.failNext({ method: 'POST', path: DOCUMENTS, status: 500, message })
  }
  await editButton().click()
  await page.getByRole('alert').getByText('服务繁忙。').waitFor()
  await page.getByRole('button', { name: '重试' }).click()
  await page.getByRole('alert').getByText('仍然繁忙。').waitFor()
  await page.getByRole('button', { name: '返回', exact: true }).click()

  await openEditor()
  const keys = received('POST', DOCUMENTS).map(({ headers }) => headers['idempotency-key'])
  // All three attempts must carry the key of the first, even the one made after going back to the
  // project and opening the image anew.
  expect(keys).toEqual([expect.stringMatching(/^layer-entry:[0-9a-f-]{36}$/), keys[0], keys[0]])
  // The answer to the POST is enough to show the editor. Only the reload below, which starts
  // without that answer, has to fetch the document.
  expect(received('GET', DOCUMENT)).toHaveLength(0)

  await page.reload()
  await editorShown()
  expect(received('GET', DOCUMENT)).toHaveLength(1)
  await page.goBack()
  await editButton().waitFor()
  expect(page.url()).toContain(`/agent?project_id=${projectId}`)
})

test('an editor that is left while it loads creates no canvas; a later one frees its own', async () => {
  const contexts = await page.evaluateHandle(() => {
    const { getContext } = HTMLCanvasElement.prototype
    const created = new Set<WebGL2RenderingContext>()
    // Wraps `getContext` to record each WebGL 2 context. Repeated calls on one canvas return the
    // same context, which the set keeps once.
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...args) {
      const context = Reflect.apply(getContext, this, args)
      if (context instanceof WebGL2RenderingContext) created.add(context)
      return context
    } as typeof getContext
    // The handle refers to the live set in the page, so `areLost` also sees contexts that are
    // created later.
    return created
  })
  const areLost = () => contexts.evaluate((all) => [...all].map((gl) => gl.isContextLost()))
  const release = running.service.control.holdNext({ path: IMAGE })
  await editButton().click()
  await page.getByText('正在加载图片与字体目录…').waitFor()
  await page.getByRole('button', { name: '返回', exact: true }).click()
  await editButton().waitFor()
  // The image arrives only after its editor was left, which is when a late canvas could be
  // created.
  release()

  await openEditor()
  // A single entry means that the abandoned editor made no context. Two entries would show that it
  // had.
  expect(await areLost()).toEqual([false])
  await projectCrumb().click()
  await editButton().waitFor()
  // The same context is now lost, so leaving the editor gave up its graphics resources instead of
  // waiting for garbage collection.
  expect(await areLost()).toEqual([true])
})

test('a narrow window shows the document, and a wide one the editor with all edits', async () => {
  await openEditor()
  const release = running.service.control.holdNext({ method: 'PATCH', path: DOCUMENT })
  await editDuringSave()
  await resize(767)
  // The read-only view has to wait here, since the first save is still held and the second edit is
  // not yet sent.
  await page.getByText('正在载入图层文档…').waitFor()
  release()
  await page.getByText('当前状态：ready').waitFor()

  await resize(1440)
  // This was the edit made during the held save, so its return shows that the switch to the narrow
  // view lost nothing.
  await eye('显示', '原图用户图层').waitFor()
  await eye('显示').click()
  await saveDocument(page)
  // One save for each step: the held one, the one with the second edit, and the one after the
  // layer is shown again.
  expect(received('PATCH', DOCUMENT)).toHaveLength(3)
  expect(await page.getByRole('alert').count()).toBe(0)
})

test('an image reopened during its final save shows the last edits', async () => {
  await openEditor()
  const saves = { method: 'PATCH', path: DOCUMENT }
  // One hold for each save: the one started by the button and the final one that carries the
  // second edit.
  const releases = [saves, saves].map(running.service.control.holdNext)
  await editDuringSave()
  await page.goBack()
  await editButton().waitFor()
  releases[0]!()
  // The final save goes out only after the first has ended. It must be under way before the image
  // is reopened.
  await expect.poll(() => received('PATCH', DOCUMENT).length).toBe(2)

  await editButton().click()
  // While the final save is held, the reopened image has to wait, as the service does not have the
  // last edit yet.
  await page.getByText('正在准备图层文档…').waitFor()
  releases[1]!()
  await eye('显示', '原图用户图层').waitFor()
})

test('the editor remounts after a back/forward cache restore or a canceled unload', async () => {
  await openEditor()
  await page.goto(new URL('/models', page.url()).href)
  // The timer lets `evaluate` return before the navigation destroys the context it runs in.
  await page.evaluate(() => void setTimeout(() => history.back()))
  await hideLayer()
  await saveDocument(page)

  await page.evaluate(() => void setTimeout(() => location.assign('https://elsewhere.example/')))
  // The eye disappears as the page starts to unload. The click below then needs an editor that is
  // back and still has the layer hidden.
  await eye('显示').waitFor({ state: 'detached' })
  await eye('显示').click()
  await saveDocument(page)
})

test('going offline and back online neither remounts the editor nor refetches', async () => {
  await openEditor()
  const editor = await page.locator('.layer-editor-canvas').elementHandle()
  running.service.control.clearRequests()
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  await hideLayer()
  await saveDocument(page)
  // A remount would have put a new canvas in place and left this one disconnected.
  expect(await editor?.evaluate((element) => element.isConnected)).toBe(true)
  expect(received('GET', DOCUMENT)).toHaveLength(0)
})

test('a locally generated image is uploaded only once', async () => {
  const source = await page.evaluate(
    async ([baseUrl, projectId]) => {
      const { models, images } = window.orvantaDesktop!
      const model = { name: '工作室', baseUrl, modelId: 'poster-image-1', enabled: true }
      const { id: profileId } = await models.saveImageModelProfile(model)
      const { items } = await images.generateLocal({ projectId, profileId, prompts: ['礼盒'] })
      return items[0]!.id
    },
    [running.service.apiUrl, projectId] as const,
  )
  // The two addresses differ only in `entry`, so the second visit is a new opening of the same
  // local image.
  for (const entry of ['first', 'second']) {
    const query = new URLSearchParams({ kind: 'local', source, project: projectId, entry })
    await navigateInPage(page, `/agent/layer-editor/open?${query}`)
    await editorShown()
    await page.getByLabel('当前位置').getByText('图 1').waitFor()
  }
  expect(received('POST', '/api/projects/:id/assets')).toHaveLength(1)
  // Skips the first opening: the second must also name an uploaded asset as its source, though
  // nothing was uploaded for it.
  const [, opened] = received('POST', DOCUMENTS)
  expect(opened?.body).toMatchObject({ source: { kind: 'asset' } })
})

test('a new layer project begins with an image and opens it from then on', async () => {
  const path = await page.evaluate(async () => {
    const headers = { 'Idempotency-Key': crypto.randomUUID() }
    const request = { path: '/api/v2/layer-projects', method: 'POST', headers, body: {} }
    const { body } = await window.orvantaDesktop!.api.request(request)
    const { data } = body as { data: { project: { id: string } } }
    return `/agent/layer-editor/project/${data.project.id}`
  })
  await navigateInPage(page, path)
  // Any valid PNG will do, so a screenshot of the page serves as the image.
  const file = { name: '礼盒.png', mimeType: 'image/png', buffer: await page.screenshot() }
  await page.getByLabel('选择图层编辑图片').setInputFiles(file)
  await editorShown()
  const opened = page.url()

  await navigateInPage(page, path)
  await editorShown()
  // The same address means that the project led to its existing document and did not ask for an
  // image again.
  expect(page.url()).toBe(opened)
})

test('the guide to the review filters is shown once, as soon as the editor has them', async () => {
  const { id } = await running.service.control.seedLayerDocument({
    separated: true,
    nodes: [{ id: 'text', type: 'text', text: '礼盒', needs_review: true }],
  })
  // Opened without the `EditorDriver`, whose `waitUntilReady` would close the guide.
  await navigateInPage(page, `/agent/layer-editor/${id}`)
  await page.getByRole('dialog', { name: '筛选待校对文字' }).getByText('下一步').click()
  const last = page.getByRole('dialog', { name: '显示或隐藏位置框' })
  await last.waitFor()
  const centerOf = async (locator: Locator) => {
    const { x, width } = (await locator.boundingBox())!
    return x + width / 2
  }
  const target = await centerOf(page.locator('label', { hasText: '位置框' }))
  // Polled, because the spotlight may reach the label's center some time after the dialog appears.
  await expect.poll(() => centerOf(page.locator('.coachmark-spotlight'))).toBe(target)
  await page.keyboard.press('Escape')
  expect(await last.count()).toBe(0)

  await page.reload()
  await editorShown()
  // Using the filter proves that the editor has it, so the guide had its chance to appear before
  // the dialogs are counted.
  await page.getByLabel('只看待校对').check()
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('a font is rejected unless it matches the checksum in the manifest', async () => {
  const read = (change: object) =>
    page.evaluate(async (change) => {
      const { api, fonts } = window.orvantaDesktop!
      const { body } = await api.request({ path: '/api/v2/layer-fonts/manifest' })
      const [{ id, sources }] = (body as { data: FontManifest }).data.fonts as [LayerFont]
      const { url, byte_length, sha256 } = sources[0]!
      // `change` comes last, so it replaces fields of the otherwise correct request.
      const font = { id, url, byteLength: byte_length, sha256, ...change }
      const bytes = await fonts.readLayerFont(font)
      return bytes.byteLength === byte_length
    }, change)
  expect(await read({})).toBe(true)
  // 64 hexadecimal digits have the form of a SHA-256 checksum, so the comparison with the manifest
  // must reject it, not a check of its format.
  await expect(read({ sha256: 'a'.repeat(64) })).rejects.toThrow('checksum does not match')
})

test('a render error in the editor saves the edits and offers a retry and a way out', async () => {
  await openEditor()
  await hideLayer('原图用户图层')
  await hideLayer()
  // React renders again after an error, so icons must keep failing until the editor is gone.
  await page.evaluate(() => {
    // An own property of `document` hides the prototype's method. It throws only while the editor
    // is in the page, so the error screen can draw its icons.
    document.createElementNS = (...args: unknown[]) => {
      if (document.querySelector('.layer-editor')) throw new Error('No icon')
      return Reflect.apply(Document.prototype.createElementNS, document, args)
    }
  })
  await eye('显示').click()
  await page.getByText('编辑器出现异常').waitFor()
  // Uncovers the prototype's method again. The retry would otherwise fail as soon as the editor is
  // back.
  await page.evaluate(() => Reflect.deleteProperty(document, 'createElementNS'))
  await page.getByRole('button', { name: '返回', exact: true }).waitFor()
  await page.getByRole('button', { name: '重试' }).click()
  await eye('显示', '原图用户图层').waitFor()
})

test('a reload keeps the last edit and the window', async () => {
  await openEditor()
  const release = running.service.control.holdNext({ method: 'PATCH', path: DOCUMENT })
  await hideLayer()
  const session = await page.context().newCDPSession(page)
  // `page.reload` would wait for the load, while the reload waits for the save that is released
  // only on the next line.
  await session.send('Page.reload')
  release()
  await page.waitForEvent('load')
  await eye('显示').waitFor()
})

test('a final save that fails is reported on the next page, and sent again on request or on return', async () => {
  await openEditor()
  await leaveWithFailingSave(() => navigateInPage(page, '/models'))
  // Drops the failed save from the record, so that the one request counted below is the retry.
  running.service.control.clearRequests()
  await page.getByRole('button', { name: '重试保存' }).click()
  await expect.poll(() => received('PATCH', DOCUMENT)).toHaveLength(1)
  await page.goBack()
  await eye('显示').waitFor()

  await leaveWithFailingSave(() => navigateInPage(page, '/models'), '原图用户图层')
  // This time nobody presses the retry button: returning to the editor must be enough to bring the
  // edit back.
  await page.goBack()
  await eye('显示', '原图用户图层').waitFor()
})

test('a final save that fails keeps the window open; a retry updates the editor', async () => {
  await openEditor()
  const session = await page.context().newCDPSession(page)
  // The editor that returns sends the save once more.
  running.service.control.failNext({ method: 'PATCH', path: DOCUMENT, status: 503 })
  await leaveWithFailingSave(() => session.send('Page.close'))
  // An eye that offers to hide means that the layer is visible, so the returned editor does not
  // show the edit until the retry succeeds.
  await eye('隐藏').waitFor({ state: 'attached' })
  await page.getByRole('button', { name: '重试保存' }).click()
  await eye('显示').waitFor()
})

test('closing the window keeps the last edit', async () => {
  await openEditor()
  const release = running.service.control.holdNext({ method: 'PATCH', path: DOCUMENT })
  await editDuringSave()
  const session = await page.context().newCDPSession(page)
  await session.send('Page.close')
  // The page still answers, so the window stays open while the save is held.
  expect(await page.evaluate(() => document.title)).toBe('OrvantaAI')

  release()
  await running.application.windowClosed()
  const last = received('PATCH', DOCUMENT).at(-1)?.body as { document: { nodes: object[] } }
  // Both hidden layers are in the last save: the edit from the held save and the one made after
  // it.
  expect(last.document.nodes).toMatchObject([
    { visible: true },
    { visible: false },
    { visible: false },
  ])
})
