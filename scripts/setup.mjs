import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { findBrowser } from '../app/src/runtime/browser/find-browser.mjs'
import { installPackages } from './install-packages.mjs'

// Runs before the packages are installed, so it may import only Node built-ins.

/** Installs what is missing: npm packages and, as root on Debian, a browser and fonts. */
export async function setup() {
  await installPackages()
  if (existsSync('/etc/debian_version') && process.getuid?.() === 0) installSystemPackages()
  if (!findBrowser()) {
    exitWithError(
      'No browser found: install Chromium, Chrome or Edge, or name one in ORVANTA_RUNTIME_BROWSER.',
    )
  }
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

if (process.argv[1] === import.meta.filename) await setup()
