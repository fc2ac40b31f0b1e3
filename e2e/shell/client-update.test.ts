/*
 * Covers both ends of an update without a real updater: the prompt that blocks an outdated client,
 * and the draft that must return after the install. The first test replaces the update state in
 * the page. The second takes the recovery data from the page, writes it as a pending install and
 * restarts. Each test launches its own application, which is closed after it.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import type { UpdateRecoveryState } from '../../contract/updates'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
afterEach(() => running?.close())

test('a required update blocks the page and offers only update and quit', async () => {
  running = await launchWithService()
  const { application } = running
  const { page } = application
  await page.getByRole('link', { name: '模型配置' }).waitFor()
  // This runtime has no updater, so stub the bridge's update state.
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
  // The stub takes effect only when the page next asks for the state, so the navigation comes
  // after it.
  await page.getByRole('link', { name: '模型配置' }).click()

  const prompt = page.getByRole('dialog', { name: '需要更新客户端' })
  await prompt.getByText('当前版本 1.3.0 已停止支持，请更新到 1.4.2 后继续使用。').waitFor()
  await page.keyboard.press('Escape')
  // Five presses are more than the two buttons used here, so focus would have left the dialog if
  // it were not held there.
  for (let n = 0; n < 5; n++) await page.keyboard.press('Tab')
  expect(await prompt.evaluate((element) => element.contains(document.activeElement))).toBe(true)
  // Asks which element is on top at a point of the sidebar. Null means that something outside the
  // sidebar covers it and would take the click.
  expect(
    await page.evaluate(() => document.elementFromPoint(60, 130)?.closest('.desktop-sidebar')),
  ).toBeNull()

  await prompt.getByRole('button', { name: '立即更新' }).click()
  expect(await prompt.getByRole('button', { name: '正在下载' }).isEnabled()).toBe(false)
  // Not awaited: quitting can tear the page down before the click reports back, and the exit code
  // below is the real check.
  prompt
    .getByRole('button', { name: '退出客户端' })
    .click()
    .catch(() => {})
  expect(await application.exited()).toBe(0)
})

test('a draft survives the restart that installs an update', async () => {
  let projectId = ''
  running = await launchWithService({
    prepare({ control }) {
      projectId = control.seedProject({ state: 'questions' }).project.id
    },
  })
  const { application } = running
  // A function, so that it finds the field in the current page after the restart too.
  const composer = () => application.page.locator('.agent-composer textarea')
  const { appVersion } = await application.page.evaluate(() =>
    window.orvantaDesktop!.getEnvironment(),
  )

  // This runtime has no updater, so capture the callback that it would invoke.
  const captured = await application.page.evaluateHandle(() => {
    const captured: { prepare?: () => unknown } = {}
    window.orvantaDesktop!.updates.onPrepareInstall = (prepare) => {
      captured.prepare = prepare
      return () => {}
    }
    return captured
  })
  await application.page.getByRole('link', { name: /等待补充信息$/ }).click()
  await composer().fill('墙面再亮一些，标题')
  const recovery = (await captured.evaluate(({ prepare }) => prepare!())) as UpdateRecoveryState
  expect(recovery.path).toBe(`/agent?project_id=${projectId}`)

  // With the storage empty, the draft can return only through the file written below.
  await application.page.evaluate(() => localStorage.clear())
  // The target is the version already running, so the next start looks like the one after a
  // finished install.
  const pendingInstall = { targetVersion: appVersion, resumePath: recovery.path, recovery }
  const state = JSON.stringify({ pendingInstall })
  writeFileSync(join(application.userData, 'desktop-update-state.json'), state)
  await application.restart()
  await expect.poll(() => composer().inputValue()).toBe('墙面再亮一些，标题')
})
