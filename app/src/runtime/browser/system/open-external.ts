import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { rootArguments } from '../launch-browser'
import { runProgram } from './run-program'

/** An opener may run until the browser that it launched exits. Failures come sooner. */
const DETACHED = { detachAfterMs: 60_000 }
/** The longest that a caller waits. A later failure still starts the fallback. */
const MAX_WAIT_MS = 3000

/** Opens the URL in the default browser or mail client. */
export async function openExternal(rawUrl: string, installedBrowser: string): Promise<void> {
  // The URL is re-serialized so that it cannot be mistaken for a command-line option.
  const url = new URL(rawUrl).href
  const opened = openWithFallback(url, installedBrowser)
  opened.catch((error) => console.error('A URL could not be opened:', error))
  await Promise.race([opened, new Promise((resolve) => setTimeout(resolve, MAX_WAIT_MS))])
}

async function openWithFallback(url: string, installedBrowser: string): Promise<void> {
  const openers: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
    darwin: ['open', url],
    win32: ['rundll32', 'url.dll,FileProtocolHandler', url],
  }
  const [command, ...args] = openers[process.platform] ?? ['xdg-open', url]
  const result = await runProgram(command, args, DETACHED)
  if (result?.code === 0) return
  const error = new Error(
    result ? result.errors.trim() || `${command} failed.` : `${command} is not installed.`,
  )
  if (!url.startsWith('http')) throw error
  // xdg-open may be missing, and cannot launch a browser as root.
  await openInBrowser(url, installedBrowser).catch(() => {
    throw error
  })
}

/** Opens the URL in the user's own profile of the browser. */
export async function openInBrowser(url: string, installedBrowser: string): Promise<void> {
  const result = await runProgram(installedBrowser, [...rootArguments(), url], DETACHED)
  if (result?.code !== 0) throw new Error(result?.errors.trim() || `${installedBrowser} failed.`)
}

export async function showInFolder(filePath: string): Promise<void> {
  if (process.platform === 'darwin') await runProgram('open', ['-R', filePath])
  else if (process.platform === 'win32') await showInExplorer(filePath)
  else if (!(await showThroughFileManager(filePath))) {
    await runProgram('xdg-open', [dirname(filePath)], DETACHED)
  }
}

/** Explorer wants quotes around the path alone; Node would put them around the whole argument. */
async function showInExplorer(filePath: string): Promise<void> {
  await runProgram('explorer', [`/select,"${filePath}"`], { windowsVerbatimArguments: true })
}

async function showThroughFileManager(filePath: string): Promise<boolean> {
  const result = await runProgram('gdbus', [
    'call',
    '--session',
    '--dest=org.freedesktop.FileManager1',
    '--object-path=/org/freedesktop/FileManager1',
    '--method=org.freedesktop.FileManager1.ShowItems',
    JSON.stringify([pathToFileURL(filePath).href]),
    '',
  ])
  return result?.code === 0
}
