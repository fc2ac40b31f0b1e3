/*
 * Checks where a navigation ends up, for combinations of a destination and a way to trigger it.
 * Each test starts on `/models`, so that path in a target means the window has not moved. URLs
 * handed to the user's browser are recognized by the `open-external` lines in the application's
 * output, which keeps growing over all tests.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

beforeEach(async () => {
  const { page } = running.application
  // A navigation blocked in the previous test may still be settling and abort this one.
  await vi.waitFor(() => page.goto(new URL('/models', page.url()).href), 10_000)
})

/**
 * The URL is a function because the addresses of the service are known only after the launch,
 * while the test cases are built when the file loads.
 */
interface Target {
  name: string
  urlFor(service: { apiUrl: string; webUrl: string }): string
  opensExternally?: boolean
  /** The window's path afterwards. */
  path: string
}

const targets: Target[] = [
  { name: 'a local page', urlFor: () => 'orvanta://app/agent', path: '/agent' },
  {
    name: 'the sign-in page of the service',
    urlFor: ({ webUrl }) => `${webUrl}/register`,
    opensExternally: true,
    path: '/models',
  },
  {
    name: 'another web page of the service',
    // The window does not show the service's own page but ends on the local start page.
    urlFor: ({ webUrl }) => `${webUrl}/settings`,
    path: '/index',
  },
  { name: 'the API of the service', urlFor: ({ apiUrl }) => `${apiUrl}/api/me`, path: '/index' },
  {
    name: 'another site',
    urlFor: () => 'https://example.com/a?b=c',
    opensExternally: true,
    path: '/models',
  },
  {
    name: 'a mailto URL',
    urlFor: () => 'mailto:someone@example.com',
    opensExternally: true,
    path: '/models',
  },
  { name: 'an empty page', urlFor: () => 'about:blank', path: '/models' },
  { name: 'an unsafe URL', urlFor: () => 'http://127.0.0.1:9/', path: '/models' },
]

/**
 * These functions are sent to the page as source text, so they can use only their argument and the
 * page's globals.
 */
const triggers = {
  'a link': (url: string) => {
    const link = document.body.appendChild(document.createElement('a'))
    link.href = url
    link.click()
  },
  'a new window': (url: string) => void window.open(url),
  // The page script cannot intercept this: the browser opens a window and the runtime closes it.
  'a form for a new window': (url: string) => {
    const form = document.body.appendChild(document.createElement('form'))
    form.action = url
    form.method = 'post'
    form.target = '_blank'
    form.submit()
  },
}

/**
 * Eight targets with two triggers each, plus the form for one of them, give 17 cases.
 */
const cases = targets.flatMap((target) => [
  { ...target, trigger: 'a link' as const },
  { ...target, trigger: 'a new window' as const },
  ...(target.name === 'another site'
    ? [{ ...target, trigger: 'a form for a new window' as const }]
    : []),
])

test.each(cases)('$trigger to $name', async ({ trigger, urlFor, opensExternally, path }) => {
  const { application, service } = running
  const url = urlFor(service)
  // Remembers how much was printed so far, so that a line from an earlier test cannot match.
  const printedBefore = application.output().length
  const externalUrl = () =>
    /open-external (.*)/.exec(application.output().slice(printedBefore))?.[1]

  await application.page.evaluate(triggers[trigger], url)
  if (opensExternally) await expect.poll(externalUrl).toBe(url)
  await expect.poll(() => new URL(application.page.url()).pathname).toBe(path)
  if (!opensExternally) expect(externalUrl()).toBeUndefined()
  // A window opened by the trigger must be gone again, whatever became of its URL.
  expect(application.page.context().pages()).toHaveLength(1)
})

test("a page that another program opens in our browser goes to the user's browser", async () => {
  const { application } = running
  const { page } = application
  // A session on the browser itself creates the tab without any page being involved.
  const browser = await page.context().browser()!.newBrowserCDPSession()
  const url = 'https://example.com/from-another-program'
  await browser.send('Target.createTarget', { url })
  await expect.poll(application.output).toContain(`open-external ${url}`)
  // The foreign tab exists for a moment before it is closed, hence the poll.
  await expect.poll(() => page.context().pages()).toHaveLength(1)
})
