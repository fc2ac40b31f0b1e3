/*
 * Takes a user through signing in and out against a local service. The application prints the
 * login URL that it would open, the service turns that URL into a return link, and a second
 * process hands the link to the running application. Two applications are started once, one signed
 * out and one signed in, and each serves a single test. The Linux test launches its own, because
 * it needs a different environment.
 */
import { writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../../app/src/testing/temporary-folder'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let signedOut: ApplicationWithService
let signedIn: ApplicationWithService

beforeAll(async () => {
  signedOut = await launchWithService({ signedIn: false })
  signedIn = await launchWithService()
})
// If a launch fails, its variable stays undefined, and the optional calls still close the other
// application.
afterAll(() => Promise.all([signedOut?.close(), signedIn?.close()]))

const pathOf = (url: string) => url.slice(new URL(url).origin.length)

/** The last URL that the application opened in the system browser. */
async function lastExternalUrl({ application }: ApplicationWithService): Promise<string> {
  // The output goes back to the launch, so the newest match is the last one. The poll is content
  // with any match: a second call on the same application could return the earlier URL if the new
  // one is not printed yet.
  const opened = () => application.output().match(/open-external (\S+)/g) ?? []
  await expect.poll(opened).not.toHaveLength(0)
  return opened().at(-1)!.replace('open-external ', '')
}

test('signing in through the system browser returns to the requested page', async () => {
  const { application, service } = signedOut
  const { page } = application
  await page.goto(new URL('/agent?project_id=7', page.url()).href)
  const login = '/login?redirect=%2Fagent%3Fproject_id%3D7'
  await expect.poll(() => pathOf(page.url())).toBe(login)

  await page.getByRole('button', { name: '登录' }).click()
  const link = service.control.completeSignIn(await lastExternalUrl(signedOut))
  // A link with the wrong state must neither leave the login page nor reach the exchange request.
  // It must not use up the pending sign-in either, since the unchanged link has to work
  // afterwards.
  await application.openLink(link.replace(/state=\w+/, 'state=0'))
  await expect.poll(() => pathOf(page.url())).toBe(login)
  expect(service.control.requests({ path: '/api/auth/desktop-login/exchange' })).toHaveLength(0)

  await application.openLink(link)
  await expect.poll(() => pathOf(page.url())).toBe('/agent?project_id=7')
  const back = page.getByRole('button', { name: '返回', exact: true })
  // Back is disabled, so the login page is not left behind as a step to return to.
  await expect.poll(() => back.isDisabled()).toBe(true)
})

test.runIf(process.platform === 'linux')(
  'if the scheme cannot be registered, sign-in runs in an isolated window',
  async () => {
    const folder = temporaryFolder()
    // This script fails whenever it is run, and its folder comes first in PATH, so it is found
    // before the system's xdg-mime. It needs the executable mode for that.
    writeFileSync(join(folder, 'xdg-mime'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
    const { application, close } = await launchWithService({
      signedIn: false,
      environment: {
        ORVANTA_RUNTIME_REGISTER_SCHEME: '1',
        XDG_CONFIG_HOME: folder,
        XDG_DATA_HOME: folder,
        PATH: folder + delimiter + process.env.PATH,
      },
    })
    onTestFinished(close)
    const { page } = application
    async function openSignInWindow() {
      // Waiting begins before the click, so a window that opens at once is not missed.
      const opened = page.context().waitForEvent('page', { timeout: 20_000 })
      await page.getByRole('button', { name: '登录' }).click()
      const signInPage = await opened
      await signInPage.getByLabel('密码').waitFor()
      return signInPage
    }

    // Closing the first window abandons the attempt; a second click must still open a new one.
    await (await openSignInWindow()).close()
    const signInPage = await openSignInWindow()
    // Isolation means two things here: the page has no bridge object, and its browser context
    // holds no cookies for the application's address.
    expect(await signInPage.evaluate(() => typeof window.orvantaDesktop)).toBe('undefined')
    const session = await page.context().newCDPSession(signInPage)
    const urls = ['http://app.orvanta.localhost/']
    expect(await session.send('Network.getCookies', { urls })).toEqual({ cookies: [] })
    // A successful sign-in closes this window, so the click must not wait for the navigation that
    // it sets off.
    await signInPage.getByRole('button', { name: '登录' }).click({ noWaitAfter: true })

    await expect.poll(() => pathOf(page.url())).toBe('/index')
    await expect.poll(() => signInPage.isClosed()).toBe(true)
    expect(application.output()).not.toContain('open-external')
  },
)

test('signing out cancels a pending sign-in and persists across a restart', async () => {
  const { application, service } = signedIn
  await application.page.evaluate(() => window.orvantaDesktop!.auth.openRemoteLogin('/models'))
  const link = service.control.completeSignIn(await lastExternalUrl(signedIn))
  const exchange = { path: '/api/auth/desktop-login/exchange' }
  const release = service.control.holdNext(exchange)
  await application.openLink(link)
  // The sign-out has to fall between the exchange request and its answer, so the test waits until
  // the held request has arrived.
  await expect.poll(() => service.control.requests(exchange)).toHaveLength(1)

  await application.page.evaluate(() => window.orvantaDesktop!.auth.logoutDesktop())
  release()
  await expect.poll(() => pathOf(application.page.url())).toBe('/login?redirect=%2Fmodels')
  // Without this option the restart would write the session cookies again, and the application
  // would start signed in.
  await application.restart({ signedOut: true })
  await expect.poll(() => pathOf(application.page.url())).toBe('/login?redirect=%2Findex')
})
