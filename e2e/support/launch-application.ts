import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { waitForProfile } from '../../app/src/runtime/browser/browser-profile'

export const HOST_ENTRY = resolve(import.meta.dirname, '../../app/dist/main.js')
const QUIT_ON_MESSAGE = new URL('./quit-on-message.mjs', import.meta.url).href
const IS_WINDOWS = process.platform === 'win32'
const START_TIMEOUT_MS = 20_000
const EXIT_TIMEOUT_MS = 10_000

export interface LaunchOptions {
  apiUrl: string
  webUrl: string
  /** The session cookies of a signed-in user, name to value. */
  cookies?: Record<string, string>
  /** An existing user data folder to use; `close` does not delete it. */
  userData?: string
  args?: string[]
  environment?: Record<string, string>
  /** Delays attaching Playwright, which slows down a page that is still loading. */
  attachAfterMs?: number
  deviceScaleFactor?: number
  width?: number
  height?: number
}

export interface Application {
  /** The window's page. `restart` replaces it. */
  readonly page: Page
  readonly userData: string
  readonly pictures: string
  readonly downloads: string
  /** Opens a deep link as the OS does, in a second process. Resolves with its exit code. */
  openLink(url: string): Promise<number | null>
  /**
   * Restarts the application on the same folders. Tests have no key store to persist the session,
   * so the cookies are written again unless `signedOut` is set.
   */
  restart(options?: { signedOut?: boolean }): Promise<void>
  /** Resolves with the exit code once the application exits on its own. */
  exited(): Promise<number | null>
  /** Resolves once the window has closed and its browser has exited. On macOS the host stays. */
  windowClosed(): Promise<void>
  /** Sends the signal, SIGKILL by default, and waits for the exit. */
  kill(signal?: NodeJS.Signals): Promise<void>
  /** Stops the application and deletes its temporary folders. */
  close(): Promise<void>
  /** What the application has printed so far. */
  output(): string
}

/** Starts the built application headless and waits for its first page. */
export async function launchApplication(options: LaunchOptions): Promise<Application> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-e2e-'))
  const userData = options.userData ?? join(folder, 'user-data')
  const pictures = join(folder, 'pictures')
  const downloads = join(folder, 'downloads')
  for (const path of [userData, pictures, downloads]) mkdirSync(path, { recursive: true })
  const writeSessionCookies = () => {
    if (!options.cookies) return
    writeFileSync(join(userData, 'remote-api-cookies.json'), JSON.stringify(options.cookies))
  }

  const environment = {
    ...process.env,
    NODE_ENV: '',
    ORVANTA_DESKTOP_API_BASE_URL: options.apiUrl,
    ORVANTA_DESKTOP_WEB_BASE_URL: options.webUrl,
    ORVANTA_RUNTIME_HEADLESS: '1',
    ORVANTA_RUNTIME_USER_DATA: userData,
    ORVANTA_RUNTIME_PICTURES: pictures,
    ORVANTA_RUNTIME_DOWNLOADS: downloads,
    ORVANTA_RUNTIME_DEBUG_PORT: '0',
    ...options.environment,
  }
  let printed = ''
  const start = (args: string[] = []) => {
    const preload = IS_WINDOWS ? ['--import', QUIT_ON_MESSAGE] : []
    const child = spawn(process.execPath, [...preload, HOST_ENTRY, ...args], {
      env: environment,
      stdio: ['ignore', 'pipe', 'pipe', IS_WINDOWS ? 'ipc' : 'ignore'],
    })
    const collect = (text: string) => {
      printed += text
    }
    child.stdout!.setEncoding('utf8').on('data', collect)
    child.stderr!.setEncoding('utf8').on('data', collect)
    return child
  }

  writeSessionCookies()
  let running = await open(start(options.args), options)
  const stop = (signal: NodeJS.Signals) => stopProcess(running.process, signal)
  return {
    get page() {
      return running.page
    },
    userData,
    pictures,
    downloads,
    openLink: (url) => exitCode(start([url])),
    async restart({ signedOut = false } = {}) {
      await stop('SIGTERM')
      if (!signedOut) writeSessionCookies()
      running = await open(start(), options)
    },
    exited: () => exitCode(running.process),
    async windowClosed() {
      const { browser } = running
      if (browser.isConnected()) await new Promise((done) => browser.once('disconnected', done))
      await waitForProfile(join(userData, 'browser'))
    },
    kill: (signal = 'SIGKILL') => stop(signal),
    async close() {
      await stop('SIGTERM')
      await running.browser.close()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
    output: () => printed,
  }
}

interface RunningApplication {
  process: ChildProcess
  browser: Browser
  page: Page
}

async function open(process: ChildProcess, options: LaunchOptions): Promise<RunningApplication> {
  try {
    const { browser, page } = await connectToPage(process, options.attachAfterMs)
    // Without a listener, Playwright dismisses `beforeunload` dialogs that the host must handle.
    page.on('dialog', () => {})
    // Playwright redirects downloads to its own folder; restore the application's behavior.
    const browserSession = await browser.newBrowserCDPSession()
    await browserSession.send('Browser.setDownloadBehavior', { behavior: 'default' })
    await setViewport(page, options)
    await waitForFirstPage(page)
    return { process, browser, page }
  } catch (error) {
    process.kill('SIGKILL')
    throw error
  }
}

/** The window starts with a blank page. */
export function waitForFirstPage(page: Page): Promise<void> {
  return page.waitForURL(/^http:(?!.*\/blank$)/, { timeout: START_TIMEOUT_MS })
}

/** Attaches Playwright to the browser whose DevTools URL the process prints. */
export async function connectToPage(
  process: ChildProcess,
  afterMs = 0,
): Promise<{ browser: Browser; page: Page }> {
  const url = await devtoolsUrl(process)
  await new Promise((resolve) => setTimeout(resolve, afterMs))
  const browser = await chromium.connectOverCDP(url)
  return { browser, page: browser.contexts()[0]!.pages()[0]! }
}

function devtoolsUrl(process: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = ''
    const fail = (reason: string) => reject(new Error(`The application ${reason}:\n${text}`))
    const timer = setTimeout(() => fail('did not start in time'), START_TIMEOUT_MS)
    process.once('exit', (code) => fail(`ended with ${code} before it showed a window`))
    for (const stream of [process.stdout, process.stderr]) {
      stream?.on('data', (chunk) => {
        text += chunk
        const url = /DevTools listening on (\S+)\s/.exec(text)?.[1]
        if (!url) return
        clearTimeout(timer)
        resolve(url)
      })
    }
  })
}

async function setViewport(page: Page, options: LaunchOptions): Promise<void> {
  const { width = 1440, height = 900, deviceScaleFactor = 1 } = options
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setDeviceMetricsOverride', {
    width,
    height,
    deviceScaleFactor,
    mobile: false,
  })
}

async function exitCode(process: ChildProcess): Promise<number | null> {
  const hasExited = process.exitCode !== null || process.signalCode !== null
  if (!hasExited) await once(process, 'exit')
  return process.exitCode
}

async function stopProcess(process: ChildProcess, signal: NodeJS.Signals): Promise<void> {
  const exited = exitCode(process)
  // The empty callback swallows the error that `send` raises if the host has already exited.
  if (IS_WINDOWS && signal === 'SIGTERM') process.send('quit', () => {})
  else process.kill(signal)
  // A page with unsaved work can block the exit indefinitely.
  const timer = setTimeout(() => process.kill('SIGKILL'), EXIT_TIMEOUT_MS)
  await exited
  clearTimeout(timer)
}
