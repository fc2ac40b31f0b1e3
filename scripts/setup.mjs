import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from '../app/src/runtime/browser/find-browser.mjs'
import { root } from './paths.mjs'

// Runs before the packages are installed, so it may import only Node built-ins.

/** Installs what is missing: npm packages and, as root on Debian, a browser and fonts. */
export function setup() {
  if (!packagesAreCurrent()) installPackages()
  if (existsSync('/etc/debian_version') && process.getuid?.() === 0) installSystemPackages()
  if (!findBrowser()) {
    exitWithError(
      'No browser found: install Chromium, Chrome or Edge, or name one in ORVANTA_RUNTIME_BROWSER.',
    )
  }
}

/** Compares the lock file with the copy that npm keeps in node_modules. */
function packagesAreCurrent() {
  const wanted = lockedPackages('package-lock.json')
  const installed = lockedPackages('node_modules/.package-lock.json')
  return Object.entries(wanted).every(
    // Optional packages may be for other platforms.
    ([path, { version, optional }]) =>
      path === '' || optional || installed[path]?.version === version,
  )
}

/**
 * @param {string} file
 * @returns {Record<string, { version: string, optional?: boolean }>}
 */
function lockedPackages(file) {
  const path = join(root, file)
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).packages : {}
}

function installPackages() {
  console.log('Installing packages …')
  const command = existsSync(join(root, 'node_modules')) ? 'install' : 'ci'
  // The build needs the dev dependencies even when NODE_ENV is "production".
  const args = [command, '--include=dev', '--no-audit', '--no-fund']
  const npm = process.env.npm_execpath
  const entryFile = npm
    ? spawnSync(process.execPath, [npm, ...args], { cwd: root, stdio: 'inherit' })
    : spawnSync('npm', args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' })
  if (entryFile.status !== 0)
    exitWithError('The packages could not be installed: see the message of npm above.')
}

function installSystemPackages() {
  const missing = [
    ...(findBrowser() ? [] : ['chromium']),
    ...(hasFont(':lang=zh') ? [] : ['fonts-noto-cjk']),
    // The local fonts test needs a family that is not part of a font collection file.
    ...(hasFont('DejaVu Serif') ? [] : ['fonts-dejavu-core']),
  ]
  if (missing.length === 0) return
  console.log(`Installing ${missing.join(' and ')} …`)
  for (const args of [['update'], ['install', '-y', '--no-install-recommends', ...missing]]) {
    const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const { status, stderr } = spawnSync('apt-get', args, { env: environment, encoding: 'utf8' })
    if (status !== 0) console.error(stderr)
  }
}

/** @param {string} pattern A fontconfig pattern. */
function hasFont(pattern) {
  return Boolean(spawnSync('fc-list', [pattern]).stdout?.length)
}

/**
 * @param {string} reason
 * @returns {never}
 */
function exitWithError(reason) {
  console.error(reason)
  process.exit(1)
}

if (process.argv[1] === import.meta.filename) setup()
