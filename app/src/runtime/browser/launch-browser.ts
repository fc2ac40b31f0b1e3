import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { claimProfile, prepareProfile, waitForProfile } from './browser-profile'
import { DevtoolsConnection } from './devtools-connection'
import { APPLICATION_ID } from './system/application-id'
import { utf8Locale } from './system/utf8-locale'

export interface BrowserSettings {
  readonly executable: string
  readonly profileFolder: string
  /** When this is undefined, the browser uses the system's Downloads folder. */
  readonly downloadsFolder: string | undefined
  readonly headless: boolean
  /** A loopback port for a test driver; "0" picks a free port. */
  readonly debugPort: string | undefined
}

export interface Browser {
  readonly processId: number | undefined
  readonly connection: DevtoolsConnection
  readonly exited: Promise<void>
  /** The last lines of stderr, for error reports. */
  readonly recentStderr: readonly string[]
  /** Closes the browser without running `beforeunload`, letting it flush its storage. */
  close(): void
}

export interface InitialWindow {
  readonly url: string
  readonly width: number
  readonly height: number
}

const EXIT_TIMEOUT_MS = 5000
const KEPT_STDERR_LINES = 5

const QUIET_ARGUMENTS = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-service-autorun',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication',
  '--deny-permission-prompts',
  '--hide-crash-restore-bubble',
  // Suppresses the "unsupported command-line flag" warning bar.
  '--test-type',
]

/** On Windows the browser may otherwise relaunch itself, which loses the DevTools pipe. */
const NO_RELAUNCH_ARGUMENTS = ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch']

export async function launchBrowser(
  settings: BrowserSettings,
  pages: { domain: string; port: number },
  window: InitialWindow,
): Promise<Browser> {
  await waitForProfile(settings.profileFolder)
  prepareProfile(settings.profileFolder, settings.downloadsFolder)
  const locale = await utf8Locale()
  const toPageServer = (host: string) => `MAP ${host} 127.0.0.1:${pages.port}`
  const child = spawn(
    settings.executable,
    [
      ...QUIET_ARGUMENTS,
      ...NO_RELAUNCH_ARGUMENTS,
      ...modeArguments(settings),
      `--user-data-dir=${settings.profileFolder}`,
      // Cookies ignore ports, so every host that gets the secret cookie is pinned to our port.
      `--host-resolver-rules=${[pages.domain, `*.${pages.domain}`].map(toPageServer).join(',')}`,
      `--window-size=${window.width},${window.height}`,
      '--remote-debugging-pipe',
      `--app=${window.url}`,
    ],
    {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: { ...process.env, ...locale },
      // The browser gets its own process group, so that Ctrl+C reaches only the host.
      detached: process.platform !== 'win32',
    },
  )
  if (child.pid) child.once('exit', claimProfile(settings.profileFolder, child.pid))
  const recentStderr: string[] = []
  const exited = new Promise<void>((resolve) => {
    child.once('exit', () => resolve())
    child.on('error', (error) => {
      recentStderr.push(error.message)
      resolve()
    })
  })
  const [, , stderr, output, input] = child.stdio
  const stderrLines = createInterface(stderr as Readable)
  stderrLines.on('error', (error) => recentStderr.push(error.message))
  stderrLines.on('line', (line) => {
    // Test drivers wait for this line.
    if (line.startsWith('DevTools listening on')) console.error(line)
    recentStderr.push(line)
    if (recentStderr.length > KEPT_STDERR_LINES) recentStderr.shift()
  })
  const connection = new DevtoolsConnection(output as Writable, input as Readable)
  const close = () => {
    const kill = () => child.kill('SIGKILL')
    const timer = setTimeout(kill, EXIT_TIMEOUT_MS).unref()
    connection.session().send('Browser.close').catch(kill)
    child.once('exit', () => clearTimeout(timer))
  }
  return { processId: child.pid, connection, exited, close, recentStderr }
}

/** Chromium cannot use its sandbox when run as root. */
export function rootArguments(): string[] {
  return process.getuid?.() === 0 ? ['--no-sandbox'] : []
}

function modeArguments({ headless, debugPort }: BrowserSettings): string[] {
  return [
    // Makes the desktop show the application's icon instead of the browser's.
    `--class=${APPLICATION_ID}`,
    // Without a graphics card the layer editor still needs WebGL.
    '--enable-unsafe-swiftshader',
    ...rootArguments(),
    headless ? '--headless=new' : '',
    // The default headless screen is smaller than the window.
    headless ? '--screen-info={1920x1080}' : '',
    // A headless run cannot show a keyring prompt.
    headless ? '--password-store=basic' : '',
    headless ? '--use-mock-keychain' : '',
    debugPort ? `--remote-debugging-port=${debugPort}` : '',
  ].filter(Boolean)
}
