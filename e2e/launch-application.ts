import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'

const PROGRAM = resolve(import.meta.dirname, '../app/dist/main.js')
const START_TIMEOUT_MS = 20_000
const END_TIMEOUT_MS = 10_000

export interface LaunchOptions {
  apiUrl: string
  webUrl: string
  /** The session cookies of a signed-in user, name to value. */
  cookies?: Record<string, string>
  /** A user data folder to start on; it is kept when the application closes. */
  userData?: string
  startArguments?: string[]
  environment?: Record<string, string>
  /** When the test driver attaches; it slows a page that is starting. */
  attachAfterMs?: number
  deviceScaleFactor?: number
  width?: number
  height?: number
}

export interface Application {
  /** The window's page; another one after `restart`. */
  readonly page: Page
  readonly userData: string
  readonly pictures: string
  readonly downloads: string
  /** Starts a second process with the link, as the system does; gives its exit code. */
  openLink(url: string): Promise<number | null>
  /**
   * Ends the application and starts it again on the same folders. No key store keeps the session
   * here, so it is laid down anew, unless the user has signed out.
   */
  restart(options?: { signedOut?: boolean }): Promise<void>
  /** Resolves with the exit code once the application has ended by itself. */
  ended(): Promise<number | null>
  /** Ends the process without a chance to save anything. */
  kill(): Promise<void>
  /** Ends the application and removes its folders. */
  close(): Promise<void>
  /** What the application has printed so far. */
  output(): string
}

/** Starts the built application without a window and waits until it shows a local page. */
export async function launchApplication(options: LaunchOptions): Promise<Application> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-e2e-'))
  const userData = options.userData ?? join(folder, 'user-data')
  const pictures = join(folder, 'pictures')
  const downloads = join(folder, 'downloads')
  for (const path of [userData, pictures, downloads]) mkdirSync(path, { recursive: true })
  const signIn = () => {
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
  const start = (startArguments: string[] = []) => {
    const child = spawn(process.execPath, [PROGRAM, ...startArguments], {
      env: environment,
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    const take = (text: string) => {
      printed += text
    }
    child.stdout.setEncoding('utf8').on('data', take)
    child.stderr.setEncoding('utf8').on('data', take)
    return child
  }

  signIn()
  let running = await open(start(options.startArguments), options)
  const end = async (signal: NodeJS.Signals) => {
    await endProcess(running.process, signal)
    await running.browser.close()
  }
  return {
    get page() {
      return running.page
    },
    userData,
    pictures,
    downloads,
    openLink: (url) => exitCode(start([url])),
    async restart({ signedOut = false } = {}) {
      await end('SIGTERM')
      if (!signedOut) signIn()
      running = await open(start(), options)
    },
    ended: () => exitCode(running.process),
    kill: () => end('SIGKILL'),
    async close() {
      await end('SIGTERM')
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
    // With a listener the driver leaves dialogs alone: the application keeps pages that want to stay.
    page.on('dialog', () => {})
    await setViewport(page, options)
    await page.waitForURL(/^http:/, { timeout: START_TIMEOUT_MS })
    return { process, browser, page }
  } catch (error) {
    process.kill('SIGKILL')
    throw error
  }
}

/** Attaches the test driver to a browser that the process starts or is. */
export async function connectToPage(
  process: ChildProcess,
  afterMs = 0,
): Promise<{ browser: Browser; page: Page }> {
  const address = await debugAddress(process)
  await new Promise((resolve) => setTimeout(resolve, afterMs))
  const browser = await chromium.connectOverCDP(address)
  return { browser, page: browser.contexts()[0]!.pages()[0]! }
}

/** The browser says where it listens as soon as it does. */
function debugAddress(process: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = ''
    const fail = (reason: string) => reject(new Error(`The application ${reason}:\n${text}`))
    const timer = setTimeout(() => fail('did not start in time'), START_TIMEOUT_MS)
    process.once('exit', (code) => fail(`ended with ${code} before it showed a window`))
    for (const stream of [process.stdout, process.stderr]) {
      stream?.on('data', (chunk) => {
        text += chunk
        const address = /DevTools listening on (\S+)\s/.exec(text)?.[1]
        if (!address) return
        clearTimeout(timer)
        resolve(address)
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
  const hasEnded = process.exitCode !== null || process.signalCode !== null
  if (!hasEnded) await once(process, 'exit')
  return process.exitCode
}

async function endProcess(process: ChildProcess, signal: NodeJS.Signals): Promise<void> {
  const ended = exitCode(process)
  process.kill(signal)
  // A page that stays for its unsaved work would hold the end back for ever.
  const timer = setTimeout(() => process.kill('SIGKILL'), END_TIMEOUT_MS)
  await ended
  clearTimeout(timer)
}
