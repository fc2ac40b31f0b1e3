import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { rootArguments } from './launch-browser'
import { runProgram } from './run-program'

/** Some systems keep the opener running for as long as the program that it opened. */
const RUNS_ON = { acceptedAfterMs: 3000 }

/** Hands the address to the system's own browser or mail program. */
export async function openExternal(url: string, installedBrowser: string): Promise<void> {
  // Parsed once more, so that no argument can pass for an option.
  const address = new URL(url).href
  const openers: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
    darwin: ['open', address],
    win32: ['rundll32', 'url.dll,FileProtocolHandler', address],
  }
  const [command, ...args] = openers[process.platform] ?? ['xdg-open', address]
  const result = await runProgram(command, args, RUNS_ON)
  if (result?.code === 0) return
  // Systems without a desktop have no opener, and for root theirs starts no browser.
  if (address.startsWith('http')) {
    const opened = await runProgram(installedBrowser, [...rootArguments(), address], RUNS_ON)
    if (opened?.code === 0) return
  }
  throw new Error(
    result ? result.errors.trim() || `${command} failed.` : `${command} is not installed.`,
  )
}

export async function showInFolder(filePath: string): Promise<void> {
  if (process.platform === 'darwin') await runProgram('open', ['-R', filePath])
  else if (process.platform === 'win32') await runProgram('explorer', [`/select,${filePath}`])
  else if (!(await showThroughFileManager(filePath))) {
    await runProgram('xdg-open', [dirname(filePath)], RUNS_ON)
  }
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
