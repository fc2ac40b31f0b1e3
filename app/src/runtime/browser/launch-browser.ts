import { spawn } from 'node:child_process'

import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { APPLICATION_ID } from './application-id'
import { prepareProfile } from './browser-profile'
import { DevtoolsConnection } from './devtools-connection'

export interface BrowserSettings {
  readonly executable: string
  readonly profileFolder: string
  readonly downloadsFolder: string
  readonly headless: boolean
  /** A loopback port for a test driver; "0" takes any. */
  readonly debugPort: string | undefined
}

export interface Browser {
  readonly connection: DevtoolsConnection
  readonly ended: Promise<void>
  /** What it complained about, should it fail. */
  readonly lastMessages: readonly string[]
  /** Ends it without asking its pages, but in time to store what they keep. */
  end(): void
}

export interface FirstWindow {
  readonly address: string
  readonly width: number
  readonly height: number
}

const END_TIMEOUT_MS = 5000
const KEPT_MESSAGES = 5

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
  // Keeps the browser from telling the user about our other switches.
  '--test-type',
]

export function launchBrowser(
  settings: BrowserSettings,
  pages: { domain: string; port: number },
  window: FirstWindow,
): Browser {
  prepareProfile(settings.profileFolder, settings.downloadsFolder)
  const child = spawn(
    settings.executable,
    [
      ...QUIET_ARGUMENTS,
      ...modeArguments(settings),
      `--user-data-dir=${settings.profileFolder}`,
      `--host-resolver-rules=MAP *.${pages.domain} 127.0.0.1:${pages.port}`,
      `--window-size=${window.width},${window.height}`,
      '--remote-debugging-pipe',
      `--app=${window.address}`,
    ],
    {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // A group of its own: Ctrl+C in the terminal is the application's to handle.
      detached: process.platform !== 'win32',
    },
  )
  const lastMessages: string[] = []
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve())
    child.once('error', (error) => {
      lastMessages.push(error.message)
      resolve()
    })
  })
  const [, , messages, output, input] = child.stdio
  createInterface(messages as Readable).on('line', (line) => {
    // The one line of many that a test driver waits for.
    if (line.startsWith('DevTools listening on')) console.error(line)
    lastMessages.push(line)
    if (lastMessages.length > KEPT_MESSAGES) lastMessages.shift()
  })
  const connection = new DevtoolsConnection(output as Writable, input as Readable)
  const end = () => {
    const kill = () => child.kill('SIGKILL')
    const timer = setTimeout(kill, END_TIMEOUT_MS)
    connection.session().send('Browser.close').catch(kill)
    ended.then(() => clearTimeout(timer))
  }
  return { connection, ended, end, lastMessages }
}

/** The browser refuses to run as root in its sandbox. */
export function rootArguments(): string[] {
  return process.getuid?.() === 0 ? ['--no-sandbox'] : []
}

function modeArguments({ headless, debugPort }: BrowserSettings): string[] {
  return [
    // The desktop then shows the application's icon and not the browser's.
    `--class=${APPLICATION_ID}`,
    // Without a graphics card the layer editor still needs WebGL.
    '--enable-unsafe-swiftshader',
    ...rootArguments(),
    headless ? '--headless=new' : '',
    // Nobody is there to unlock a key store.
    headless ? '--password-store=basic' : '',
    headless ? '--use-mock-keychain' : '',
    debugPort ? `--remote-debugging-port=${debugPort}` : '',
  ].filter(Boolean)
}
