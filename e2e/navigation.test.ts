/*
 * Tries to lead the window to different kinds of address and checks where each attempt ends.
 * `cases` pairs the targets with the ways a page can navigate. Each case starts on `/models`, runs
 * one road inside the page, then compares the printed output, the final path and the number of
 * pages. The application is shared, so its output grows from case to case.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type ApplicationWithService, launchWithService } from './with-service'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

beforeEach(async () => {
  const { page } = running.application
  // A navigation that the test before had refused may still end, and take this one with it.
  await vi.waitFor(() => page.goto(new URL('/models', page.url()).href), 10_000)
})

/**
 * Addresses are functions because the service URLs are known only after launch, while the table is
 * built when the module loads. Without `opensOutside`, the case demands that nothing was opened
 * outside.
 */
interface Target {
  name: string
  address(service: { apiUrl: string; webUrl: string }): string
  opensOutside?: boolean
  /** Where the window is in the end. */
  path: string
}

/**
 * A path of `/models` means that the window stayed where `beforeEach` put it, while `/index` means
 * that it was sent to the local start page.
 */
const targets: Target[] = [
  { name: 'a local page', address: () => 'orvanta://app/agent', path: '/agent' },
  {
    name: 'the sign-in page of the service',
    address: ({ webUrl }) => `${webUrl}/register`,
    opensOutside: true,
    path: '/models',
  },
  {
    name: 'another web page of the service',
    address: ({ webUrl }) => `${webUrl}/settings`,
    path: '/index',
  },
  { name: 'the API of the service', address: ({ apiUrl }) => `${apiUrl}/api/me`, path: '/index' },
  {
    name: 'another site',
    address: () => 'https://example.com/a?b=c',
    opensOutside: true,
    path: '/models',
  },
  {
    name: 'a mail address',
    address: () => 'mailto:someone@example.com',
    opensOutside: true,
    path: '/models',
  },
  { name: 'an empty page', address: () => 'about:blank', path: '/models' },
  { name: 'an unsafe address', address: () => 'http://127.0.0.1:9/', path: '/models' },
]

/**
 * These functions are serialized and run in the page, so they may use only their argument and
 * browser globals.
 */
const roads = {
  'a link': (url: string) => {
    const link = document.body.appendChild(document.createElement('a'))
    link.href = url
    link.click()
  },
  'a new window': (url: string) => void window.open(url),
  // No script sees this one coming: the browser opens a window, and it is closed.
  'a form for a new window': (url: string) => {
    const form = document.body.appendChild(document.createElement('form'))
    form.action = url
    form.method = 'post'
    form.target = '_blank'
    form.submit()
  },
}

/**
 * Eight targets on two roads, plus the form for one of them, give 17 cases.
 */
const cases = targets.flatMap((target) => [
  { ...target, road: 'a link' as const },
  { ...target, road: 'a new window' as const },
  ...(target.name === 'another site'
    ? [{ ...target, road: 'a form for a new window' as const }]
    : []),
])

test.each(cases)('$road to $name', async ({ road, address, opensOutside, path }) => {
  const { application, service } = running
  const url = address(service)
  // Marks the end of the output so far, so that an address opened by an earlier case is not taken
  // for this one.
  const printedBefore = application.output().length
  const outside = () => /open-external (.*)/.exec(application.output().slice(printedBefore))?.[1]

  await application.page.evaluate(roads[road], url)
  if (opensOutside) await expect.poll(outside).toBe(url)
  // Compares the path alone. Landing on `about:blank` would give `blank` and fail.
  await expect.poll(() => new URL(application.page.url()).pathname).toBe(path)
  if (!opensOutside) expect(outside()).toBeUndefined()
  expect(application.page.context().pages()).toHaveLength(1)
})
