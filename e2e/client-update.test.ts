/*
 * Starts the real application, replaces its updater with one that reports a required update, and
 * checks that the resulting dialog cannot be dismissed or left by keyboard. It then starts the
 * update and quits through the dialog.
 */
import { afterEach, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from './with-service'

let running: ApplicationWithService
// `running` is still undefined if the launch failed.
afterEach(() => running?.close())

test('a required update covers the page and leaves only the update and the way out', async () => {
  running = await launchWithService()
  const { application } = running
  const { page } = application
  await page.getByRole('link', { name: '模型配置' }).waitFor()
  // This runtime has no updater: the page hears from one of the test's.
  await page.evaluate(() => {
    const { updates } = window.orvantaDesktop!
    const state = {
      status: 'required' as const,
      currentVersion: '1.3.0',
      required: true,
      targetVersion: '1.4.2',
      releaseNotes: '修复本机图片队列中断后的恢复。',
      fileSize: 0,
      downloadPercent: null,
      errorMessage: '',
    }
    updates.getState = async () => state
    updates.start = async () => ({ ...state, status: 'downloading' as const })
  })
  await page.getByRole('link', { name: '模型配置' }).click()

  const prompt = page.getByRole('dialog', { name: '需要更新客户端' })
  await prompt.getByText('当前版本 1.3.0 已停止支持，请更新到 1.4.2 后继续使用。').waitFor()
  await page.keyboard.press('Escape')
  // Tabs often enough to go past the dialog's buttons, so focus would escape if it were not held.
  for (let n = 0; n < 5; n++) await page.keyboard.press('Tab')
  expect(await prompt.evaluate((element) => element.contains(document.activeElement))).toBe(true)
  // The point lies over the sidebar; finding another element there shows that it is covered.
  expect(
    await page.evaluate(() => document.elementFromPoint(60, 130)?.closest('.desktop-sidebar')),
  ).toBeNull()

  await prompt.getByRole('button', { name: '立即更新' }).click()
  expect(await prompt.getByRole('button', { name: '正在下载' }).isEnabled()).toBe(false)
  // Not awaited, and its error is ignored, because the page may vanish during the click.
  prompt
    .getByRole('button', { name: '退出客户端' })
    .click()
    .catch(() => {})
  expect(await application.ended()).toBe(0)
})
