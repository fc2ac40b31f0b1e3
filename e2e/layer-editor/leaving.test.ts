/*
 * Checks what becomes of unapplied painting and unsaved layer edits when the editor is left.
 * `openAndPaint` prepares both kinds of change, `answer` replies to the question about the
 * painting, and `savedLock` reads from the service's record whether the layer edit was saved. The
 * tests share one application, and the last one ends its process, so it has to stay last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { type EditorDriver, openEditor, SAVE_REQUEST } from './editor-driver'
import { chooseRepairTool, hashRepairCanvas } from './repair-driver'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

/** Leaves an unsaved edit of a layer and an unapplied stroke. */
async function openAndPaint(): Promise<EditorDriver> {
  const editor = await openEditor(running, {
    separated: true,
    size: { width: 600, height: 600 },
    nodes: [{ id: 'badge', type: 'rectangle' }],
  })
  // The tests reuse the id `badge`, so without this `savedLock` could find the lock in a save from
  // an earlier test.
  running.service.control.clearRequests()
  await editor.toggleRow('badge', '锁定')
  await editor.page.getByRole('radio', { name: '背景图' }).click()
  await chooseRepairTool(editor, '铅笔')
  await editor.drag([100, 500], [300, 550])
  // The stroke counts as pending only once this note appears. Leaving earlier might raise no
  // question.
  await editor.page.getByText('· 位图编辑尚未应用').waitFor()
  return editor
}

async function answer({ page }: EditorDriver, button: '取消' | '确定'): Promise<void> {
  const dialog = page.getByRole('dialog').filter({ hasText: '当前位图编辑尚未应用，确定离开吗？' })
  await dialog.getByRole('button', { name: button }).click()
}

/**
 * Gives `undefined` while no save is recorded or the save has no such layer, so a missing save
 * cannot pass for a locked layer.
 */
const savedLock = (editor: EditorDriver) =>
  editor.lastSavedNodes().find(({ id }) => id === 'badge')?.locked

test('closing, quitting, reloading and Back ask about unapplied painting, and declining keeps it', async () => {
  const editor = await openAndPaint()
  const { page } = editor
  // Taken before the first attempt to leave and compared after all of them, so a change by any of
  // them would show.
  const painted = await hashRepairCanvas(editor, 'clean')
  const session = await page.context().newCDPSession(page)
  // `page.goBack` would wait for a navigation that is canceled.
  async function goBack(): Promise<void> {
    const { entries, currentIndex } = await session.send('Page.getNavigationHistory')
    // Goes to the entry just before the current one, as the Back button does.
    await session.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - 1]!.id })
  }
  for (const leave of [
    () => session.send('Page.close'),
    () => page.evaluate(() => window.orvantaDesktop!.updates.quit()),
    () => session.send('Page.reload'),
    goBack,
  ]) {
    await leave()
    // Declining must leave the editor usable, as the next way out starts from the same painting.
    await answer(editor, '取消')
  }
  // The image queue runs again after the canceled quit: only the missing model is an error.
  const submit = () =>
    page.evaluate(() =>
      window
        .orvantaDesktop!.images.jobAction('submit', { request: { prompts: ['a'] } })
        .catch(String),
    )
  await expect.poll(submit).toContain('请先启用本机图片模型。')
  // 700 is too narrow for the editor: without the painting, the read-only view would replace it.
  for (const width of [700, 1440]) {
    await page.setViewportSize({ width, height: 900 })
    await editor.nextFrames()
  }
  expect(await hashRepairCanvas(editor, 'clean')).toBe(painted)

  await goBack()
  await answer(editor, '确定')
  await page.waitForURL(/\/index$/)
  // Polled, because the address can change before the service has received the final save.
  await expect.poll(() => savedLock(editor)).toBe(true)
})

test('a confirmed reload saves the layers and keeps the window', async () => {
  const editor = await openAndPaint()
  // Listens before the reload starts, so the event cannot be missed.
  const loaded = editor.page.waitForEvent('load')
  // This runs in the page, because the driver's own actions wait for the blocked reload to finish.
  await editor.page.evaluate(async () => {
    location.reload()
    // Checks once per frame, as the dialog opens some time after `location.reload` returns.
    while (!document.querySelector('dialog[open]')) await new Promise(requestAnimationFrame)
    const buttons = document.querySelectorAll<HTMLElement>('dialog[open] button')
    for (const button of buttons) if (button.textContent === '确定') button.click()
  })
  await loaded
  await editor.waitUntilReady()
  // Read without polling: the lock must have reached the service by the time the reloaded editor
  // is ready.
  expect(savedLock(editor)).toBe(true)
})

test('if the session has expired, signing in from the editor keeps its unsaved layers', async () => {
  const { application, service } = running
  const editor = await openEditor(running, { nodes: [{ id: 'badge', type: 'rectangle' }] })
  const { page } = editor
  await editor.toggleRow('badge', '锁定')
  service.control.failNext({ ...SAVE_REQUEST, status: 401 })
  await page.locator('[data-save-state="dirty"] > button').click()
  await page.getByRole('alert').getByRole('button', { name: '登录' }).click()

  // Finds the sign-in address in the application's output, up to the next whitespace. It is
  // `undefined` until that line is printed, hence the poll below.
  const openedUrl = () => /open-external (\S+)/.exec(application.output())?.[1]
  await expect.poll(openedUrl).toBeDefined()
  const loaded = page.waitForEvent('load')
  // Hands the application the link that completes the sign-in. The wait for `load` is set up
  // first, because the link makes the page load again.
  await application.openLink(service.control.completeSignIn(openedUrl()!))
  await loaded
  await editor.waitUntilReady()
  expect(savedLock(editor)).toBe(true)
  expect(application.output()).not.toContain('Signing in failed')
})

test('a signal saves the layers and quits without asking', async () => {
  const editor = await openAndPaint()
  await running.application.kill('SIGTERM')
  // No dialog is answered here, so a question about the painting would keep the process from
  // ending with code 0.
  expect(await running.application.exited()).toBe(0)
  // The record belongs to the service, so it can still be read after the application has exited.
  expect(savedLock(editor)).toBe(true)
})
