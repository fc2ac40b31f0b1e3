/*
 * Puts small shell scripts in place of the dialog programs and checks what the choosers make of
 * their output and exit code. Each test gets a temporary folder whose `programs` subfolder is the
 * whole PATH, so `installDialog` decides which dialog can be found. The last test installs none
 * and expects the fallback to Downloads.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { chooseFolder, chooseSaveFile } from './file-dialogs'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvanta-dialogs-'))
  mkdirSync(join(folder, 'programs'))
  vi.stubEnv('PATH', join(folder, 'programs'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

function installDialog(script: string, name = 'zenity'): void {
  writeFileSync(join(folder, 'programs', name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
}

test.runIf(process.platform === 'linux')('returns the chosen path, or null on cancel', async () => {
  // The third argument is the title. It comes back unexpanded, as no shell parses it.
  installDialog('echo "/chosen/$3"')
  expect(await chooseFolder('保存 "$(id)"', { downloads: folder, interactive: true })).toBe(
    '/chosen/--title=保存 "$(id)"',
  )
  // Exit code 1 without a display error means that the user canceled.
  installDialog('exit 1')
  expect(
    await chooseSaveFile('Save', '/home/a.png', { downloads: folder, interactive: true }),
  ).toBeNull()
})

// The missing extension comes from `a.png`. In `v1.2` the `.2` starts with a digit and doesn't
// count as one. `taken` becomes `taken.png`, which exists and which the dialog never asked about,
// so it gets a number; a typed `taken.png` is kept.
test.runIf(process.platform === 'linux').each([
  ['海报', '海报.png'],
  ['海报 v1.2', '海报 v1.2.png'],
  ['海报.jpg', '海报.jpg'],
  ['taken', 'taken-1.png'],
  ['taken.png', 'taken.png'],
])('a file that the user names %s is saved as %s', async (typed, expected) => {
  writeFileSync(join(folder, 'taken.png'), '')
  // Without this option Zenity 3 replaces an existing file and asks nothing.
  installDialog(`[ "$3" = --confirm-overwrite ] && echo "${join(folder, typed)}"`)
  const settings = { downloads: folder, interactive: true }
  expect(await chooseSaveFile('Save', '/home/a.png', settings)).toBe(join(folder, expected))
})

test.runIf(process.platform === 'linux').each([
  ['win32', 'powershell', 'exit 1', 'exit 0'],
  [
    'darwin',
    'osascript',
    'echo "execution error: No user interaction allowed. (-1713)" >&2; exit 1',
    'echo "execution error: User canceled. (-128)" >&2; exit 1',
  ],
])("a failed dialog on %s doesn't count as canceled", async (platform, program, fail, cancel) => {
  // Inherits the rest from the real process, so only the platform changes.
  vi.stubGlobal('process', Object.create(process, { platform: { value: platform } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  const choose = () => chooseFolder('Save', { downloads: folder, interactive: true })
  installDialog(fail, program)
  expect(await choose()).toBe(folder)
  installDialog(cancel, program)
  expect(await choose()).toBeNull()
})

test.runIf(process.platform === 'linux')('dialogs use UTF-8 and keep the language', async () => {
  const choose = () => chooseFolder('保存', { downloads: folder, interactive: true })
  vi.stubEnv('LANGUAGE', '')
  vi.stubEnv('LC_ALL', 'zh_CN.GBK')
  // Code 255 counts as a failed dialog, so a wrong locale would return the Downloads folder here.
  installDialog('[ "$LC_ALL $LANGUAGE" = "C.UTF-8 zh_CN.GBK" ] || exit 255; echo /chosen')
  expect(await choose()).toBe('/chosen')
  installDialog('exit 255')
  expect(await choose()).toBe(folder)
})

test.runIf(process.platform === 'linux')('an open dialog closes when the host exits', async () => {
  installDialog('exec sleep 60')
  const others = process.listeners('exit')
  const chosen = chooseFolder('Save', { downloads: folder, interactive: true })
  // Calls just the listeners added since `others` was taken, as a real exit would end the test
  // run.
  for (const exit of process.listeners('exit')) if (!others.includes(exit)) exit(0)
  expect(await chosen).toBeNull()
})

test('without a dialog, files go to Downloads under a unique name', async () => {
  const settings = { downloads: join(folder, 'downloads'), interactive: true }
  expect(await chooseFolder('Save', settings)).toBe(settings.downloads)
  // `chooseFolder` has just created this folder, so the write can't come first.
  writeFileSync(join(settings.downloads, 'a.png'), '')
  const save = (path: string) => chooseSaveFile('Save', path, settings)
  expect(await save('/home/a.png')).toBe(join(settings.downloads, 'a-1.png'))
  expect(await save('/home/b.png')).toBe(join(settings.downloads, 'b.png'))
})
