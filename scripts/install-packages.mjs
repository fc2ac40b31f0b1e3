import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs'
import { join } from 'node:path'
import { retryWhileInUseSync } from '../app/src/files/retry-while-in-use.mjs'
import { root, stateFolder } from './paths.mjs'

// Runs before the packages are installed, so it may import only Node built-ins.

/** @type {NodeJS.Signals[]} */
const STOP_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP']

/**
 * Installs the packages of the lock file if others are installed. npm can't repair a partial
 * `node_modules`, so it installs in a folder of its own, which is moved into place once complete.
 */
export async function installPackages() {
  removeAbandonedFolders()
  if (packagesAreCurrent()) return
  console.log('Installing packages …')
  const folder = createInstallFolder()
  const { isInstalled, stoppedBy } = await runNpm(folder)
  // Another command may have installed them at the same time, and be using them.
  if (isInstalled && !packagesAreCurrent()) replacePackages(folder)
  removeFolder(folder)
  if (stoppedBy) process.kill(process.pid, stoppedBy)
  if (!isInstalled) {
    console.error('The packages could not be installed: see the message of npm above.')
    process.exit(1)
  }
}

/** Compares the lock file with the copy that npm writes to `node_modules` at the end. */
function packagesAreCurrent() {
  const wanted = lockedPackages('package-lock.json')
  try {
    const installed = lockedPackages('node_modules/.package-lock.json')
    return Object.entries(wanted).every(
      // Optional packages may be for other platforms.
      ([path, { version, optional }]) =>
        path === '' || optional || installed[path]?.version === version,
    )
  } catch {
    // The copy is missing or, if npm was killed while writing it, incomplete.
    return false
  }
}

/**
 * @param {string} file
 * @returns {Record<string, { version: string, optional?: boolean }>}
 */
function lockedPackages(file) {
  return JSON.parse(readFileSync(join(root, file), 'utf8')).packages
}

/** Removes the install folders of processes that were killed. */
function removeAbandonedFolders() {
  for (const name of existsSync(stateFolder) ? readdirSync(stateFolder) : []) {
    const processId = /^packages-(\d+)$/.exec(name)?.[1]
    if (processId && !isOtherProcess(Number(processId))) removeFolder(join(stateFolder, name))
  }
}

/** @param {string} folder */
function removeFolder(folder) {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {
    // npm outlives a killed script and may still write there. The next command tries again.
  }
}

function createInstallFolder() {
  const folder = join(stateFolder, `packages-${process.pid}`)
  mkdirSync(folder, { recursive: true })
  for (const file of ['package.json', 'package-lock.json', '.npmrc']) {
    if (existsSync(join(root, file))) copyFileSync(join(root, file), join(folder, file))
  }
  return folder
}

/** @param {number} processId */
function isOtherProcess(processId) {
  // In a container each run may have the id of the one before.
  if (processId === process.pid) return false
  try {
    return process.kill(processId, 0)
  } catch (error) {
    // EPERM: the process belongs to another user.
    return /** @type {NodeJS.ErrnoException} */ (error).code === 'EPERM'
  }
}

/** @param {string} folder */
async function runNpm(folder) {
  // The build needs the dev dependencies even when NODE_ENV is "production".
  const args = ['ci', '--include=dev', '--no-audit', '--no-fund']
  const options = /** @type {const} */ ({ cwd: folder, stdio: 'inherit' })
  const entryFile = process.env.npm_execpath
  const npm = entryFile
    ? spawn(process.execPath, [entryFile, ...args], options)
    : spawn('npm', args, { ...options, shell: process.platform === 'win32' })

  /** @type {NodeJS.Signals | undefined} */
  let stoppedBy
  /** @param {NodeJS.Signals} signal */
  const stop = (signal) => {
    stoppedBy = signal
    // On SIGINT npm would go on for up to a minute.
    npm.kill('SIGKILL')
  }
  for (const signal of STOP_SIGNALS) process.on(signal, stop)
  const [status] = await once(npm, 'exit').catch((error) => {
    console.error(error.message)
    return [1]
  })
  for (const signal of STOP_SIGNALS) process.off(signal, stop)
  return { isInstalled: status === 0, stoppedBy }
}

/** @param {string} folder */
function replacePackages(folder) {
  const packages = join(root, 'node_modules')
  try {
    if (existsSync(packages)) {
      retryWhileInUseSync(() => renameSync(packages, join(folder, 'replaced')))
    }
    retryWhileInUseSync(() => renameSync(join(folder, 'node_modules'), packages))
  } catch (error) {
    // It may be a container's volume or, on Windows, contain a file that is in use.
    console.error(`${/** @type {Error} */ (error).message}
node_modules can't be replaced. Close the programs that use it and run "npm ci".`)
    removeFolder(folder)
    process.exit(1)
  }
}

if (process.argv[1] === import.meta.filename) await installPackages()
