/*
 * Tests the life of the application window: start, downloads, shortcuts, restart and closing. Most
 * tests share one application and one profile, and two of them restart it, so later tests run in a
 * new process with the old data. The last test closes that application, so tests that need it must
 * stay above. Tests that need another environment, or have to end the application early, launch
 * their own and close it when they finish.
 */
import { readdirSync, readFileSync, readlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { findBrowser } from '../../app/src/runtime/browser/find-browser.mjs'
import { temporaryFolder } from '../../app/src/testing/temporary-folder'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
beforeAll(async () => {
  // With the C locale, the Chinese file names of the download test must work without help from a
  // UTF-8 environment.
  running = await launchWithService({ environment: { LC_ALL: 'C' } })
})
afterAll(() => running?.close())

test('a signed-in user starts on the home page with a working bridge', async () => {
  const { page } = running.application
  expect(new URL(page.url()).pathname).toBe('/index')
  expect(await page.title()).toBe('OrvantaAI')
  const environment = await page.evaluate(() => window.orvantaDesktop?.getEnvironment())
  expect(environment).toMatchObject({
    apiBaseUrl: running.service.apiUrl,
    startUrl: 'orvanta://app/index',
  })
})

test.runIf(process.platform === 'linux')(
  'a window that is larger than the screen fills the area above the taskbar',
  async () => {
    const browser = join(temporaryFolder(), 'browser')
    // The quotes are for the shell that runs the script below: they keep the value with its space
    // in one argument.
    const screen = '--screen-info="{1280x720 workAreaBottom=48}"'
    // The wrapper adds the screen option to whatever arguments it is given. `exec` replaces the
    // shell, so the process that was started becomes the browser itself. The mode makes the file
    // executable.
    writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" "$@" ${screen}\n`, { mode: 0o755 })
    const { application, close } = await launchWithService({
      environment: { ORVANTA_RUNTIME_BROWSER: browser },
    })
    onTestFinished(close)
    const session = await application.page.context().newCDPSession(application.page)
    const { bounds, windowId } = await session.send('Browser.getWindowForTarget')
    // The height is the screen without the taskbar, 720 - 48 = 672.
    expect(bounds).toEqual({ left: 0, top: 0, width: 1280, height: 672, windowState: 'maximized' })

    // The restored window grows to its minimum size, but not over the screen's edge.
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    // The test driver's fixed viewport prevents this event, and hides the taskbar.
    await application.page.evaluate(() => dispatchEvent(new Event('resize')))
    const restored = async () => (await session.send('Browser.getWindowForTarget')).bounds
    // A top of 20 and a height of 700 end exactly at the screen's lower edge, 720.
    await expect.poll(restored).toMatchObject({ top: 20, height: 700, windowState: 'normal' })
  },
)

test('page downloads go to the downloads folder and overwrite nothing', async () => {
  const { page, downloads } = running.application
  // The second round downloads the same name again. The numbered file comes first because a space
  // sorts before a dot.
  for (const expected of [['海报.psd'], ['海报 (1).psd', '海报.psd']]) {
    await page.evaluate(() => {
      const href = URL.createObjectURL(new Blob(['8BPS']))
      Object.assign(document.createElement('a'), { href, download: '海报.psd' }).click()
    })
    await expect.poll(() => readdirSync(downloads).sort()).toEqual(expected)
  }
})

test.each([
  ['<p>text</p>', false, true],
  ['<p>text</p>', true, false],
  ['<input>', false, false],
  ['<input type="checkbox">', false, true],
  ['<p contenteditable>text</p>', false, false],
])(
  'a right-click on %s (selected: %s) suppresses the menu: %s',
  async (html, selected, expected) => {
    const isSuppressed = await running.application.page.evaluate(
      ([html, selected]) => {
        document.body.insertAdjacentHTML('beforeend', html)
        const target = document.body.lastElementChild!
        if (selected) getSelection()!.selectAllChildren(target)
        // Without `cancelable`, `preventDefault` would have no effect and the result would always
        // be false. Bubbling lets listeners further up the document see the event.
        const event = new MouseEvent('contextmenu', { bubbles: true, cancelable: true })
        target.dispatchEvent(event)
        target.remove()
        return event.defaultPrevented
      },
      [html, selected] as const,
    )
    expect(isSuppressed).toBe(expected)
  },
)

test("the browser's shortcuts are canceled but still reach the page", async () => {
  const { page } = running.application
  // The handle keeps the object in the page, where the listener goes on filling it; its content is
  // read after the key presses.
  const canceled = await page.evaluateHandle(() => {
    const canceled: Record<string, boolean> = {}
    document.addEventListener('keydown', (event) => {
      // Records whether a listener that ran earlier had already canceled the key. Copy must stay
      // uncanceled.
      canceled[event.code] = event.defaultPrevented
    })
    return canceled
  })
  for (const key of ['ControlOrMeta+s', 'F12', 'ControlOrMeta+c']) await page.keyboard.press(key)
  expect(await canceled.jsonValue()).toMatchObject({ KeyS: true, F12: true, KeyC: false })
})

test('a second instance forwards its deep link and exits', async () => {
  const { application } = running
  const { page } = application
  // The typed text exists only in the page, so it would be lost if the link reloaded or replaced
  // the page.
  await page.getByRole('textbox').fill('柿饼礼盒')
  // The state matches no pending sign-in, so the link only brings the window to the front.
  expect(await application.openLink('orvanta://auth/login?state=unknown&token=any')).toBe(0)
  expect(await page.getByRole('textbox').inputValue()).toBe('柿饼礼盒')
  expect(application.output()).not.toContain('failed')
})

test('localStorage survives a restart', async () => {
  const { application } = running
  await application.page.evaluate(() => localStorage.setItem('kept', 'yes'))
  await application.restart()
  expect(await application.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes')
})

test('the browser profile never stores the session cookie', async () => {
  const { application, close } = await launchWithService()
  onTestFinished(close)
  // The browser writes its cookies every 30 seconds and on exit.
  await application.page.evaluate(() => void setTimeout(() => window.close()))
  await application.windowClosed()
  const files = readdirSync(join(application.userData, 'browser/Default'), {
    recursive: true,
    withFileTypes: true,
  })
  // The prefix also covers companion files such as a journal. The search is for the cookie's name
  // in the raw bytes.
  const withCookie = files
    .filter((file) => file.isFile() && file.name.startsWith('Cookies'))
    .filter((file) => readFileSync(join(file.parentPath, file.name)).includes('orvanta_session'))
  expect(withCookie).toEqual([])
})

test.runIf(process.platform === 'linux')(
  'a launch waits for the browser of a killed instance',
  async () => {
    const { application } = running
    // The lock is a symbolic link whose target ends in the process id, as in `my-host-1234`. The
    // host name may contain hyphens too, so the last part is taken.
    const lock = readlinkSync(join(application.userData, 'browser/SingletonLock'))
    const oldBrowser = Number(lock.split('-').at(-1))
    // Freeze the old browser, so that it still holds the profile when the next launch begins.
    process.kill(oldBrowser, 'SIGSTOP')
    // Scheduled before the kill, so that the old browser wakes while the new launch is waiting. A
    // process that stays stopped would never release the profile.
    setTimeout(() => process.kill(oldBrowser, 'SIGCONT'), 1500)
    await application.kill()
    await application.restart()
    expect(await application.page.title()).toBe('OrvantaAI')
  },
)

test('a page that cancels beforeunload stays open until it calls window.close()', async () => {
  const { application } = running
  const { page } = application
  const { platform } = await page.evaluate(() => window.orvantaDesktop!.getEnvironment())
  await page.evaluate(() => {
    window.addEventListener('beforeunload', (event) => {
      event.preventDefault()
      document.title = 'saving'
    })
  })
  const session = await page.context().newCDPSession(page)
  // This close request runs the page's `beforeunload` handlers, which lets the page refuse it.
  await session.send('Page.close')
  await page.waitForFunction(() => document.title === 'saving')
  // The page can still run scripts after it has refused to close.
  expect(await page.evaluate(() => 1 + 1)).toBe(2)

  // Not awaited, as the page may vanish before it answers; the resulting rejection is ignored.
  page.evaluate(() => window.close()).catch(() => {})
  await application.windowClosed()
  // On macOS the host stays, and a second launch hands over to it.
  const exitCode = platform === 'darwin' ? application.openLink('') : application.exited()
  expect(await exitCode).toBe(0)
})
